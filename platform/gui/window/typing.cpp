// Where somebody types, and what he types on while something stands in the way.
//
// He looks at the paper, or at the field, and not at what a program does meanwhile. His own hand leads him to
// a field: a press, a window that he chooses, a key, and what comes of these (win/cause.h). Whatever he types
// after that without a pause belongs there: the field gets the focus back, or the keys wait until it can take
// them. A program that gives another one the focus only borrows it, until he presses a key there himself.
#include "gui/typing.h"

#include <algorithm>
#include <functional>
#include <mutex>

#include "gui/control.h"
#include "gui/controls/button/button.h"
#include "gui/controls/common.h"
#include "gui/controls/dropped.h"
#include "gui/controls/labeledit.h"
#include "gui/controls/writtentext.h"
#include "gui/keys.h"
#include "gui/menu.h"
#include "gui/window/input.h"
#include "gui/window/parts.h"
#include "win/cause.h"

namespace gui {

namespace {

// Where his hand has led him. One for all threads, as people have one keyboard.
struct place {
    HWND field = nullptr;                  // which may have ended by now; null: he types nowhere
    HWND window = nullptr;                 // that has got his latest key or press; no child
    std::uint32_t until = GetTickCount();  // what he presses before that belongs there
    bool is_writing = false;               // his latest key: what asks a question then is no place to go on
    std::uint64_t number = 0;              // of his latest key or press
    std::uint32_t act = 0;                 // and that of what he has done by it (win/cause.h)
    std::uint32_t thread = 0;              // that has taken it
    WPARAM key = 0;                        // the latest one; 0 for a press
    HWND read = nullptr;                   // his field, if he could only read it when he came there
    HWND left = nullptr;                   // where he was before it was disabled, as far as he knows
    HWND entered = nullptr;   // he has gone to that window, and none of its controls has had the focus
    HWND stand_in = nullptr;  // has the focus for a field that is disabled, and nobody's keys yet
};
std::mutex lock;
place latest;

place latest_place() {
    std::scoped_lock guard(lock);
    return latest;
}
void note(const place& now) {
    std::scoped_lock guard(lock);
    latest = now;
}
void note_number(const waiting_input& key) {
    std::scoped_lock guard(lock);
    latest.number = key.number;
}

// A sheet counts as a window.
HWND window_around(HWND control) {
    HWND around = control;
    while (!(style_of(around).extended_style & WS_EX_MDICHILD) && GetAncestor(around, GA_PARENT))
        around = GetAncestor(around, GA_PARENT);
    return around;
}

// A Gridlet opens editors, and has the focus itself between two of them.
bool is_in_field(HWND field, HWND focus) {
    return field &&
           (lies_in(field, focus) || (focus && lies_in(focus, field) && control_of<typed_field>(focus)));
}

// A page has fields of its own, while the editor of a Gridlet is the Gridlet's.
bool is_field_within(HWND around, HWND focus) {
    return around != focus && lies_in(around, focus) && !control_of<typed_field>(around);
}

// He works in a check box as in a text, but not in a window that has nothing to work in.
bool takes_keys(HWND focus) {
    const auto* const text = control_of<written_text>(focus);
    return focus && focus != window_around(focus) &&
           (!text || text->can_write() || latest_place().read == focus);
}

// By hand. Where he can only read from the beginning he copies, and goes on by Tab; what is locked later has
// him wait.
void arrive(place& now, HWND focus) {
    const auto* const text = control_of<written_text>(focus);
    now.field = focus == window_around(focus) ? nullptr : focus;
    if (text) now.read = text->can_write() ? nullptr : focus;  // he may have left it to answer a question
}

// A button knows nothing to do with what somebody goes on typing.
bool takes_letters(HWND focus) { return takes_keys(focus) && !button::is_button(focus); }

// An open menu takes all keys, and so does what is being dragged.
bool is_taken(const input& what) {
    const auto taker = mine().taker;
    return taker && !taker->lets_pass(what);
}

// A ribbon bar takes some of those for its fields.
bool is_in_menu(HWND field, const input& what) {
    return is_taken(what) && !is_in_field(field, mine().taker->window());
}

bool has_keys(HWND field, const input& what) {
    const HWND focus = mine().focus;
    return is_in_field(field, focus) && takes_keys(focus) && !is_in_menu(field, what);
}

// Between two keys that somebody presses without one. 0: he always looks before he types.
std::uint32_t typing_pause() {
    const screen* const shown_on = the_screen();
    return shown_on ? shown_on->typing_pause() : 0;
}

std::uint32_t later(std::uint32_t one, std::uint32_t other) { return is_before(one, other) ? other : one; }

bool is_letter(WPARAM key) {
    return (key >= u'0' && key <= u'Z') || (key >= 0x60 && key < VK_F1) || key >= 0xBA || key == VK_BACK;
}

bool is_plain_key(const input& what) {
    return what.kind == input_kind::key_down && !(what.modifiers & (MK_CONTROL | modifier_alt));
}

bool belongs_there(const place& now, std::uint32_t time) {
    return now.field && typing_pause() && is_before(time, now.until);
}

// Behind a page that his program shows, while his own one can come back. Nobody has gone to that.
bool is_turned_away(HWND field) {
    const page_turner* const turner = turner_of_pages;
    const HWND top = top_of(field);
    return turner && typing_pause() && is_mine(field) && IsWindowVisible(top) && !is_barred(top) &&
           turner->can_turn_back(field);
}

bool can_come_back(HWND field) { return can_have_focus(field) || is_turned_away(field); }

// What he writes brings his page back, however long he has paused. By other keys he works on the one that he
// sees.
bool is_for_his_page(const place& now, const input& what) {
    const bool is_written = is_letter(what.key) || what.key == VK_SPACE || what.key == VK_TAB;
    return is_plain_key(what) && is_written && window_around(mine().focus) == window_around(now.field) &&
           is_turned_away(now.field);
}

// By Alt or Ctrl he means a menu. A question is copied by Ctrl+C.
bool is_command_in(HWND window, const input& what) {
    const bool is_command = what.modifiers & (MK_CONTROL | modifier_alt);
    return is_command && (!is_letter(what.key) || what.key == u'C' || menu_bar_of(top_of(window)));
}

// A question that opens by itself knows nothing to do with most letters, and a window that only tells
// something with no key by which he writes. Those are for his field, also when he has paused.
bool is_no_answer(const place& now, const input& what) {
    const HWND focus = mine().focus, around = window_around(focus);
    const bool is_for_window = what.key == VK_ESCAPE || (what.key >= VK_F1 && what.key <= VK_F24);
    const bool has_use = focus == around ? is_for_window || is_modifier(what.key) : !is_letter(what.key);
    if (what.kind != input_kind::key_down || has_use || is_command_in(around, what)) return false;
    if (!now.field || !typing_pause() || !focus || takes_letters(focus) || around == window_around(now.field))
        return false;
    for (HWND each = GetWindow(around, GW_CHILD); each; each = GetWindow(each, GW_HWNDNEXT)) {
        const char16_t its_letter = marked_letter(kept_text(each));
        if (its_letter && shr_fold_case(its_letter) == shr_fold_case(static_cast<char16_t>(what.key)))
            return false;
    }
    return true;
}

bool is_asking(HWND focus) {
    for (HWND each = focus; each; each = GetAncestor(each, GA_PARENT))
        if (const auto* const field = control_of<typed_field>(each); field && field->is_asking()) return true;
    return false;
}

// What he has begun by earlier keys and presses comes before the next key, also in a window that has opened
// since: the script behind a window that he has closed, too, which another one may keep from going on. But
// beside a script that goes on and on people work.
bool has_begun_work() {
    const auto work = win::work_by_hand();
    if (!work || !typing_pause()) return false;
    constexpr std::uint32_t held_up = 15;  // by what he hasn't begun, and doesn't expect
    const std::uint32_t patience = longest_letter() * (work->is_held_up ? held_up : 1);
    return is_before(GetTickCount(), work->since + patience);
}

bool is_press(const input& what) {
    return what.kind == input_kind::button_down || what.kind == input_kind::button_up;
}

// It could do nothing with that.
bool is_on_asking(const input& press) {
    int hit = HTCLIENT;
    return is_press(press) && is_asking(window_at(press.on_screen, press.window, hit));
}

bool must_wait(const input& what) {
    const HWND focus = mine().focus;
    return is_asking(focus) || is_on_its_way(focus) || has_begun_work() || is_on_asking(what);
}

// Letters that have waited behind a question for the same window come before it.
bool is_in_other_window(const input& press) {
    const HWND his = latest_place().window, pressed = top_of(press.window);
    const auto is_for_it = [pressed](const auto& each) {
        return each->field && top_of(each->field) == pressed;
    };
    return pressed != (IsWindow(his) ? his : mine().active) &&
           std::ranges::none_of(mine().unanswered, is_for_it);
}

// With nothing typed before it, it waits no longer than the script has run that it may be meant to end.
std::uint32_t waits_since(const input& what) {
    const auto is_typed = [](const auto& each) {
        return each->what.kind != input_kind::key_up && !is_press(each->what) && each->what.key != VK_ESCAPE;
    };
    const auto work = win::work_by_hand();
    const bool may_end_it = work && std::ranges::none_of(mine().unanswered, is_typed) && !is_on_asking(what);
    return may_end_it && is_before(work->since, what.time) ? work->since : what.time;
}

// By a press he goes elsewhere, when all that he has typed is there. Escape gives up what he has typed last.
// But both may be what ends a script, and they are how he leaves what has opened.
bool is_urgent(const input& what) {
    if (!is_press(what) && what.key != VK_ESCAPE) return false;
    return is_taken(what) || (is_press(what) && is_in_other_window(what)) ||
           (typing_pause() && is_before(waits_since(what) + longest_letter(), GetTickCount()));
}

std::vector<std::shared_ptr<waiting_input>> take_unanswered() {
    win::this_thread().queue.expect_input(false);
    return std::exchange(mine().unanswered, {});
}

// In the order in which they were pressed, whatever has returned meanwhile.
void add(std::vector<std::shared_ptr<waiting_input>>& waiting, const std::shared_ptr<waiting_input>& key) {
    const auto is_later = [&](const auto& each) { return each->number > key->number; };
    waiting.insert(std::ranges::find_if(waiting, is_later), key);
}

void keep(const std::shared_ptr<waiting_input>& key, HWND field) {
    key->field = field;
    add(mine().kept, key);
}

// Takes those out of what is kept.
template <class Wanted>
std::vector<std::shared_ptr<waiting_input>> take_kept(Wanted is_wanted) {
    auto& kept = mine().kept;
    const auto wanted = std::stable_partition(kept.begin(), kept.end(), std::not_fn(is_wanted));
    std::vector taken(wanted, kept.end());
    kept.erase(wanted, kept.end());
    return taken;
}

// Who writes in a page that his program has turned sees it again. His next keys wait for that, though its
// scripts lead him nowhere else.
void show_page_with(HWND field) {
    if (!is_turned_away(field)) return;
    const win::brought_about work(win::count_act());
    win::count_act();
    turner_of_pages.load()->turn_back(field);
}

// Behind what was pressed before them, and waits as well.
template <class Wanted>
void return_kept(Wanted is_wanted) {
    auto& unanswered = mine().unanswered;
    for (const auto& each : take_kept(is_wanted)) add(unanswered, each);
    win::this_thread().queue.expect_input(!unanswered.empty());
}

// Who presses Enter or Escape again and again writes nothing: he answers what he sees, and has done so
// before.
bool insists(const input& what) {
    constexpr std::size_t twice = 4;  // pressed and let go
    auto& kept = mine().kept;
    const auto is_same = [&](const input& one) { return one.key == what.key && !one.repeated; };
    const bool answers = what.key == VK_RETURN || what.key == VK_ESCAPE;
    if (what.kind != input_kind::key_down || !answers || what.repeated || kept.size() < twice) return false;
    const auto first = kept.end() - twice;
    if (!std::all_of(first, kept.end(), [&](const auto& each) { return is_same(each->what); })) return false;
    kept.erase(first, kept.end());
    return true;
}

// His latest key or press has led him there, or to a menu. What he has pressed after it waits for its old
// field no more.
void go_on_in(HWND focus) {
    const place now = latest_place();
    const auto is_led = [focus, &now](const auto& key) {
        return key->number > now.number && key->field && !is_press(key->what) &&
               !is_in_field(key->field, focus);
    };
    if (now.act != win::latest_act()) return;
    return_kept(is_led);
    for (const auto& each : mine().unanswered)
        if (is_led(each)) each->field = nullptr;
    win::message_queue& queue = win::this_thread().queue;
    for (std::size_t place = 0; const auto each = queue.input(place); ++place) {
        const auto key = std::static_pointer_cast<waiting_input>(each);
        if (!key->field) break;
        if (is_led(key)) key->field = nullptr;
    }
}

// Whether keys that were pressed before that one still wait: they come first in their row.
bool waits_from_before(std::uint64_t number) {
    const auto& unanswered = mine().unanswered;
    const auto next = std::static_pointer_cast<waiting_input>(win::this_thread().queue.input(0));
    return (!unanswered.empty() && unanswered.front()->number < number) || (next && next->number < number);
}

// Else a script that was called meanwhile has let it go where it belongs.
bool is_in_queue(const std::shared_ptr<waiting_input>& key) {
    win::message_queue& queue = win::this_thread().queue;
    for (std::size_t place = 0; const auto each = queue.input(place); ++place)
        if (each == key) return true;
    return false;
}

// By hand: what was displaced before is forgotten.
void work_on(HWND window) {
    const HWND top = top_of(window);
    if (top_part* const its_top = top_part_of(top)) its_top->displaced = nullptr;
    // He has seen that they can't arrive, unless he answers what stands before their window.
    take_kept([top](const auto& each) {
        const HWND around = top_of(each->field);
        const bool can_arrive = can_come_back(each->field) && takes_keys(each->field);
        return !around || (!can_arrive && (around == top || !is_barred(around)));
    });
}

// When that window closes, he goes on where he is now.
void leave_for(HWND focus) {
    const HWND field = latest_place().field, top = top_of(focus);
    if (top_part* const to = top_part_of(top); to && field && top_of(field) != top) to->came_from = field;
}

// Not by a letter, whose script may have done it.
bool has_chosen() { return win::is_by_hand() && !latest_place().is_writing; }

bool is_ending(HWND window) {
    std::scoped_lock guard(win::the_desk().lock);
    for (const win::window* each = win::the_desk().find(window); each; each = each->parent)
        if (each->ending) return true;
    return false;
}

// What lies around a text passes the focus on to it, and keys that wait for it lead him back.
bool works_elsewhere(HWND text) {
    const auto is_for_it = [text](const auto& key) { return lies_in(text, key->field); };
    return !lies_in(mine().focus, text) && std::ranges::none_of(mine().kept, is_for_it) && has_gone_on(text);
}

// In another window, which is no question that leads him back.
bool works_beside(HWND text) {
    const HWND focus = mine().focus;
    return focus && window_around(focus) != window_around(text) && !is_barred(top_of(text));
}

template <class Wanted>
void tell_left_texts(Wanted is_wanted) {
    auto& all = mine().when_left;
    const auto first = std::stable_partition(all.begin(), all.end(),
                                             [&](const auto& each) { return !is_wanted(each.first); });
    const std::vector wanted(first, all.end());
    all.erase(first, all.end());
    for (const auto& [text, then] : wanted) then();
}

// Who has come back to one may go on.
void look_for_left_texts() {
    auto& all = mine().when_left;
    std::erase_if(all, [](const auto& each) { return lies_in(each.first, mine().focus); });
    for (const auto& [text, then] : all)
        post_call(text, [left = text] {
            tell_left_texts(
                [left](HWND each) { return each == left && (works_elsewhere(left) || works_beside(left)); });
        });
}

}  // namespace

constinit std::atomic<const page_turner*> turner_of_pages{nullptr};

void note_key(const waiting_input& key) {
    const input& what = key.what;
    constexpr input_kind works[] = {input_kind::key_down, input_kind::text, input_kind::button_down};
    const bool is_work = std::ranges::count(works, what.kind);
    if (is_work || what.is_chosen || what.kind == input_kind::close) note_number(key);
    if (!is_work) return;
    end_left_search();
    end_left_labels();
    look_for_left_texts();
    if (what.kind == input_kind::button_down) return;
    if (key.number > mine().led.number) mine().led = {};
    place now = latest_place();
    const HWND focus = mine().focus;
    const bool alt = what.modifiers & modifier_alt, control = what.modifiers & MK_CONTROL;
    const auto* const text = control_of<written_text>(focus);
    const bool breaks_line = what.key == VK_RETURN && text && text->several_lines();
    // In a Gridlet it leads to the next row, where he types on.
    const bool goes_down = what.key == VK_RETURN && control_of<typed_field>(GetParent(focus));
    // The next key answers what these open, also when that takes a while.
    const bool acts = (alt && !control) || (what.key == VK_SPACE && button::is_push_button(focus)) ||
                      (what.key == VK_RETURN && !breaks_line && !goes_down) || what.key == VK_ESCAPE ||
                      what.key == VK_APPS || (what.key >= VK_F1 && what.key <= VK_F24);
    now.act = win::count_act(what.time);
    now.window = mine().active;
    now.is_writing = !acts && !breaks_line && (alt || !control);
    now.thread = win::this_thread_id();
    if (what.kind == input_kind::key_down) {
        now.key = what.key;
        if (what.key != VK_TAB || !is_before(what.time, now.until + longest_letter())) now.left = nullptr;
    }
    // Shift alone leads nowhere: the letter does.
    const bool leads = !is_modifier(what.key) || is_in_field(now.field, focus);
    if (!key.field && leads) {  // else he may be elsewhere by now
        leave_for(focus);
        arrive(now, focus);
        now.until = later(now.until, what.time + typing_pause());
        now.stand_in = now.entered = nullptr;
        work_on(focus);
    }
    note(now);
}

std::uint32_t go_to(HWND window, std::uint32_t time) {
    const HWND focus = mine().focus;
    const top_part* const top = top_part_of(window);
    const bool must_wait = top && is_barred(window);  // his keys, too, unless he has seen what bars it
    const HWND field = must_wait                                       ? top->last_focus
                       : window_around(window) == window_around(focus) ? focus
                                                                       : nullptr;
    place now = latest_place();
    now.field = takes_keys(field) ? field : nullptr;
    now.until = must_wait && !is_late(time) ? time : time + typing_pause();
    now.is_writing = false;
    now.key = 0;
    now.left = now.stand_in = now.entered = nullptr;
    now.window = top_of(window);
    now.act = win::count_act(time);
    note(now);
    mine().led = {};
    return now.act;
}

std::uint32_t note_press(HWND on, std::uint32_t time) {
    work_on(on);
    leave_unanswered(mine().focus, on);
    return go_to(on, time);
}

bool return_answered() {
    const auto& unanswered = mine().unanswered;
    const auto is_urgent_one = [](const auto& each) { return is_urgent(each->what); };
    if (unanswered.empty()) return false;
    if (must_wait(unanswered.front()->what) && std::ranges::none_of(unanswered, is_urgent_one)) return false;
    const auto returned = take_unanswered();
    win::this_thread().queue.return_input({returned.begin(), returned.end()});
    return true;
}

void leave_unanswered(HWND field, HWND to) {
    auto& waiting = mine().unanswered;
    if (waiting.empty() || lies_in(to, field) || lies_in(field, to)) return;
    // A press is for its place, and leads on what follows it.
    const auto press = std::ranges::find_if(waiting, [](const auto& each) { return is_press(each->what); });
    for (auto each = waiting.begin(); each != press; ++each)
        keep(*each, (*each)->field ? (*each)->field : field);
    waiting.erase(waiting.begin(), press);
    win::this_thread().queue.expect_input(!waiting.empty());
}

bool keep_typed(const std::shared_ptr<waiting_input>& key, bool is_for_script) {
    constexpr input_kind typed[] = {input_kind::key_down, input_kind::key_up, input_kind::text};
    const input& what = key->what;
    const bool is_key = std::ranges::count(typed, what.kind);
    const bool can_wait = is_key || (is_press(what) && (is_for_script || !mine().unanswered.empty()));
    win::message_queue& queue = win::this_thread().queue;
    if (can_wait && !is_urgent(what) && (must_wait(what) || !mine().unanswered.empty())) {
        note_waiting(what);
        queue.drop_input(*key);
        wait_in_order(key);
        return true;
    }
    // By Escape he ends a menu or what is dragged, whoever has begun it.
    if (!is_key || (what.key == VK_ESCAPE && is_taken(what))) return false;
    place now = latest_place();
    const bool has_waited = IsWindow(key->field);
    const HWND field = has_waited ? key->field : now.field;
    if (has_keys(field, what) || !(has_waited || belongs_there(now, what.time) || is_no_answer(now, what) ||
                                   is_for_his_page(now, what)))
        return false;
    const bool has_ended = !IsWindow(field);
    if (!has_ended && !is_mine(field)) {
        queue.drop_input(*key);
        input there = what;
        there.window = top_of(field);
        add_input(std::move(there));
        return true;
    }
    if (what.kind != input_kind::key_up) show_page_with(field);
    if (!is_in_queue(key)) return true;
    if (!has_ended && !is_in_menu(field, what) && can_have_focus(field) && takes_keys(field)) {
        if (what.kind == input_kind::key_up) return false;
        SetFocus(field);
        if (has_keys(field, what) || !is_in_queue(key)) return true;
        key->field = nullptr;  // a script wants him elsewhere
        stop_typing();
        return true;
    }
    if (insists(what)) return false;
    if (what.kind != input_kind::key_up && !has_waited) {
        now.until = what.time + typing_pause();
        note(now);
    }
    queue.drop_input(*key);
    keep(key, has_ended ? nullptr : field);
    return true;
}

std::uint32_t note_for_menu(const waiting_input& key) {
    note_number(key);
    place now = latest_place();
    now.act = win::count_act(key.what.time);
    note(now);
    return now.act;
}

void return_typed() {
    const HWND focus = mine().focus;
    if (!takes_keys(focus)) return;
    return_kept([focus](const auto& each) { return is_in_field(each->field, focus); });
}

void come_back(HWND top) {
    place now = latest_place();
    if (now.field) return;
    const top_part* const left = top == mine().active ? nullptr : top_part_of(top);
    const top_part* const here = left ? left : top_part_of(mine().active);
    HWND field = left ? left->last_focus : mine().focus;
    // Another page that his program has shown he doesn't know yet.
    if (here && is_turned_away(here->displaced)) field = here->displaced;
    arrive(now, field);
    if (!now.field) return;
    now.until = later(now.until, GetTickCount() + typing_pause());
    note(now);
}

void return_from(HWND ending) {
    const HWND field = latest_place().field;
    if (!field || lies_in(ending, field) || is_in_field(field, mine().focus)) return;
    if (top_of(field) == mine().active && can_have_focus(field)) SetFocus(field);
}

void return_to_field(HWND top) {
    const auto is_awaited = [top](const auto& each) {
        return top_of(each->field) == top && can_come_back(each->field) &&
               !is_in_field(each->field, mine().focus);
    };
    const auto& kept = mine().kept;
    const auto first = std::ranges::find_if(kept, is_awaited);
    if (first == kept.end()) return;
    const HWND field = (*first)->field;
    show_page_with(field);
    if (can_have_focus(field)) SetFocus(field);
}

bool return_before(const input& press) {
    const std::size_t count = mine().kept.size();
    if (press.kind == input_kind::button_down) return_to_field(press.window);
    return mine().kept.size() != count;
}

HWND window_of_work() {
    const HWND active = mine().active, owner = GetWindow(active, GW_OWNER);
    for (HWND each : {mine().focus, latest_place().field})
        if (is_mine(each) && takes_keys(each) && !is_barred(top_of(each))) return top_of(each);
    return is_mine(owner) && !is_barred(owner) ? owner : active;
}

std::uint32_t typed_to() { return latest_place().thread; }

void wait_in_order(const std::shared_ptr<waiting_input>& what) {
    add(mine().unanswered, what);
    win::this_thread().queue.expect_input(true);
}

void expect_letters(HWND field, std::uint32_t pressed) {
    place now = latest_place();
    const bool is_text = control_of<written_text>(field) || control_of<typed_field>(field);
    if (!now.field && is_text && takes_letters(field)) now.field = field;
    now.until = later(now.until, pressed + typing_pause());
    note(now);
}

std::optional<std::uint32_t> seen_from() {
    const bool is_menu_open = mine().taker != nullptr;  // which closes, so its items are gone
    if (!typing_pause() || has_chosen() || is_menu_open) return {};
    return GetTickCount() + typing_pause();
}

void give_up_waiting() {
    constexpr std::uint16_t steps[]{VK_TAB, VK_RETURN, VK_UP, VK_DOWN, VK_PRIOR, VK_NEXT};
    auto& waiting = mine().unanswered;
    const auto last = std::find_if(waiting.rbegin(), waiting.rend(), [&](const auto& each) {
        return is_press(each->what) || std::ranges::count(steps, each->what.key);
    });
    waiting.erase(last.base(), waiting.end());
}

void stop_typing() {
    place now = latest_place();
    now.field = nullptr;
    note(now);
}

std::uint32_t longest_letter() {
    constexpr std::uint32_t pauses = 4;
    return pauses * typing_pause();
}

// Nobody sees at once what has opened, so what he presses within a pause is no answer to it.
static void lead_away() {
    place now = latest_place();
    now.until = GetTickCount() + typing_pause();
    note(now);
}

void follow_menu() {
    if (!has_chosen()) return lead_away();
    stop_typing();
    go_on_in(nullptr);
}

void type_on_in_menu(HWND menu) {
    place now = latest_place();
    now.field = menu;
    now.until = later(now.until, GetTickCount() + typing_pause());
    note(now);
}

void return_to_menu(HWND menu) {
    stop_typing();
    const auto is_for_it = [menu](const auto& each) { return each->field == menu; };
    return_kept(is_for_it);
    for (const auto& each : mine().unanswered)
        if (is_for_it(each)) each->field = nullptr;
}

void follow_window() {
    if (has_chosen()) stop_typing();
}

void follow_focus(HWND before) {
    const HWND focus = mine().focus;
    const HWND around = window_around(focus);
    place now = latest_place();
    const bool is_passed_on = !focus || focus == around;
    // Its control may get it when something else has opened meanwhile.
    const bool is_by_hand = win::is_by_hand() || (!is_passed_on && now.entered == around);
    if (focus && is_by_hand) now.entered = is_passed_on ? focus : nullptr;
    if (focus) now.left = nullptr;
    note(now);
    if (!is_by_hand && is_in_field(now.field, before) && !is_in_field(now.field, focus))
        leave_unanswered(before, focus);
    // A question that comes with his letter is not answered by the next one.
    const bool is_question =
        now.is_writing && now.field && !takes_letters(focus) && around != window_around(now.field);
    if (is_by_hand && !is_passed_on && !is_question) go_on_in(focus);
    if (!is_in_field(now.field, focus) || (is_by_hand && is_field_within(now.field, focus))) {
        if (is_by_hand && !is_passed_on && !is_question) {
            leave_for(focus);
            arrive(now, focus);
            now.until = GetTickCount() + typing_pause();
            note(now);
        } else if (is_in_field(now.field, before)) {
            lead_away();
        }
    }
    if (is_by_hand) end_left_labels();
    return_typed();
}

// Or the window around it is.
void end_field(HWND window) {
    const HWND around = GetAncestor(window, GA_PARENT);
    const bool is_editor = around && control_of<typed_field>(around);
    for (const auto& each : mine().kept)
        if (lies_in(window, each->field)) each->field = is_editor ? around : nullptr;
    place now = latest_place();
    if (!lies_in(window, now.field)) return;
    const bool is_menu = now.field == top_of(now.field);
    if (is_editor)
        now.field = around;
    else if (win::is_by_hand() || button::is_button(now.field) || is_menu)
        now.field = nullptr;
    note(now);
}

// What has editors takes what stands in them.
static void take_typed_from(HWND focus) {
    take_marked(focus);
    HWND outermost = nullptr;
    for (HWND each = focus; each; each = GetParent(each))
        if (control_of<typed_field>(each)) outermost = each;
    if (outermost) keep_control(outermost, [&] { control_of<typed_field>(outermost)->take_typed(); });
}

void take_typed() {
    take_label(GetFocus());
    take_typed_from(GetFocus());
}

void take_typed_in(HWND closing) {
    take_labels_in(closing);
    const top_part* const top = top_part_of(top_of(closing));
    for (HWND each : {GetFocus(), top ? top->last_focus : nullptr})
        if (IsChild(closing, each)) return take_typed_from(each);
}

bool choose_focus(HWND window) {
    for (HWND each = win::is_ahead_of_him() ? mine().focus : nullptr; each;
         each = GetAncestor(each, GA_PARENT))
        if (auto* const field = control_of<typed_field>(each); field && field->leads_later_to(window))
            return true;
    if (win::is_by_hand()) {
        mine().led = {window, latest_place().number};
        if (waits_from_before(mine().led.number)) return true;
        mine().led = {};
    }
    if (win::is_by_hand() || !belongs_there(latest_place(), GetTickCount())) work_on(window);
    const HWND top = top_of(window);
    if (top_part* const its_top = top_part_of(top); its_top && window != top)
        its_top->last_focus = window;  // for when he comes back there
    SetFocus(window);
    follow_focus(window);  // which may have had it
    return lies_in(window, mine().focus);
}

bool follow_lead() {
    const auto [to, number] = mine().led;
    const HWND focus = mine().focus;
    if (!to || waits_from_before(number) || is_asking(focus) || is_on_its_way(focus) || has_begun_work() ||
        !can_have_focus(to))
        return false;
    const win::brought_about hand(win::latest_act());
    choose_focus(to);
    return true;
}

void lead_on(HWND from, HWND to) {
    const WPARAM key = latest_place().key;
    const bool has_done = key == VK_TAB || key == VK_RETURN || !IsWindow(from) || !takes_letters(from);
    const bool goes_on = has_done && win::is_by_hand();
    const win::brought_about by(goes_on ? win::cause() : 0);
    SetFocus(to);
    place now = latest_place();
    if (!goes_on)
        now.stand_in = to;
    else if (key != VK_TAB)
        now.left = from;
    note(now);
}

HWND take_left() {
    place now = latest_place();
    const HWND left = std::exchange(now.left, nullptr);
    note(now);
    return left;
}

bool has_gone_on(HWND from) {
    const HWND now = GetFocus(), around = window_around(from);
    const top_part* const top = top_part_of(top_of(from));
    if (is_held(from) || (top && lies_in(from, top->displaced))) return false;
    // He types on there when he has only been led away.
    const place his = latest_place();
    if (is_in_field(from, his.field) && !is_in_field(his.field, now) &&
        (belongs_there(his, GetTickCount()) || is_turned_away(his.field)))
        return false;
    // A window that gets the focus itself gives it back, and so does a Gridlet.
    return now && now != around && !is_in_field(from, now) && window_around(now) == around;
}

bool selects_for_itself(HWND text) {
    if (!typing_pause() || win::is_by_hand()) return false;
    return is_in_field(text, latest_place().field) ||
           (!lies_in(text, mine().focus) && IsWindowVisible(window_around(text)));
}

// In another program nobody knows whether he comes back.
void when_left(HWND text, std::function<void()> then) {
    if (lies_in(latest_place().stand_in, text)) return;
    const bool is_in_other_program = !mine().active && can_have_focus(text);
    if (is_in_other_program || has_chosen() || has_gone_on(text) || is_ending(text)) return then();
    mine().when_left.emplace_back(text, std::move(then));
}

void follow_left_texts() {
    const bool is_by_hand = win::is_by_hand();
    tell_left_texts([=](HWND each) { return works_elsewhere(each) || (is_by_hand && works_beside(each)); });
}

void end_left_texts(HWND closing) {
    tell_left_texts([closing](HWND each) { return lies_in(closing, each); });
}

}  // namespace gui

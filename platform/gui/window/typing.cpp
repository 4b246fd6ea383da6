// Where somebody types, and what he types on while something stands in the way.
//
// He looks at the paper, or at the field, and not at what a program does meanwhile. His own hand leads him to
// a field: a press, a window that he chooses, a key, and what comes of these (win/cause.h). Whatever he types
// after that without a pause belongs there: the field gets the focus back, or the keys wait until it can take
// them. A program that gives another one the focus only borrows it, until he presses a key there himself.
#include "gui/typing.h"

#include <algorithm>

#include "gui/clipboard/offeredkinds.h"
#include "gui/control.h"
#include "gui/controls/button/button.h"
#include "gui/controls/common.h"
#include "gui/controls/labeledit.h"
#include "gui/controls/writtentext.h"
#include "gui/keys.h"
#include "gui/menu.h"
#include "gui/window/hand.h"
#include "shr/country.h"
#include "win/cause.h"

namespace gui {

namespace {

// A button knows nothing to do with what somebody goes on typing.
bool takes_letters(HWND focus) { return takes_keys(focus) && !button::is_button(focus); }

// A ribbon bar takes some of those for its fields.
bool is_in_menu(HWND field, const input& what) {
    return is_taken(what) && !is_in_field(field, mine().taker->window());
}

bool has_keys(HWND field, const input& what) {
    const HWND focus = mine().focus;
    return is_in_field(field, focus) && takes_keys(focus) && !is_in_menu(field, what);
}

bool is_text(HWND field) {
    return control_of<written_text>(field) || control_of<typed_field>(field) ||
           control_of<typed_field>(GetParent(field));
}

thread_local std::uint32_t heard_at;  // the latest act then; 0: no script hears of a text

bool is_writing() { return his.is_writing || (heard_at == win::latest_act() && is_text(his.field)); }

bool is_letter(WPARAM key) {
    return (key >= u'0' && key <= u'Z') || (key >= 0x60 && key < VK_F1) || key >= 0xBA || key == VK_BACK;
}

bool belongs_there(std::uint32_t pressed) {
    return his.field && typing_pause() && is_before(pressed, his.since + typing_pause());
}

// By a page that his program shows. Nobody has gone to that.
bool is_covered(HWND field) {
    const page_turner* const turner = turner_of_pages;
    return turner && is_mine(field) && turner->covers(field);
}

// And his own one can come back.
bool is_turned_away(HWND field) {
    if (!is_covered(field) || is_barred(top_of(field))) return false;
    HWND each = field;
    while (each && (IsWindowEnabled(each) || each == top_of(field))) each = GetAncestor(each, GA_PARENT);
    return !each;
}

// Where a script has led him by SetFocus he has seen that, unless he types on without a pause.
bool waits_behind_page() { return is_turned_away(his.field) && !is_in_field(his.led_to, mine().focus); }

bool can_come_back(HWND field) { return can_have_focus(field) || is_turned_away(field); }

bool is_marked_in(HWND window, WPARAM key) {
    for (HWND each = GetWindow(window, GW_CHILD); each; each = GetWindow(each, GW_HWNDNEXT)) {
        const char16_t its_letter = marked_letter(kept_text(each));
        if (its_letter && its_letter == shr::folded_letter(static_cast<char16_t>(key))) return true;
    }
    return false;
}

// What he writes is for his text, however long he has paused, until another key or a press has led him to
// what his program shows: another page, or a window that can't take it. A question knows its marked letters
// and Ctrl+C, and one that only tells something Escape and the function keys.
bool is_written_there(const input& what) {
    const HWND focus = mine().focus, around = window_around(focus), field = his.field;
    const bool is_command = what.modifiers & (MK_CONTROL | modifier_alt), is_blank = what.key == VK_SPACE;
    if (what.kind != input_kind::key_down || !field || !focus || !typing_pause()) return false;
    if (around == window_around(field))
        return !is_command && (is_letter(what.key) || is_blank || what.key == VK_TAB) && waits_behind_page();
    if (takes_letters(focus) || is_marked_in(around, what.key)) return false;
    if (is_command) return is_letter(what.key) && what.key != u'C' && !menu_bar_of(top_of(around));
    if (focus != around) return is_letter(what.key) || (is_blank && is_text(field));
    return what.key != VK_ESCAPE && !is_modifier(what.key) && (what.key < VK_F1 || what.key > VK_F24);
}

// What stands in front only tells something, but the question behind it may have a use for the key.
bool turns_to_question(HWND field, const input& what) {
    const HWND focus = mine().focus, top = top_of(field);
    if (focus != window_around(focus) || !is_barred(top) || belongs_there(what.time)) return false;
    raise_modal_over(top);
    return mine().focus != focus;
}

// He types on from then.
void goes_on(std::uint32_t from) {
    if (is_before(his.since, from)) his.since = from;
}

// By hand. Where he can only read from the beginning he copies, and goes on by Tab; what is locked later has
// him wait.
void arrive(HWND focus, std::uint32_t time) {
    const auto* const text = control_of<written_text>(focus);
    // When that window closes, he goes on where he is now.
    const HWND before = his.field, top = top_of(focus);
    if (top_part* const to = top_part_of(top); to && before && top_of(before) != top) to->came_from = before;
    his.field = focus == window_around(focus) ? nullptr : focus;
    his.led_to = nullptr;
    if (text) his.read = text->can_write() ? nullptr : focus;  // he may have left it to answer a question
    goes_on(time);
}

// Who writes in a page that his program has turned sees it again. His next keys wait for that, though its
// scripts lead him nowhere else.
void show_page_with(HWND field) {
    if (!is_turned_away(field)) return;
    const win::brought_about work(win::count_act());
    win::count_act();
    turner_of_pages.load()->turn_back(field);
}

// His latest key or press has led him there, or to a menu. What he has pressed after it waits for its old
// field no more.
void go_on_in(HWND focus) {
    if (his.act != win::latest_act()) return;
    free_waiting([focus](const waiting_input& key) {
        return key.number > his.number && key.field && !is_press(key.what) && !is_in_field(key.field, focus);
    });
}

// By hand: what was displaced before is forgotten, and so are keys of which he has seen that they can't
// arrive, unless he answers what stands before their window.
void work_on(HWND window) {
    const HWND top = top_of(window);
    if (top_part* const its_top = top_part_of(top)) its_top->displaced = nullptr;
    std::erase_if(mine().kept, [top](const auto& each) {
        const HWND around = top_of(each->field);
        const bool can_arrive = can_come_back(each->field) && takes_keys(each->field);
        return !around || (!can_arrive && (around == top || !is_barred(around)));
    });
}

void note_copied(const input& what) {
    mine().copied = what.copied && what.copied->is_past ? what.copied : nullptr;
}

// What only marks or copies in his text needs no answer to a question first: he may paste it in another
// program before he sees that.
bool marks_at_once(HWND field, const input& what) {
    const bool copies = what.key == u'C' || what.key == VK_INSERT;
    const bool marks = what.key >= VK_END && what.key <= VK_RIGHT && what.key != VK_UP;
    const auto counts = [](const auto& each) {
        return each->what.kind == input_kind::key_down && !is_modifier(each->what.key);
    };
    if (what.kind != input_kind::key_down || what.modifiers & modifier_alt ||
        !(marks ? what.modifiers & MK_SHIFT : copies && what.modifiers & MK_CONTROL) ||
        !control_of<written_text>(field) || std::ranges::any_of(mine().kept, counts) ||
        !mine().late.presses.empty())
        return false;
    const std::uint8_t held = mine().modifiers;
    take_modifiers(what.modifiers);
    note_copied(what);
    const win::brought_about by_hand(win::latest_act());
    keep_control(field, [&] { control_of(field)->handle(WM_KEYDOWN, what.key, 0); });
    take_modifiers(held);
    return true;
}

std::uint32_t go_to(HWND window, std::uint32_t time) {
    const HWND focus = mine().focus;
    const top_part* const top = top_part_of(window);
    const bool must_wait = top && is_barred(window);  // his keys, too, unless he has seen what bars it
    const HWND field = must_wait                                       ? top->last_focus
                       : control_of<written_text>(window)              ? window
                       : window_around(window) == window_around(focus) ? focus
                                                                       : nullptr;
    his.field = takes_keys(field) ? field : nullptr;
    his.since = must_wait && !is_late(time) ? time - typing_pause() : time;
    his.is_writing = false;
    his.key = 0;
    his.window = top_of(window);
    his.act = win::count_act(time);
    mine().led = {};
    return his.act;
}

// Else a script that was called meanwhile has let it go where it belongs.
bool is_in_queue(const std::shared_ptr<waiting_input>& key) {
    win::message_queue& queue = win::this_thread().queue;
    for (std::size_t place = 0; const auto each = queue.input(place); ++place)
        if (each == key) return true;
    return false;
}

}  // namespace

constinit std::atomic<const page_turner*> turner_of_pages{nullptr};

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

// He works in a check box as in a text, but not in a window that has nothing to work in.
bool takes_keys(HWND focus) {
    const auto* const text = control_of<written_text>(focus);
    return focus && focus != window_around(focus) && (!text || text->can_write() || his.read == focus);
}

std::uint32_t typing_pause() {
    const screen* const shown_on = the_screen();
    return shown_on ? shown_on->typing_pause() : 0;
}

std::uint32_t longest_letter() {
    constexpr std::uint32_t pauses = 4;
    return pauses * typing_pause();
}

hearing_of_text::hearing_of_text() : before_(std::exchange(heard_at, win::latest_act())) {}
hearing_of_text::~hearing_of_text() { heard_at = before_; }

bool has_chosen() { return win::is_by_hand() && !is_writing(); }

bool is_led_away() {
    return !is_in_field(his.field, mine().focus) && (belongs_there(time_reached()) || waits_behind_page());
}

bool lead_to_field(const std::shared_ptr<waiting_input>& key) {
    const input& what = key->what;
    // By Escape he ends a menu or what is dragged, whoever has begun it.
    if (!is_typed(what) || (what.key == VK_ESCAPE && is_taken(what))) return false;
    const bool has_waited = IsWindow(key->field), is_release = what.kind == input_kind::key_up;
    const HWND field = has_waited ? key->field : his.field.load();
    if (has_keys(field, what) || !(has_waited || belongs_there(what.time) || is_written_there(what)))
        return false;
    win::message_queue& queue = win::this_thread().queue;
    if (IsWindow(field) && !is_mine(field)) {
        queue.drop_input(*key);
        input there = what;
        there.window = top_of(field);
        add_input(std::move(there));
        return true;
    }
    const auto is_its_press = [&what](const auto& each) {
        return each->what.kind == input_kind::key_down && each->what.key == what.key;
    };
    if (is_release && !has_waited && std::ranges::none_of(mine().kept, is_its_press)) return false;
    if (!is_release && !has_waited && turns_to_question(field, what)) return true;
    if (!is_release) show_page_with(field);
    if (!is_in_queue(key)) return true;
    if (!is_in_menu(field, what) && can_have_focus(field) && takes_keys(field)) {
        if (is_release) return false;
        SetFocus(field);
        if (has_keys(field, what) || !is_in_queue(key)) return true;
        key->field = nullptr;  // a script wants him elsewhere
        stop_typing();
        return true;
    }
    if (insists(what)) return false;
    if (!is_release && !has_waited) goes_on(what.time);
    queue.drop_input(*key);
    if (!marks_at_once(field, what)) keep_for(field, key);
    return true;
}

void note_key(const waiting_input& key) {
    const input& what = key.what;
    const bool is_press = what.kind == input_kind::button_down;
    const bool is_work = is_press || what.kind == input_kind::key_down || what.kind == input_kind::text;
    if (is_work || what.is_chosen || what.kind == input_kind::close) {
        his.number = key.number;
        note_copied(what);
    }
    if (!is_work) return;
    const bool alt = what.modifiers & modifier_alt, control = what.modifiers & MK_CONTROL;
    // To another row or field, or to write anew what is marked by Ctrl+A.
    const bool leads_on = (what.key >= VK_PRIOR && what.key <= VK_DOWN && !alt) ||
                          (what.key == 'A' && control) || what.key == VK_TAB;
    end_left_search(what.kind == input_kind::key_down && leads_on);
    end_left_labels();
    look_for_left_texts();
    if (is_press) return;
    if (key.number > mine().led.number) mine().led = {};
    const HWND focus = mine().focus;
    const auto* const text = control_of<written_text>(focus);
    const bool breaks_line = what.key == VK_RETURN && text && text->several_lines();
    // In a Gridlet it leads to the next row, where he types on.
    const bool goes_down = what.key == VK_RETURN && control_of<typed_field>(GetParent(focus));
    // The next key answers what these open, also when that takes a while.
    const bool acts = (alt && !control) || (what.key == VK_SPACE && button::is_push_button(focus)) ||
                      (what.key == VK_RETURN && !breaks_line && !goes_down) || what.key == VK_ESCAPE ||
                      what.key == VK_APPS || (what.key >= VK_F1 && what.key <= VK_F24);
    his.act = win::count_act(what.time);
    his.window = mine().active;
    his.thread = win::this_thread_id();
    his.is_writing = !acts && !breaks_line && (alt || !control);
    if (what.kind == input_kind::key_down) {
        his.key = what.key;
        if (what.key != VK_TAB || !is_before(what.time, his.since + longest_letter())) his.left = nullptr;
    }
    // Shift alone leads nowhere: the letter does. Who has waited may be elsewhere by now.
    if (key.field || (is_modifier(what.key) && !is_in_field(his.field, focus))) return;
    arrive(focus, what.time);
    if (lies_in(top_of(his.stand_in), focus)) his.stand_in = nullptr;
    work_on(focus);
}

std::uint32_t note_for_menu(const waiting_input& key) {
    his.number = key.number;
    note_copied(key.what);
    return his.act = win::count_act(key.what.time);
}

std::uint32_t choose_window(HWND window, std::uint32_t time) {
    // He comes back to what he has begun there, and to his field.
    if (his.window != window || (!his.field && !win::work_by_hand())) return go_to(window, time);
    if (!is_barred(window) || is_late(time)) goes_on(time);
    return win::latest_act();
}

std::uint32_t note_press(HWND on, std::uint32_t time) {
    work_on(on);
    leave_unanswered(mine().focus, on);
    return go_to(on, time);
}

void return_typed() {
    const HWND focus = mine().focus;
    if (takes_keys(focus))
        return_kept([focus](const waiting_input& each) { return is_in_field(each.field, focus); });
}

void come_back(HWND top) {
    if (his.field) return;
    const top_part* const left = top == mine().active ? nullptr : top_part_of(top);
    const top_part* const here = left ? left : top_part_of(mine().active);
    // Another page that his program has shown he doesn't know yet.
    const HWND field = here && is_turned_away(here->displaced) ? here->displaced
                       : left                                  ? left->last_focus
                                                               : mine().focus;
    if (field) arrive(field, GetTickCount());
}

void return_from(HWND ending) {
    const HWND field = his.field;
    if (!field || lies_in(ending, field) || is_in_field(field, mine().focus)) return;
    if (top_of(field) == mine().active && can_have_focus(field)) SetFocus(field);
}

void return_to_field(HWND top) {
    const auto& kept = mine().kept;
    const auto first = std::ranges::find_if(kept, [top](const auto& each) {
        return top_of(each->field) == top && can_come_back(each->field) &&
               !is_in_field(each->field, mine().focus);
    });
    if (first == kept.end()) return;
    const HWND field = (*first)->field;
    show_page_with(field);
    if (can_have_focus(field)) SetFocus(field);
}

bool return_before(const input& press) {
    if (press.kind != input_kind::button_down) return false;
    const std::size_t count = mine().kept.size();
    return_to_field(press.window);
    const HWND field = his.field;
    const bool is_there = is_in_field(field, mine().focus) || top_of(field) != press.window;
    if (is_there || !belongs_there(press.time) || !can_have_focus(field)) return mine().kept.size() != count;
    SetFocus(field);
    if (!is_in_field(field, mine().focus)) stop_typing();  // a script wants him elsewhere
    return true;
}

// Where it doesn't come back he has pressed nothing.
bool return_page(const std::shared_ptr<waiting_input>& press) {
    const input& what = press->what;
    const page_turner* const turner = turner_of_pages;
    win::message_queue& queue = win::this_thread().queue;
    const int missed = is_press(what) ? std::exchange(mine().missed_button, 0) : 0;
    if (what.kind == input_kind::button_up && missed == what.button) {
        queue.drop_input(*press);
        return true;
    }
    if (what.kind != input_kind::button_down || mine().capture || !turner) return false;
    int hit = HTCLIENT;
    const HWND page = turner->seen_before(window_at(what.on_screen, what.window, hit), what.time);
    if (!page) return false;
    show_page_with(page);
    if (IsWindowVisible(page) || !is_in_queue(press)) return true;
    mine().missed_button = what.button;
    queue.drop_input(*press);
    return true;
}

HWND window_of_work() {
    const HWND active = mine().active, owner = GetWindow(active, GW_OWNER);
    for (HWND each : {mine().focus, his.field.load()})
        if (is_mine(each) && takes_keys(each) && !is_barred(top_of(each))) return top_of(each);
    return is_mine(owner) && !is_barred(owner) ? owner : active;
}

void stop_typing() { his.field = nullptr; }

void follow_menu() {
    // Nobody sees at once what has opened, so what he presses within a pause is no answer to it.
    if (!has_chosen()) return goes_on(GetTickCount());
    stop_typing();
    go_on_in(nullptr);
}

void type_on_in(HWND field, std::uint32_t from) {
    his.field = field;
    goes_on(from);
}

void return_to_menu(HWND menu) {
    stop_typing();
    free_waiting([menu](const waiting_input& each) { return each.field == menu; });
}

void follow_window() {
    if (has_chosen()) stop_typing();
}

void follow_focus(HWND before) {
    const HWND focus = mine().focus, around = window_around(focus);
    const bool is_passed_on = !focus || focus == around;
    // Its control may get it when something else has opened meanwhile.
    const bool is_by_hand = win::is_by_hand() || (!is_passed_on && his.entered == around);
    if (focus && is_by_hand) his.entered = is_passed_on ? focus : nullptr;
    if (focus) his.left = nullptr;
    // A question that comes with his letter is not answered by the next one.
    const bool is_question =
        is_writing() && his.field && !takes_letters(focus) && around != window_around(his.field);
    if (is_by_hand && !is_passed_on && !is_question) {
        go_on_in(focus);
        arrive(focus, GetTickCount());
    } else if (is_in_field(his.field, before) && !is_in_field(his.field, focus)) {
        if (!is_by_hand) leave_unanswered(before, focus);
        goes_on(GetTickCount());
    } else if (const HWND his_window = window_around(his.field);
               his_window && window_around(before) == his_window && around != his_window) {
        // From where his program has led him before. Another window takes no key from there, either.
        if (takes_letters(before) && !belongs_there(time_reached()) && !is_covered(his.field))
            his.field = before;
        goes_on(GetTickCount());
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
    const HWND field = his.field;
    if (!lies_in(window, field)) return;
    const bool is_menu = field == top_of(field);
    if (is_editor)
        his.field = around;
    else if (win::is_by_hand() || button::is_button(field) || is_menu)
        his.field = nullptr;
}

bool choose_focus(HWND window) {
    for (HWND each = win::is_ahead_of_him() ? mine().focus : nullptr; each;
         each = GetAncestor(each, GA_PARENT))
        if (auto* const field = control_of<typed_field>(each); field && field->leads_later_to(window))
            return true;
    const bool is_by_hand = win::is_by_hand();
    if (is_by_hand && waits_from_before(his.number)) {
        mine().led = {window, his.number};
        return true;
    }
    if (is_by_hand) mine().led = {};
    his.led_to = is_by_hand ? nullptr : window;
    if (is_by_hand || !belongs_there(time_reached())) work_on(window);
    const HWND top = top_of(window);
    if (top_part* const its_top = top_part_of(top); its_top && window != top)
        its_top->last_focus = window;  // for when he comes back there
    SetFocus(window);
    follow_focus(window);  // which may have had it
    return lies_in(window, mine().focus);
}

bool follow_lead() {
    const auto [to, number] = mine().led;
    if (!to || waits_from_before(number) || is_working(mine().focus, mine().key_time) || !can_have_focus(to))
        return false;
    const win::brought_about by_hand(win::latest_act());
    choose_focus(to);
    return true;
}

void lead_on(HWND from, HWND to) {
    const WPARAM key = his.key;
    const bool has_done = key == VK_TAB || key == VK_RETURN || !IsWindow(from) || !takes_letters(from);
    const bool goes_on = has_done && win::is_by_hand();
    const win::brought_about by(goes_on ? win::cause() : 0);
    SetFocus(to);
    if (!goes_on)
        his.stand_in = to;
    else if (key != VK_TAB)
        his.left = from;
}

HWND take_left() { return his.left.exchange(nullptr); }

bool selects_for_itself(HWND text) {
    if (!typing_pause() || win::is_by_hand()) return false;
    return is_in_field(text, his.field) ||
           (!lies_in(text, mine().focus) && IsWindowVisible(window_around(text)));
}

}  // namespace gui

// Keys and presses that wait.
//
// What somebody has begun by earlier ones comes first. Until it has ended, the next ones stand in a row, and
// are for whatever has the focus then. Those for a field that can't take them are kept until it can.
#include <algorithm>
#include <functional>

#include "gui/control.h"
#include "gui/keys.h"
#include "gui/typing.h"
#include "gui/window/hand.h"
#include "win/cause.h"

namespace gui {

namespace {

using waiting_keys = std::vector<std::shared_ptr<waiting_input>>;

bool is_asking(HWND focus) {
    for (HWND each = focus; each; each = GetAncestor(each, GA_PARENT))
        if (const auto* const field = control_of<typed_field>(each); field && field->is_asking()) return true;
    return false;
}

// What he has pressed later he has pressed beside it. While the program or the computer stood still he has
// seen nothing.
bool is_patient(const win::unfinished_work& work, std::uint32_t pressed, std::uint32_t patience) {
    return is_before(pressed, work.since + patience) && work.awake < patience;
}

// Also the script behind a window that he has closed, which another one may keep from going on. But beside a
// script that goes on and on people work.
bool has_begun_work(std::uint32_t pressed) {
    const auto work = win::work_by_hand();
    if (!work || !typing_pause()) return false;
    constexpr std::uint32_t held_up = 15;  // by what he hasn't begun, and doesn't expect
    return is_patient(*work, pressed, longest_letter() * (work->is_held_up ? held_up : 1));
}

bool has_waited_long(std::uint32_t pressed) {
    const std::uint32_t patience = longest_letter();
    const auto work = win::work_by_hand();
    return work ? !is_patient(*work, pressed, patience) : is_before(pressed + patience, GetTickCount());
}

// To a control that his program mostly frees again at once: by Tab, a marked letter or a press.
bool leads_to_locked(const input& what) {
    const auto& [control, since] = mine().locked;
    if (!is_before(GetTickCount(), since + typing_pause()) || !control || IsWindowEnabled(control) ||
        top_of(control) != mine().active)
        return false;
    return is_press(what) ? outer_on_screen(control).contains(what.on_screen)
                          : is_typed(what) && (what.key == VK_TAB || what.modifiers & modifier_alt);
}

// It could do nothing with that.
bool is_on_asking(const input& press) {
    int hit = HTCLIENT;
    return is_press(press) && is_asking(window_at(press.on_screen, press.window, hit));
}

// Letters that have waited behind a question for the same window come before it. Who has closed the one with
// his latest key types on in that of his field, whatever has opened since.
bool is_in_other_window(const input& press) {
    const HWND latest = IsWindow(his.window) ? his.window.load() : top_of(his.field);
    const HWND pressed = top_of(press.window);
    const auto is_for_it = [pressed](const auto& each) {
        return each->field && top_of(each->field) == pressed;
    };
    return pressed != (IsWindow(latest) ? latest : mine().active) &&
           std::ranges::none_of(mine().unanswered, is_for_it);
}

// By a press he goes elsewhere, when all that he has typed is there. Escape gives up what he has typed last.
// But both may be what ends a script, and they are how he leaves what has opened.
bool is_urgent(const input& what) {
    if (!is_press(what) && what.key != VK_ESCAPE) return false;
    return is_taken(what) || (is_press(what) && is_in_other_window(what)) ||
           (typing_pause() && has_waited_long(what.time));
}

// In the order in which they were pressed, whatever has returned meanwhile.
void add(waiting_keys& waiting, const std::shared_ptr<waiting_input>& key) {
    const auto is_later = [&](const auto& each) { return each->number > key->number; };
    waiting.insert(std::ranges::find_if(waiting, is_later), key);
}

void look_for_them() { win::this_thread().queue.expect_input(!mine().unanswered.empty()); }

}  // namespace

bool is_typed(const input& what) {
    return what.kind == input_kind::key_down || what.kind == input_kind::key_up ||
           what.kind == input_kind::text;
}
bool is_press(const input& what) {
    return what.kind == input_kind::button_down || what.kind == input_kind::button_up;
}

bool ends_in(const waiting_keys& waiting, const input& what) {
    const auto is_pointer = [](const auto& each) {
        return is_press(each->what) || each->what.kind == input_kind::pointer_moved;
    };
    if (what.kind != input_kind::pointer_moved && what.kind != input_kind::button_up) return false;
    const auto latest = std::find_if(waiting.rbegin(), waiting.rend(), is_pointer);
    return latest != waiting.rend() && (*latest)->what.kind != input_kind::button_up;
}

bool is_taken(const input& what) {
    const auto taker = mine().taker;
    return taker && !taker->lets_pass(what);
}

bool is_working(HWND focus, std::uint32_t pressed) {
    return is_asking(focus) || is_on_its_way(focus) || has_begun_work(pressed);
}

void wait_in_order(const std::shared_ptr<waiting_input>& what) {
    add(mine().unanswered, what);
    look_for_them();
}

bool wait_for_work(const std::shared_ptr<waiting_input>& key, bool is_for_script) {
    const input& what = key->what;
    const bool is_first = mine().unanswered.empty();
    const bool is_pointer = is_press(what) || ends_in(mine().unanswered, what);
    const bool is_to_locked = leads_to_locked(what);
    if (!is_typed(what) && !(is_pointer && (is_for_script || !is_first || is_to_locked))) return false;
    const bool must_wait =
        !is_first || is_working(mine().focus, what.time) || is_on_asking(what) || is_to_locked;
    if (is_urgent(what) || !must_wait) return false;
    note_waiting(what);
    win::this_thread().queue.drop_input(*key);
    wait_in_order(key);
    return true;
}

bool return_answered() {
    auto& waiting = mine().unanswered;
    const auto may_go = [](const auto& each) { return is_urgent(each->what); };
    if (waiting.empty()) return false;
    const input& first = waiting.front()->what;
    if ((is_working(mine().focus, first.time) || is_on_asking(first) || leads_to_locked(first)) &&
        std::ranges::none_of(waiting, may_go))
        return false;
    const waiting_keys returned = std::exchange(waiting, {});
    look_for_them();
    win::this_thread().queue.return_input({returned.begin(), returned.end()});
    return true;
}

void leave_unanswered(HWND field, HWND to) {
    auto& waiting = mine().unanswered;
    if (waiting.empty() || lies_in(to, field) || lies_in(field, to)) return;
    // A press is for its place, and leads on what follows it.
    const auto press = std::ranges::find_if(waiting, [](const auto& each) { return is_press(each->what); });
    for (auto each = waiting.begin(); each != press; ++each)
        keep_for((*each)->field ? (*each)->field : field, *each);
    waiting.erase(waiting.begin(), press);
    look_for_them();
}

void give_up_waiting() {
    constexpr std::uint16_t steps[]{VK_TAB, VK_RETURN, VK_UP, VK_DOWN, VK_PRIOR, VK_NEXT};
    auto& waiting = mine().unanswered;
    const auto last = std::find_if(waiting.rbegin(), waiting.rend(), [&](const auto& each) {
        return is_press(each->what) || std::ranges::count(steps, each->what.key);
    });
    waiting.erase(last.base(), waiting.end());
}

std::uint32_t time_reached() {
    const auto& unanswered = mine().unanswered;
    const auto next = std::static_pointer_cast<waiting_input>(win::this_thread().queue.input(0));
    return !unanswered.empty() ? unanswered.front()->what.time : next ? next->what.time : GetTickCount();
}

bool waits_from_before(std::uint64_t number) {
    const auto& unanswered = mine().unanswered;
    const auto next = std::static_pointer_cast<waiting_input>(win::this_thread().queue.input(0));
    return (!unanswered.empty() && unanswered.front()->number < number) || (next && next->number < number);
}

void keep_for(HWND field, const std::shared_ptr<waiting_input>& key) {
    key->field = field;
    add(mine().kept, key);
}

void press_later(HWND in, std::uint16_t key) {
    for (const input_kind kind : {input_kind::key_down, input_kind::key_up}) {
        input step{kind};
        step.window = top_of(in);
        step.time = GetTickCount();
        step.key = key;
        keep_for(in, std::make_shared<waiting_input>(std::move(step)));
    }
}

bool is_awaited(HWND text) {
    return std::ranges::any_of(mine().kept, [text](const auto& key) { return lies_in(text, key->field); });
}

bool is_pressed_later(HWND control) {
    const auto is_there = [control](const auto& each) {
        return is_press(each->what) && lies_in(control, each->field);
    };
    return std::ranges::any_of(mine().late.presses, is_there) ||
           std::ranges::any_of(mine().unanswered, is_there);
}

void return_kept(const std::function<bool(const waiting_input&)>& is_wanted) {
    std::erase_if(mine().kept, [&](const auto& each) {
        const bool returns = is_wanted(*each);
        if (returns) add(mine().unanswered, each);
        return returns;
    });
    look_for_them();
}

void free_waiting(const std::function<bool(const waiting_input&)>& is_wanted) {
    return_kept(is_wanted);
    for (const auto& each : mine().unanswered)
        if (is_wanted(*each)) each->field = nullptr;
    win::message_queue& queue = win::this_thread().queue;
    for (std::size_t place = 0; const auto each = queue.input(place); ++place) {
        const auto key = std::static_pointer_cast<waiting_input>(each);
        if (!key->field) break;
        if (is_wanted(*key)) key->field = nullptr;
    }
}

bool insists(const input& what) {
    constexpr std::size_t twice = 4;  // pressed and let go
    auto& kept = mine().kept;
    const auto is_same = [&](const auto& each) { return each->what.key == what.key && !each->what.repeated; };
    const bool answers = what.key == VK_RETURN || what.key == VK_ESCAPE;
    if (what.kind != input_kind::key_down || !answers || what.repeated || kept.size() < twice) return false;
    const auto first = kept.end() - twice;
    if (!std::all_of(first, kept.end(), is_same)) return false;
    kept.erase(first, kept.end());
    return true;
}

}  // namespace gui

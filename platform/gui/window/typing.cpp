// Where somebody types, and what he types on while something stands in the way.
//
// He looks at the paper, or at the field, and not at what a program does meanwhile. So whatever he types
// without a pause belongs to his field: it gets the focus back, or the keys wait until it can take them. He
// himself goes on to another one by a click, or by what his latest key brings about (win/cause.h).
#include "gui/typing.h"

#include <algorithm>
#include <mutex>

#include "gui/control.h"
#include "gui/controls/writtentext.h"
#include "gui/keys.h"
#include "gui/window/input.h"
#include "gui/window/parts.h"
#include "win/cause.h"

namespace gui {

namespace {

// One for all threads, as people have one keyboard.
struct typing {
    HWND field = nullptr;                   // which may have ended by now
    std::uint32_t thread = 0;               // that has taken the latest key
    bool may_command = false;               // that key, such as Ctrl+N
    std::uint32_t last = 0;                 // when it was pressed
    std::optional<std::uint32_t> led_away;  // when something else than he took the focus from there
};
std::mutex lock;
typing latest;

typing latest_typing() {
    std::scoped_lock guard(lock);
    return latest;
}
void note(const typing& now) {
    std::scoped_lock guard(lock);
    latest = now;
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

// A button, or a window that has nothing to type in, knows nothing to do with what somebody goes on typing.
bool takes_letters(HWND focus) {
    if (!focus || focus == window_around(focus)) return false;
    char16_t kind[16]{};
    GetClassNameW(focus, kind, static_cast<int>(std::size(kind)));
    const auto* const text = control_of<written_text>(focus);
    return std::u16string_view(kind) != u"button" && (!text || text->can_write());
}

// An open menu takes all keys. A ribbon bar takes some of those for its fields.
bool is_in_menu(HWND field, const input& what) {
    const auto taker = mine().taker;
    return taker && !taker->lets_pass(what) && !is_in_field(field, taker->window());
}

bool has_keys(HWND field, const input& what) {
    const HWND focus = mine().focus;
    return is_in_field(field, focus) && takes_letters(focus) && !is_in_menu(field, what);
}

// The time between two keys, or below 0 when the second one has waited.
std::int32_t time_between(std::uint32_t first, std::uint32_t second) {
    return static_cast<std::int32_t>(second - first);
}

std::int32_t typing_pause() {
    const screen* const shown_on = the_screen();
    return shown_on ? static_cast<std::int32_t>(shown_on->typing_pause()) : 0;
}

// Nobody reads faster than he types. So a slow one has the time of a pause to see what has opened, too, and
// what was pressed before that is no answer to it.
bool goes_on(const typing& now, std::uint32_t time) {
    constexpr int slowest = 4;  // pauses between two letters
    const std::int32_t pause = typing_pause();
    if (!now.field || !pause) return false;
    if (time_between(now.last, time) < pause) return true;
    if (!now.led_away) return false;
    const bool has_typed = time_between(now.last, *now.led_away) < slowest * pause;
    return time_between(*now.led_away, time) < (has_typed ? pause : 0);
}

// What is typed while a field asks its program, which may call `Yield`. It is for whatever has the focus
// then.
thread_local std::vector<std::shared_ptr<win::raw_input>> unanswered;

bool is_asking(HWND focus) {
    for (HWND each = focus; each; each = GetAncestor(each, GA_PARENT))
        if (const auto* const field = control_of<typed_field>(each); field && field->is_asking()) return true;
    return false;
}

void keep(HWND field, const std::shared_ptr<win::raw_input>& key) {
    auto& kept = mine().kept;
    auto found = std::ranges::find(kept, field, &kept_keys::field);
    if (found == kept.end()) found = kept.insert(found, {field, {}});
    found->keys.push_back(key);
}

}  // namespace

void note_key(const input& what) {
    if (what.kind != input_kind::key_down && what.kind != input_kind::text) return;
    const HWND focus = mine().focus;
    work_on(focus);
    const bool alt = what.modifiers & modifier_alt, control = what.modifiers & MK_CONTROL;
    const auto* const text = control_of<written_text>(focus);
    const bool breaks_line = what.key == VK_RETURN && text && text->several_lines();
    // In a Gridlet it leads to the next row, where he types on.
    const bool goes_down = what.key == VK_RETURN && control_of<typed_field>(GetParent(focus));
    const bool writes = breaks_line || goes_down || what.key == VK_BACK || what.key == VK_DELETE ||
                        (!what.text.empty() && what.text.front() >= u' ' && alt == control);
    // The next key answers what these open, also when that takes a while.
    const bool acts = (alt && !control) || what.key == VK_RETURN || what.key == VK_ESCAPE ||
                      (what.key >= VK_F1 && what.key <= VK_F24);
    win::count_key();
    typing now = latest_typing();
    now.thread = win::this_thread_id();
    if (writes)
        now.field = takes_letters(focus) ? focus : nullptr;
    else if (acts || !is_in_field(now.field, focus))
        now.field = nullptr;
    now.may_command = breaks_line || (control && !alt);
    now.last = what.time;
    now.led_away.reset();
    note(now);
}

bool return_answered() {
    if (unanswered.empty() || is_asking(mine().focus) || is_on_its_way(mine().focus)) return false;
    win::this_thread().queue.return_input(std::exchange(unanswered, {}));
    return true;
}

void leave_unanswered(HWND field, HWND to) {
    if (unanswered.empty() || lies_in(to, field) || lies_in(field, to)) return;
    for (const auto& each : std::exchange(unanswered, {})) keep(field, each);
}

bool keep_typed(const std::shared_ptr<win::raw_input>& waiting, const input& what) {
    constexpr input_kind typed[] = {input_kind::key_down, input_kind::key_up, input_kind::text};
    typing now = latest_typing();
    const bool is_key = std::ranges::count(typed, what.kind);
    // By a press he goes elsewhere, when all that he has typed is there.
    const bool is_press = what.kind == input_kind::button_down || what.kind == input_kind::button_up;
    if (what.key == VK_ESCAPE || !(is_key || (is_press && !unanswered.empty()))) return false;
    if (waits_for_key(what) || (is_key && is_asking(mine().focus))) {
        win::this_thread().queue.drop_input(*waiting);
        unanswered.push_back(waiting);
        return true;
    }
    if (!is_key || !now.field) return false;
    if (has_keys(now.field, what) || !goes_on(now, what.time)) return false;
    const bool has_ended = !IsWindow(now.field);
    if (!has_ended && !is_mine(now.field)) {
        win::this_thread().queue.drop_input(*waiting);
        input there = what;
        there.window = top_of(now.field);
        add_input(std::move(there));
        return true;
    }
    if (!has_ended && !is_in_menu(now.field, what) && can_have_focus(now.field) && takes_letters(now.field)) {
        if (what.kind == input_kind::key_up) return false;
        SetFocus(now.field);
        if (!has_keys(now.field, what)) stop_typing();  // a script wants him elsewhere
        return true;
    }
    if (what.kind != input_kind::key_up) {
        now.last = what.time;
        note(now);
    }
    win::this_thread().queue.drop_input(*waiting);
    if (!has_ended) keep(now.field, waiting);
    return true;
}

void return_typed() {
    auto& kept = mine().kept;
    const HWND focus = mine().focus;
    const auto found =
        std::ranges::find_if(kept, [&](const kept_keys& each) { return is_in_field(each.field, focus); });
    if (found == kept.end() || !takes_letters(focus)) return;
    const kept_keys returned = std::move(*found);
    kept.erase(found);
    typing now = latest_typing();
    now.field = focus;  // the next question may come before they are taken
    note(now);
    win::this_thread().queue.return_input(returned.keys);
}

void return_to_field(HWND top) {
    for (const kept_keys& each : mine().kept)
        if (top_of(each.field) == top && can_have_focus(each.field) &&
            !is_in_field(each.field, mine().focus)) {
            SetFocus(each.field);
            return;
        }
}

std::uint32_t typed_to() { return latest_typing().thread; }

void stop_typing() {
    typing now = latest_typing();
    now.field = nullptr;
    note(now);
}

void see_window() {
    typing now = latest_typing();
    now.led_away.reset();
    note(now);
}

void lead_away() {
    typing now = latest_typing();
    if (!now.field || now.led_away) return;
    now.led_away = GetTickCount();
    note(now);
}

void follow_focus(HWND before) {
    const HWND focus = mine().focus;
    if (!win::is_by_hand()) leave_unanswered(before, focus);
    typing now = latest_typing();
    const bool is_passed_on = !focus || focus == window_around(focus);
    if (now.field && !is_passed_on && !is_in_field(now.field, focus) && win::is_by_hand()) {
        // A question that comes with his letter is not answered by the next one.
        const bool is_question = !now.may_command && window_around(focus) != window_around(now.field);
        if (takes_letters(focus) || !is_question) {
            now.field = takes_letters(focus) ? focus : nullptr;
            note(now);
        }
    }
    if (is_in_field(now.field, before) && !is_in_field(now.field, focus)) lead_away();
    return_typed();
}

void end_field(HWND window) {
    const HWND around = GetAncestor(window, GA_PARENT);
    const bool is_editor = around && control_of<typed_field>(around);
    for (kept_keys& each : mine().kept)
        if (each.field == window) each.field = is_editor ? around : nullptr;
    std::erase_if(mine().kept, [](const kept_keys& each) { return !each.field; });
    typing now = latest_typing();
    if (now.field != window) return;
    if (is_editor)
        now.field = around;
    else if (win::is_by_hand())
        now.field = nullptr;
    note(now);
}

void work_on(HWND window) {
    const HWND top = top_of(window);
    if (top_part* const its_top = top_part_of(top)) its_top->displaced = nullptr;
    // He has seen that they don't arrive, unless he answers what stands before their window.
    std::erase_if(mine().kept, [top](const kept_keys& each) {
        const HWND around = top_of(each.field);
        return around == top || IsWindowEnabled(around);
    });
}

void take_typed() {
    for (HWND each = GetFocus(); each; each = GetParent(each))
        if (auto* const field = control_of<typed_field>(each))
            return keep_control(each, [field] { field->take_typed(); });
}

void choose_focus(HWND window) {
    if (win::is_by_hand() || !goes_on(latest_typing(), GetTickCount())) work_on(window);
    SetFocus(window);
    follow_focus(window);  // which may have had it
}

bool has_gone_on(HWND from) {
    const HWND now = GetFocus(), around = window_around(from);
    const top_part* const top = top_part_of(top_of(from));
    if (top && lies_in(from, top->displaced)) return false;
    // He types on there when he has only been led away.
    if (const typing types = latest_typing();
        types.led_away && lies_in(from, types.field) && goes_on(types, GetTickCount()))
        return false;
    // A window that gets the focus itself gives it back.
    return now && now != around && !lies_in(from, now) && window_around(now) == around;
}

}  // namespace gui

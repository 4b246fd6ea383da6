#include "gui/typing.h"

#include "gui/control.h"
#include "gui/keys.h"
#include "gui/window/parts.h"

namespace gui {

namespace {

// A sheet counts as a window.
HWND window_around(HWND control) {
    HWND around = control;
    while (!(style_of(around).extended_style & WS_EX_MDICHILD) && GetAncestor(around, GA_PARENT))
        around = GetAncestor(around, GA_PARENT);
    return around;
}

// A button, or a window that has nothing to type in, knows nothing to do with what somebody goes on typing.
bool takes_letters(HWND focus) {
    if (!focus || focus == top_of(focus)) return false;
    char16_t kind[16]{};
    GetClassNameW(focus, kind, static_cast<int>(std::size(kind)));
    return std::u16string_view(kind) != u"button";
}

// The time between two keys, or below 0 when the second one has waited.
std::int32_t time_between(std::uint32_t first, std::uint32_t second) {
    return static_cast<std::int32_t>(second - first);
}

std::int32_t typing_pause() {
    const screen* const shown_on = the_screen();
    return shown_on ? static_cast<std::int32_t>(shown_on->typing_pause()) : 0;
}

}  // namespace

// Somebody who types looks at the paper, or at the field. What a program opens meanwhile, such as a question,
// would be answered by his next letter. So his keys wait until his window is active again: all that come
// without a pause, but for Escape, which nobody types. A key that does something, such as Enter, may well
// have opened the question that the next one answers.
void note_key(const input& what) {
    if (what.kind != input_kind::key_down && what.kind != input_kind::text) return;
    thread_state& state = mine();
    work_on(state.focus);
    const bool alt = what.modifiers & modifier_alt, control = what.modifiers & MK_CONTROL;
    const bool is_letter = !what.text.empty() && what.text.front() >= u' ' && alt == control;
    const bool acts = alt != control || what.key == VK_RETURN || what.key == VK_ESCAPE ||
                      (what.key >= VK_F1 && what.key <= VK_F24);
    if (is_letter)
        state.typed_in = takes_letters(state.focus) ? top_of(state.focus) : nullptr;
    else if (acts)
        state.typed_in = nullptr;
    state.typed_last = what.time;
}

bool keep_typed(const std::shared_ptr<win::raw_input>& waiting, const input& what) {
    constexpr input_kind typed[] = {input_kind::key_down, input_kind::key_up, input_kind::text};
    thread_state& state = mine();
    if (!state.typed_in || state.typed_in == state.active || !std::ranges::count(typed, what.kind))
        return false;
    top_part* const top = top_part_of(state.typed_in);
    if (!top || what.key == VK_ESCAPE || takes_letters(state.focus)) return false;
    if (time_between(state.typed_last, what.time) >= typing_pause()) return false;
    if (what.kind != input_kind::key_up) state.typed_last = what.time;
    win::this_thread().queue.drop_input(*waiting);
    top->typed_on.push_back(waiting);
    return true;
}

void leave_typing(HWND window) {
    constexpr int slowest = 4;  // pauses between two letters
    thread_state& state = mine();
    if (state.typed_in != window) return;
    const std::uint32_t now = GetTickCount();
    const std::int32_t since = time_between(state.typed_last, now);
    if (since >= slowest * typing_pause())
        state.typed_in = nullptr;
    else if (since > 0)
        state.typed_last = now;  // nobody reads faster than he types
}

void return_typed(HWND window) {
    top_part* const top = top_part_of(window);
    if (!top || top->typed_on.empty()) return;
    mine().typed_in = window;  // the next question may come before they are taken
    win::this_thread().queue.return_input(std::exchange(top->typed_on, {}));
}

void work_on(HWND window) {
    if (top_part* const top = top_part_of(top_of(window))) top->displaced = nullptr;
}

void take_typed() {
    for (HWND each = GetFocus(); each; each = GetParent(each))
        if (auto* const field = control_of<typed_field>(each))
            return keep_control(each, [field] { field->take_typed(); });
}

void choose_focus(HWND window) {
    work_on(window);
    SetFocus(window);
}

bool has_gone_on(HWND from) {
    const HWND now = GetFocus(), around = window_around(from);
    const top_part* const top = top_part_of(top_of(from));
    if (top && lies_in(from, top->displaced)) return false;
    // A window that gets the focus itself gives it back.
    return now && now != around && !lies_in(from, now) && window_around(now) == around;
}

}  // namespace gui

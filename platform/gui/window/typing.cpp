// What the user types, when the typing is done, and which windows wait for that.
#include "gui/typing.h"

#include <algorithm>

#include "gui/control.h"
#include "gui/controls/dropped.h"
#include "gui/controls/labeledit.h"
#include "gui/loops.h"
#include "gui/window/input.h"
#include "gui/window/parts.h"
#include "win/cause.h"

namespace gui {

namespace {

std::uint32_t pause() {
    const screen* const shown_on = the_screen();
    return shown_on ? shown_on->typing_pause() : 0;
}

bool has_paused_since(std::uint32_t latest) { return !latest || GetTickCount() - latest >= pause(); }
bool has_paused() { return has_paused_since(acted_at); }

template <class Wanted>
void tell_left_texts(Wanted is_wanted) {
    auto& all = mine().when_left;
    const auto first = std::stable_partition(all.begin(), all.end(),
                                             [&](const auto& each) { return !is_wanted(each.first); });
    const std::vector wanted(first, all.end());
    all.erase(first, all.end());
    for (const auto& [text, then] : wanted) then();
}

// Takes what was typed in a control. The outermost control around it takes over the text of its editor.
void take_typed_from(HWND focus) {
    take_label(focus);
    leave_dropped(focus);
    HWND outermost = nullptr;
    for (HWND each = focus; each; each = GetParent(each))
        if (control_of<typed_field>(each)) outermost = each;
    if (outermost) keep_control(outermost, [&] { control_of<typed_field>(outermost)->take_typed(); });
}

void give_keys(HWND, std::uint32_t, std::uintptr_t timer, std::uint32_t) {
    if (!has_paused()) return;
    KillTimer(nullptr, timer);
    const HWND opened = std::exchange(mine().opened, nullptr);
    if (!is_mine(opened) || !IsWindowVisible(opened) || !IsWindowEnabled(opened)) return;
    if (const HWND area = facts_of(opened).parent)  // `opened` is an MDI child
        SendMessageW(area, WM_MDIACTIVATE, reinterpret_cast<WPARAM>(opened), 0);
    else
        SetActiveWindow(opened);
}

}  // namespace

HWND window_around(HWND control) {
    HWND around = control;
    while (!(style_of(around).extended_style & WS_EX_MDICHILD) && GetAncestor(around, GA_PARENT))
        around = GetAncestor(around, GA_PARENT);
    return around;
}

void take_typed() { take_typed_from(GetFocus()); }

void take_typed_in(HWND closing) {
    const top_part* const top = top_part_of(top_of(closing));
    for (HWND each : {GetFocus(), top ? top->last_focus : nullptr})
        if (IsChild(closing, each)) return take_typed_from(each);
}

bool has_gone_on(HWND from) {
    const HWND now = GetFocus(), around = window_around(from);
    // The window itself gives the focus back to the text, and so does a Gridlet around its editor.
    const bool is_there = lies_in(from, now) || (lies_in(now, from) && control_of<typed_field>(now));
    return now && now != around && !is_there && window_around(now) == around;
}

bool lead_press(HWND to, HWND whole) {
    const HWND before = GetFocus();
    SetFocus(to);
    return !before || lies_in(whole ? whole : to, before) || GetFocus() != before;
}

void when_left(HWND text, std::function<void()> then) {
    if (win::is_by_user() || has_gone_on(text)) return then();
    mine().when_left.emplace_back(text, std::move(then));
}

void follow_left_texts() {
    std::erase_if(mine().when_left, [](const auto& each) { return lies_in(each.first, mine().focus); });
    tell_left_texts(has_gone_on);
}

void end_left_texts(HWND closing) {
    tell_left_texts([closing](HWND each) { return lies_in(closing, each); });
}

bool leaves_keys(HWND opened) {
    if (win::is_by_user() || GetForegroundWindow() == opened) return false;
    if (is_in_other_program()) return true;
    if (has_paused() || !GetForegroundWindow()) return false;
    constexpr std::uint32_t next_look = 100;
    if (!std::exchange(mine().opened, opened)) SetTimer(nullptr, 0, next_look, give_keys);
    return true;
}

void wait_for_pause() {
    if (win::is_by_user() || has_paused()) return;
    constexpr std::uint32_t next_look = 50;
    const std::uintptr_t timer =
        SetTimer(nullptr, 0, next_look, [](HWND, std::uint32_t, std::uintptr_t, std::uint32_t) {});
    run_messages_until([](void*) { return has_paused(); }, nullptr);
    KillTimer(nullptr, timer);
}

notice::notice(bool is_asked_for)
    : latest_(GetTickCount()), is_expected_(is_asked_for && has_paused_since(typed_at)) {}

bool notice::takes_key(bool can_use) {
    const bool has_paused = has_paused_since(latest_);
    if (latest_) latest_ = has_paused && can_use ? 0 : GetTickCount();
    const bool is_letter = wrote_at == mine().key_time;
    is_expected_ &= !is_letter;  // it may belong to the next text
    return has_paused || is_expected_;
}

}  // namespace gui

// Texts that somebody leaves: what he has typed counts, and something may follow when he has done with it.
#include <algorithm>

#include "gui/control.h"
#include "gui/controls/dropped.h"
#include "gui/controls/labeledit.h"
#include "gui/typing.h"
#include "gui/window/hand.h"
#include "win/cause.h"

namespace gui {

namespace {

bool is_ending(HWND window) {
    std::scoped_lock guard(win::the_desk().lock);
    for (const win::window* each = win::the_desk().find(window); each; each = each->parent)
        if (each->ending) return true;
    return false;
}

// What lies around a text passes the focus on to it, and keys and presses that wait for it lead him back.
bool works_elsewhere(HWND text) {
    return !lies_in(mine().focus, text) && !is_awaited(text) && !is_pressed_later(text) && has_gone_on(text);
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
    const hearing_of_text scope;
    for (const auto& [text, then] : wanted) then();
}

// What has editors takes what stands in them.
void take_typed_from(HWND focus) {
    take_marked(focus);
    HWND outermost = nullptr;
    for (HWND each = focus; each; each = GetParent(each))
        if (control_of<typed_field>(each)) outermost = each;
    if (outermost) keep_control(outermost, [&] { control_of<typed_field>(outermost)->take_typed(); });
}

}  // namespace

void take_typed() {
    take_label(GetFocus());
    take_typed_from(GetFocus());
}

void take_typed_in(HWND closing) {
    const bool is_sheet = style_of(closing).extended_style & WS_EX_MDICHILD;
    if (is_sheet && has_chosen()) take_typed();  // he may type for it in the ribbon of the frame
    take_labels_in(closing);
    const top_part* const top = top_part_of(top_of(closing));
    for (HWND each : {GetFocus(), top ? top->last_focus : nullptr})
        if (IsChild(closing, each)) return take_typed_from(each);
}

bool is_led_back_to(HWND text) {
    for (HWND each = GetFocus(); each; each = GetParent(each))
        if (const auto* const around = control_of<passing_fields>(each))
            return is_in_field(text, around->leads_back_to());
    return false;
}

bool has_gone_on(HWND from) {
    const HWND now = GetFocus(), around = window_around(from);
    const top_part* const top = top_part_of(top_of(from));
    if (is_held(from) || (top && lies_in(from, top->displaced))) return false;
    if (is_in_field(from, his.field) && is_led_away()) return false;
    // A window that gets the focus itself gives it back, and so does a Gridlet.
    return now && now != around && !is_in_field(from, now) && window_around(now) == around &&
           !is_led_back_to(from);
}

// In another program nobody knows whether he comes back.
void when_left(HWND text, std::function<void()> then) {
    if (lies_in(his.stand_in, text)) return;
    if (is_led_back_to(text)) {
        mine().when_left.emplace_back(text, then);
        const hearing_of_text scope;
        return then();
    }
    const bool is_in_other_program = !mine().active && can_have_focus(text);
    if (!is_in_other_program && !has_chosen() && !has_gone_on(text) && !is_ending(text))
        return (void)mine().when_left.emplace_back(text, std::move(then));
    const hearing_of_text scope;
    then();
}

void follow_left_texts() {
    const bool is_by_hand = win::is_by_hand();
    tell_left_texts([=](HWND each) { return works_elsewhere(each) || (is_by_hand && works_beside(each)); });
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

void end_left_texts(HWND closing) {
    tell_left_texts([closing](HWND each) { return lies_in(closing, each); });
}

}  // namespace gui

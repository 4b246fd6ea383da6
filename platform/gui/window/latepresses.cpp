// Presses on a window that has just been barred, such as by a question that a timer opens.
//
// Nobody stops his hand that soon, so they wait until the window can be used again, and count there. What he
// presses later he presses in vain.
#include <algorithm>

#include "gui/control.h"
#include "gui/controls/button/button.h"
#include "gui/controls/common.h"
#include "gui/controls/writtentext.h"
#include "gui/pointers.h"
#include "gui/typing.h"
#include "gui/window/hand.h"

namespace gui {

namespace {

// That or the one below it, if what has opened has no use for the press.
HWND barred_at(const input& press) {
    if (is_barred(press.window)) return press.window;
    const top_part* const opened = top_part_of(press.window);
    if (!opened || !opened->modal) return nullptr;
    int hit = HTCLIENT;
    const HWND pressed = window_at(press.on_screen, press.window, hit);
    if (control_of(pressed) && !button::only_shows(pressed)) return nullptr;
    std::scoped_lock guard(win::the_desk().lock);
    for (const win::window* each = win::the_desk().desktop.first_child; each; each = each->next)
        if (std::ranges::count(opened->disabled, each->handle) && each->part && each->style & WS_VISIBLE &&
            outer_on_screen(*each).contains(press.on_screen))
            return each->handle;
    return nullptr;
}

// The Gridlet, and not its editor, which may have gone when the press counts.
HWND control_below(const input& press) {
    int hit = HTCLIENT;
    HWND below = nullptr;
    for (HWND each = GetWindow(press.window, GW_CHILD); each && !below; each = GetWindow(each, GW_HWNDNEXT))
        below = window_at(press.on_screen, each, hit);
    HWND field = below ? below : press.window;
    for (HWND each = below; each; each = GetAncestor(each, GA_PARENT))
        if (control_of<typed_field>(each)) field = each;
    return field;
}

// What was pressed before and is let go now is pressed anew. So is a text in which he marks something.
bool keep_begun_press(const waiting_input& let_go) {
    const input& release = let_go.what;
    auto& late = mine().late;
    const click begun = mine().last_click;
    const HWND top = top_of(begun.window);
    const bool is_meant = begun.is_lost || control_of<written_text>(begun.window);
    if (!is_late(release.time) || !is_meant || begun.button != release.button || !is_barred(top))
        return false;
    for (const input_kind kind :
         {input_kind::button_down, input_kind::pointer_moved, input_kind::button_up}) {
        input step = release;
        step.kind = kind;
        step.window = top;
        if (kind == input_kind::button_down) step.on_screen = begun.place, step.time = begun.time;
        late.presses.push_back(std::make_shared<waiting_input>(std::move(step), let_go.number));
        late.presses.back()->field = begun.window;
    }
    late.before = mine().last_click = {};
    return true;
}

}  // namespace

void lose_press(HWND window) {
    if (click& latest = mine().last_click; latest.window == window) latest.is_lost = true;
}

std::optional<std::uint32_t> seen_from() {
    const bool is_menu_open = mine().taker != nullptr;  // which closes, so its items are gone
    if (!typing_pause() || has_chosen() || is_menu_open) return {};
    return GetTickCount() + typing_pause();
}

bool is_late(std::uint32_t pressed) {
    const auto& until = mine().late.until;
    return until && is_before(pressed, *until);
}

bool keep_late_press(const std::shared_ptr<waiting_input>& press) {
    input& what = press->what;
    auto& [all, until, click_before] = mine().late;
    if (mine().capture) return false;
    const bool is_move = what.kind == input_kind::pointer_moved;
    if (is_move || what.kind == input_kind::button_up) {
        const bool is_held = ends_in(all, what);
        if (!is_held && (is_move || !keep_begun_press(*press))) return false;
        if (is_held) what.window = all.back()->what.window;
        if (!is_held || all.back()->join(*press)) {
            win::this_thread().queue.drop_input(*press);
            return true;
        }
    } else if (what.kind == input_kind::button_down || what.kind == input_kind::wheel) {
        const HWND barred = press->field || is_late(what.time) ? barred_at(what) : nullptr;
        if (!barred) return false;
        what.window = barred;
    } else {
        return false;
    }
    win::this_thread().queue.drop_input(*press);
    if (all.empty()) click_before = mine().last_click;
    // What lies there when his earlier keys and presses count he knows.
    const bool is_first = all.empty() && mine().kept.empty();
    if (!press->field) press->field = is_first ? control_below(what) : what.window;
    if (what.kind == input_kind::button_down)
        type_on_in(his.field ? his.field.load() : press->field, what.time);
    all.push_back(press);
    return true;
}

void return_late_presses() {
    auto& [all, until, click_before] = mine().late;
    const auto first = std::stable_partition(all.begin(), all.end(),
                                             [](const auto& each) { return is_barred(each->what.window); });
    if (first != all.end()) mine().last_click = click_before;  // it may have been the first one of two
    const std::vector returned(first, all.end());
    all.erase(first, all.end());
    for (const auto& each : returned) wait_in_order(each);
    // What he has typed in another window before he went on by a press comes first.
    const auto& waiting = mine().unanswered;
    const auto last =
        std::find_if(waiting.rbegin(), waiting.rend(), [](const auto& each) { return is_press(each->what); });
    if (last == waiting.rend()) return;
    return_kept([number = (*last)->number](const waiting_input& each) {
        return each.number < number && IsWindow(each.field) && can_have_focus(each.field);
    });
}

bool has_missed(const waiting_input& press, HWND now) {
    return press.field && now && !lies_in(press.field, now) && !lies_in(now, press.field);
}

}  // namespace gui

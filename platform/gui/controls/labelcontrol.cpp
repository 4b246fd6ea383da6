#include "gui/controls/labelcontrol.h"

#include <algorithm>
#include <unordered_map>

#include "gui/controls/labeledit.h"
#include "gui/keys.h"
#include "gui/typing.h"
#include "gui/window/parts.h"
#include "win/cause.h"

namespace gui {

namespace {
constexpr std::uintptr_t edit_timer = 0xBF10;
}

void label_control::set_overlay(int number, int picture) {
    if (number < 0 || number > 15) return;
    overlays_[static_cast<std::size_t>(number)] = picture + 1;
    invalidate();
}

bool label_control::is_search(char16_t letter) const {
    return searches(window(), letter) && GetKeyState(VK_CONTROL) >= 0 &&
           (letter != u' ' || is_searching(window()));
}

void label_control::forget_click() {
    edits_next_ = false;
    KillTimer(window(), edit_timer);
}

void label_control::edit_after_click() {
    if (std::exchange(edits_next_, false)) SetTimer(window(), edit_timer, GetDoubleClickTime(), nullptr);
}

bool label_control::has_waited(std::uintptr_t timer) {
    if (timer != edit_timer) return false;
    KillTimer(window(), edit_timer);
    return true;
}

HWND label_control::open_edit() const { return label_edit_in(window()); }

void label_control::edited_goes() {
    leave_item(window(), mark_of(edited_), [this] { edit(edited_); });
}

void label_control::chosen_goes(int item, std::u16string_view label) {
    if (keeps_choice(window())) lost_.push_back({std::u16string(label), mark_of(item), 0});
}

void label_control::ticked_goes(int item, std::u16string_view label, std::uint32_t box) {
    // Before the choice, of which a script may hear.
    if (!win::is_by_hand()) lost_.push_front({std::u16string(label), mark_of(item), box});
}

void label_control::return_lost() {
    if (!std::exchange(returns_lost_, false) || win::is_by_hand()) return;
    const bool chooses = keeps_choice(window());
    std::unordered_multimap<std::u16string, int> all;
    for_each_label([&all](int item, std::u16string_view label) { all.emplace(label, item); });
    for (const auto& lost : std::exchange(lost_, {})) {
        const auto [first, last] = all.equal_range(lost.label);
        const auto found =
            std::find_if(first, last, [&](auto& each) { return mark_of(each.second) == lost.mark; });
        int item = found != last ? found->second : fetch_item(lost.label, lost.mark);
        if (gone()) return;
        if (item < 0 && std::distance(first, last) == 1) item = first->second;
        if (item < 0) continue;
        if (lost.box)
            tick(item, lost.box);
        else if (!chooses || !choose_again(item))
            return;
    }
}

void label_control::item_comes(int item, std::u16string_view label) {
    if (!lost_.empty() && !std::exchange(returns_lost_, true))
        post_call(window(), [this] { keep_control(window(), [this] { return_lost(); }); });
    if (awaits_item(window()) && is_awaited(window(), label, mark_of(item))) edited_ = item;
}

draw::point label_control::place_pressed(draw::point place) {
    const auto* const all = shown_lately_.when_pressed();
    if (!all) return place;
    const auto found =
        std::find_if(all->rbegin(), all->rend(), [&](auto& each) { return each.place.contains(place); });
    if (found == all->rend()) return place;
    const shown_item seen = *found;
    int itself = -1, same = -1, like = -1, likes = 0;
    for_each_label([&](int item, std::u16string_view label) {
        if (born(item) == seen.born) itself = item;
        if (label != seen.label || itself >= 0) return;
        like = item, ++likes;
        if (mark_of(item) == seen.mark && (same < 0 || shown(item).place == seen.place)) same = item;
    });
    const int item = itself >= 0 ? itself : same < 0 && likes == 1 ? like : same;
    if (item >= 0 && shown(item).place != seen.place) come_into_view(item);
    if (gone() || item < 0) return {-1, -1};
    const draw::point now = shown(item).place.corner(), inside = place - seen.place.corner();
    return {now.x + inside.x, now.y + inside.y};
}

draw::rectangle label_control::room_to_edit(draw::rectangle label, std::u16string_view text) const {
    constexpr int to_write = 30;
    const int least = label.left + to_write;
    label.right =
        std::clamp(std::max(label.right, least + font().width(text)), least, std::max(area().right, least));
    return label;
}

void label_control::place_edit() {
    const HWND edit = open_edit();
    const draw::rectangle label = edit ? edited_label() : draw::rectangle();
    if (gone() || !IsWindow(edit)) return;
    if (look own = look_of(edit); own.font != its_look().font) {
        own.font = its_look().font;
        set_look(edit, own);
    }
    const draw::rectangle place = room_to_edit(label, label_text(edit));
    SetWindowPos(edit, nullptr, place.left, place.top, place.width(), place.height(),
                 SWP_NOZORDER | SWP_NOACTIVATE);
}

}  // namespace gui

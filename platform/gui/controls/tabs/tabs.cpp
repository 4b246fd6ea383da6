#include "gui/controls/tabs/tabs.h"

#include <algorithm>

#include "gui/controls/common.h"
#include "gui/controls/tabs/tabscontrol.h"
#include "gui/keys.h"
#include "gui/tips.h"
#include "gui/window/parts.h"

namespace gui {

int tabs_control::insert(int place, const tabs::item& what) {
    place = std::clamp(place, 0, static_cast<int>(items_.size()));
    items_.insert(items_.begin() + place, what);
    if (items_.size() == 1)
        chosen_ = 0;
    else if (chosen_ >= place)
        ++chosen_;
    changed();
    show(chosen_);
    invalidate();
    return place;
}

bool tabs_control::remove(int place) {
    if (!has(place)) return false;
    items_.erase(items_.begin() + place);
    if (chosen_ == place) chosen_ = none;
    if (chosen_ > place) --chosen_;
    hot_ = pressed_ = none;
    changed();
    invalidate();
    return true;
}

// Returns the tab that was chosen before.
int tabs_control::set_chosen(int place) {
    const int before = chosen_;
    if (place != none && !has(place)) return before;
    chosen_ = place;
    if (before != place) {
        arranged_ = false;  // the row of the chosen tab lies next to the page
        show(place);
        invalidate();
    }
    return before;
}

bool tabs_control::choose(int place) {
    if (!has(place)) return false;
    NMTABS what{{nullptr, 0, TCN_SELCHANGING}, chosen_, place};
    if (notify_parent(what.hdr) || gone()) return false;
    SendMessageW(window(), TCM_SETCURSEL, static_cast<WPARAM>(place), 0);
    if (gone() || chosen_ != place) return false;
    what.hdr.code = TCN_SELCHANGE;
    notify_parent(what.hdr);
    return true;
}

// Removes a picture; those behind it move up.
bool tabs_control::remove_picture(int picture) {
    if (!pictures_ || !pictures_->remove(picture)) return false;
    for (tabs::item& each : items_) {
        if (each.picture == picture)
            each.picture = none;
        else if (each.picture > picture)
            --each.picture;
    }
    changed();
    invalidate();
    return true;
}

int tabs_control::next(int from, int step) const {
    for (int place = from + step; has(place); place += step)
        if (can_choose(place)) return place;
    return none;
}

void tabs_control::set_hot(int place) {
    if (std::exchange(hot_, place) == place) return;
    invalidate();
    offer_tip(window(), has(place) ? places_[static_cast<std::size_t>(place)] : draw::rectangle{},
              has(place) ? at(place).tip : std::u16string());
}

void tabs_control::press(draw::point place, bool twice) {
    if (press_arrow(place)) return;
    pressed_ = hit(place);
    const bool again = pressed_ == chosen_;
    if (can_choose(pressed_)) {
        if ((again || style() & TCS_FOCUSONBUTTONDOWN) && !take_press()) return;
        if (!again) choose(pressed_);
    }
    if (twice && !gone()) notify_parent(NM_DBLCLK);
}

bool tabs_control::press_key(std::uintptr_t key) {
    NMTCKEYDOWN told{{nullptr, 0, TCN_KEYDOWN}, static_cast<std::uint16_t>(key), 0};
    notify_parent(told.hdr);
    if (gone()) return true;
    int to = none;
    switch (key) {
        case VK_LEFT:
        case VK_UP: to = next(chosen_, -1); break;
        case VK_RIGHT:
        case VK_DOWN: to = next(chosen_, 1); break;
        case VK_HOME: to = next(-1, 1); break;
        case VK_END: to = next(static_cast<int>(items_.size()), -1); break;
        case VK_RETURN: notify_parent(NM_RETURN); return true;
        default: return false;
    }
    if (to != none && to != chosen_) choose(to);
    return true;
}

std::optional<std::intptr_t> tabs_control::answer_items(std::uint32_t number, std::uintptr_t first,
                                                        std::intptr_t second) {
    const auto place = static_cast<std::int32_t>(first);
    switch (number) {
        case TCM_GETITEMCOUNT: return static_cast<std::intptr_t>(items_.size());
        case TCM_GETCURSEL: return chosen_;
        case TCM_SETCURSEL: return set_chosen(place);
        case TCM_DELETEITEM: return remove(place);
        case TCM_REMOVEIMAGE: return remove_picture(place);
        default: break;
    }
    if (number < TCM_GETIMAGELIST || number > TCM_INSERTITEMW || !second) return std::nullopt;
    switch (number) {
        case TCM_INSERTITEMW: return insert(place, *reinterpret_cast<const tabs::item*>(second));
        case TCM_SETITEMW:
            if (!has(place)) return 0;
            items_[static_cast<std::size_t>(place)] = *reinterpret_cast<const tabs::item*>(second);
            changed();
            invalidate();
            return 1;
        case TCM_GETITEMW:
            if (!has(place)) return 0;
            *reinterpret_cast<tabs::item*>(second) = at(place);
            return 1;
        case TCM_HITTEST: {
            auto& wish = *reinterpret_cast<TCHITTESTINFO*>(second);
            return hit({wish.pt.x, wish.pt.y}, &wish.flags);
        }
        case TCM_ADJUSTRECT: adjust(*reinterpret_cast<RECT*>(second), first != 0); return 0;
        default: return std::nullopt;
    }
}

std::optional<std::intptr_t> tabs_control::answer_input(std::uint32_t number, std::uintptr_t first,
                                                        std::intptr_t second) {
    switch (number) {
        case WM_LBUTTONDOWN:
        case WM_LBUTTONDBLCLK: press(place_in(second), number == WM_LBUTTONDBLCLK); return 0;
        case WM_LBUTTONUP:
            if (std::exchange(pressed_, none) != none) notify_parent(NM_CLICK);
            return 0;
        case WM_RBUTTONDBLCLK: notify_parent(NM_RDBLCLK); return 0;
        case WM_RBUTTONUP:
            if (notify_parent(NM_RCLICK)) return 0;
            return std::nullopt;  // the usual answer opens the context menu
        case WM_MOUSEMOVE: set_hot(hit(place_in(second))); return 0;
        case WM_MOUSELEAVE: set_hot(none); return 0;
        case WM_KEYDOWN:
            if (press_key(first)) return 0;
            return std::nullopt;
        case WM_SETFOCUS:
        case WM_KILLFOCUS: return notify_focus(number, first, second);
        default: return std::nullopt;
    }
}

std::intptr_t tabs_control::handle(std::uint32_t number, std::uintptr_t first, std::intptr_t second) {
    if (const auto result = answer_items(number, first, second)) return *result;
    if (const auto result = answer_input(number, first, second)) return *result;
    return gone() ? 0 : control::handle(number, first, second);
}

void tabs_control::set_side(tabs::side where) {
    side_ = where;
    changed();
    invalidate();
}

void tabs_control::set_alignment(draw::align where) {
    alignment_ = where;
    invalidate();
}

void tabs_control::set_pictures(std::shared_ptr<draw::picture_list> its_pictures) {
    pictures_ = std::move(its_pictures);
    changed();
    invalidate();
}

std::unique_ptr<control> make_tabs(HWND window) { return std::make_unique<tabs_control>(window); }

namespace tabs {

int insert(HWND window, int place, const item& what) {
    return static_cast<int>(
        SendMessageW(window, TCM_INSERTITEMW, static_cast<WPARAM>(place), reinterpret_cast<LPARAM>(&what)));
}

bool set(HWND window, int place, const item& what) {
    return SendMessageW(window, TCM_SETITEMW, static_cast<WPARAM>(place), reinterpret_cast<LPARAM>(&what)) !=
           0;
}

std::optional<item> at(HWND window, int place) {
    item found;
    if (!SendMessageW(window, TCM_GETITEMW, static_cast<WPARAM>(place), reinterpret_cast<LPARAM>(&found)))
        return std::nullopt;
    return found;
}

bool choose(HWND window, int place) {
    bool chosen = false;
    if (auto* const own = control_of<tabs_control>(window))
        keep_control(window, [&] { chosen = own->choose(place); });
    return chosen;
}

void set_side(HWND window, side where) {
    if (auto* const own = control_of<tabs_control>(window)) own->set_side(where);
}

void set_alignment(HWND window, draw::align where) {
    if (auto* const own = control_of<tabs_control>(window)) own->set_alignment(where);
}

void set_pictures(HWND window, std::shared_ptr<draw::picture_list> its_pictures) {
    if (auto* const own = control_of<tabs_control>(window)) own->set_pictures(std::move(its_pictures));
}

std::shared_ptr<draw::picture_list> pictures(HWND window) {
    const auto* const own = control_of<tabs_control>(window);
    return own ? own->pictures() : nullptr;
}

}  // namespace tabs

}  // namespace gui

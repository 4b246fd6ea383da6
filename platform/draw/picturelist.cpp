#include "draw/picturelist.h"

#include <algorithm>

#include "draw/painterstate.h"

namespace draw {

namespace {

// Returns a smaller copy of a photograph, since a list may have hundreds of them.
std::shared_ptr<const picture> without_needless_pixels(std::shared_ptr<const picture> given, size each) {
    const size area = given->area(), enough = picture_list::enough_for(each);
    const size kept{std::min(area.width, enough.width), std::min(area.height, enough.height)};
    if (kept == area || kept.empty() || given->is_drawn() || given->frames() > 1 ||
        !given->other_sizes().empty())
        return given;
    const auto made = std::make_shared<picture>(kept);
    std::ranges::copy(scaled(given->pixels(), area, kept), made->pixels().begin());
    return made;
}

}  // namespace

int picture_list::add(std::shared_ptr<const picture> shown, std::optional<colour> key) {
    if (!shown) return -1;
    pictures_.push_back({key ? std::move(shown) : without_needless_pixels(std::move(shown), each_), key});
    return count() - 1;
}

bool picture_list::replace(int place, std::shared_ptr<const picture> shown, std::optional<colour> key) {
    if (!has(place) || !shown) return false;
    pictures_[place] = {std::move(shown), key};
    return true;
}

bool picture_list::remove(int place) {
    if (!has(place)) return false;
    pictures_.erase(pictures_.begin() + place);
    return true;
}

std::shared_ptr<const picture> picture_list::at(int place) const {
    return has(place) ? pictures_[place].shown : nullptr;
}

void picture_list::put(painter& on, point where, int place, const options& how) const {
    for (const int one : {place, how.overlay}) {
        if (!has(one)) continue;
        const entry& entry = pictures_[one];
        on.put(where, *entry.shown,
               {.area = each_, .grey = how.grey, .key = entry.key, .transparency = how.transparency});
    }
}

}  // namespace draw

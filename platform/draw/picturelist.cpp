#include "draw/picturelist.h"

namespace draw {

int picture_list::add(std::shared_ptr<const picture> shown, std::optional<colour> key) {
    if (!shown) return -1;
    pictures_.push_back({std::move(shown), key});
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

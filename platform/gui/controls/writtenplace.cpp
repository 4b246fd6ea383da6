/*
 * Compares the two texts from both ends; a place behind the change keeps its distance from the
 * end.
 */
#include "gui/controls/writtenplace.h"

#include <algorithm>

namespace gui {

std::size_t place_in_new_text(std::u16string_view old, std::u16string_view now, std::size_t place) {
    if (old.size() == now.size()) return place;
    const auto first = static_cast<std::size_t>(std::ranges::mismatch(old, now).in1 - old.begin());
    if (place <= first) return place;
    std::size_t last = 0;
    // Keeps the shared end from reaching into the shared beginning: from "aaa" to "aa" this is 0.
    const std::size_t least = std::min(old.size(), now.size()) - first;
    while (last < least && old[old.size() - 1 - last] == now[now.size() - 1 - last]) ++last;
    return now.size() - std::min(last, old.size() - std::min(place, old.size()));
}

}  // namespace gui

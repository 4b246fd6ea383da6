/*
 * Keeps an area as a list of rectangles that do not overlap. Adding cuts the new rectangle out of
 * the old parts and then appends it whole, while subtracting replaces each part by what is left
 * around the hole. The operations on two regions work part by part through those on rectangles.
 */
#include "draw/geometry.h"

namespace draw {

namespace {

// Adds the parts of `from` outside `hole` to `into`, up to four: above, left, right, below.
void cut(const rectangle& from, const rectangle& hole, std::vector<rectangle>& into) {
    const rectangle common = from & hole;
    if (common.empty()) {
        into.push_back(from);
        return;
    }
    // The upper and lower pieces take the full width and the side pieces only the height of the
    // hole, so no corner is covered twice. Cutting {2, 3, 5, 6} from {0, 0, 10, 10} leaves {0, 0,
    // 10, 3}, {0, 3, 2, 6}, {5, 3, 10, 6} and {0, 6, 10, 10}.
    const rectangle parts[]{{from.left, from.top, from.right, common.top},
                            {from.left, common.top, common.left, common.bottom},
                            {common.right, common.top, from.right, common.bottom},
                            {from.left, common.bottom, from.right, from.bottom}};
    for (const rectangle& part : parts)
        if (!part.empty()) into.push_back(part);
}

}  // namespace

rectangle region::bounds() const {
    rectangle all;
    for (const rectangle& part : parts_) all = all | part;
    return all;
}

bool region::contains(point p) const {
    return std::any_of(parts_.begin(), parts_.end(), [p](const rectangle& part) { return part.contains(p); });
}

bool region::overlaps(const rectangle& area) const {
    return std::any_of(parts_.begin(), parts_.end(),
                       [&area](const rectangle& part) { return !(part & area).empty(); });
}

void region::add(const rectangle& area) {
    if (area.empty()) return;
    for (const rectangle& part : parts_)
        if (part.contains(area)) return;
    subtract(area);
    parts_.push_back(area);
}

void region::add(const region& other) {
    // Adding changes parts_, which the loop below would then be reading.
    if (&other == this) return;
    for (const rectangle& part : other.parts_) add(part);
}

void region::subtract(const rectangle& area) {
    if (!overlaps(area)) return;
    std::vector<rectangle> left;
    for (const rectangle& part : parts_) cut(part, area, left);
    parts_ = std::move(left);
}

void region::subtract(const region& other) {
    // Returns early for the same reason as add(): the loop must not read a list that it replaces.
    if (&other == this) return clear();
    for (const rectangle& part : other.parts_) subtract(part);
}

void region::intersect(const rectangle& area) {
    for (rectangle& part : parts_) part = part & area;
    std::erase_if(parts_, [](const rectangle& part) { return part.empty(); });
}

// The parts of each region don't overlap, so their common pieces don't either and can be stored
// without cutting.
void region::intersect(const region& other) {
    std::vector<rectangle> common;
    for (const rectangle& part : parts_)
        for (const rectangle& area : other.parts_)
            if (const rectangle both = part & area; !both.empty()) common.push_back(both);
    parts_ = std::move(common);
}

void region::move(int dx, int dy) {
    for (rectangle& part : parts_) part = part.moved(dx, dy);
}

}  // namespace draw

// Points and areas in whole units. A rectangle contains its left and top edge, not its right and bottom one.
#pragma once

#include <algorithm>
#include <span>
#include <vector>

namespace draw {

struct point {
    int x = 0, y = 0;

    friend constexpr bool operator==(point, point) = default;
    friend constexpr point operator+(point a, point b) { return {a.x + b.x, a.y + b.y}; }
    friend constexpr point operator-(point a, point b) { return {a.x - b.x, a.y - b.y}; }
};

struct size {
    int width = 0, height = 0;

    constexpr bool empty() const { return width <= 0 || height <= 0; }
    friend constexpr bool operator==(size, size) = default;
};

struct rectangle {
    int left = 0, top = 0, right = 0, bottom = 0;

    static constexpr rectangle at(point place, size area) {
        return {place.x, place.y, place.x + area.width, place.y + area.height};
    }

    constexpr int width() const { return right - left; }
    constexpr int height() const { return bottom - top; }
    constexpr bool empty() const { return right <= left || bottom <= top; }
    constexpr point corner() const { return {left, top}; }
    constexpr size area() const { return {width(), height()}; }
    constexpr bool contains(point p) const {
        return p.x >= left && p.x < right && p.y >= top && p.y < bottom;
    }
    constexpr bool contains(const rectangle& other) const {
        return other.empty() ||
               (other.left >= left && other.right <= right && other.top >= top && other.bottom <= bottom);
    }
    constexpr rectangle moved(int dx, int dy) const { return {left + dx, top + dy, right + dx, bottom + dy}; }
    constexpr rectangle moved(point by) const { return moved(by.x, by.y); }
    // A negative amount makes the rectangle larger.
    constexpr rectangle shrunk(int dx, int dy) const {
        return {left + dx, top + dy, right - dx, bottom - dy};
    }
    constexpr rectangle shrunk(int by) const { return shrunk(by, by); }

    friend constexpr bool operator==(const rectangle&, const rectangle&) = default;
    // Returns the common part, or {} when there is none.
    friend constexpr rectangle operator&(const rectangle& a, const rectangle& b) {
        const rectangle both{std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
                             std::min(a.bottom, b.bottom)};
        return both.empty() ? rectangle{} : both;
    }
    // Returns the smallest rectangle around both; an empty one does not count.
    friend constexpr rectangle operator|(const rectangle& a, const rectangle& b) {
        if (a.empty()) return b;
        if (b.empty()) return a;
        return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right),
                std::max(a.bottom, b.bottom)};
    }
};

// An area made of few rectangles that do not overlap: what must be painted or presented.
class region {
  public:
    region() = default;
    region(const rectangle& area) { add(area); }

    bool empty() const { return parts_.empty(); }
    rectangle bounds() const;
    bool contains(point) const;
    bool overlaps(const rectangle&) const;
    std::span<const rectangle> parts() const { return parts_; }

    void clear() { parts_.clear(); }
    void add(const rectangle&);
    void add(const region&);
    void subtract(const rectangle&);
    void subtract(const region&);
    void intersect(const rectangle&);
    void intersect(const region&);
    void move(int dx, int dy);

  private:
    std::vector<rectangle> parts_;
};

}  // namespace draw

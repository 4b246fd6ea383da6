/*
 * Sorts strokes into lines of writing by their position alone. Tall strokes are taken from left to
 * right and join the row whose middle is near, or open a new one; small strokes are then handed to
 * the finished rows. Each row finally becomes a `written_line`. The marks and the results point
 * into the caller's strokes, which must stay in place as long as the lines are used.
 */
#include "ink/lines.h"

#include <algorithm>
#include <cmath>

namespace ink {

namespace {

struct mark {
    const stroke* of;
    draw::rectangle area;

    double middle() const { return (double(area.top) + area.bottom) / 2; }
};

// The extra 1 gives even a single point an area that isn't empty, so each height is at least 1.
mark mark_of(const stroke& which) {
    draw::rectangle area;
    for (const point at : which.points()) area = area | draw::rectangle{at.x, at.y, at.x + 1, at.y + 1};
    return {&which, area};
}

// Takes the height that few strokes exceed.
int height_of_capitals(std::span<const mark> marks) {
    std::vector<int> heights;
    for (const mark& each : marks) heights.push_back(each.area.height());
    // Of 10 heights this picks place 9 * 8 / 10 = 7, the eighth smallest. `marks` must not be
    // empty, because size() - 1 would wrap.
    const auto place = heights.begin() + static_cast<long>((heights.size() - 1) * 8 / 10);
    std::nth_element(heights.begin(), place, heights.end());
    return *place;
}

struct row {
    std::vector<mark> marks;
    double middle = 0;  // the vertical middle of its latest marks

    void add(const mark& next) {
        // Follows a slanted line gradually: a middle of 100 and a mark at 200 give 130. This works
        // because letters are added from left to right.
        middle = marks.empty() ? next.middle() : middle * 0.7 + next.middle() * 0.3;
        marks.push_back(next);
    }
};

// Returns null while there are no rows. The pointer is valid until `rows` grows.
row* nearest(std::vector<row>& rows, const mark& to) {
    const auto found = std::min_element(rows.begin(), rows.end(), [&to](const row& a, const row& b) {
        return std::abs(a.middle - to.middle()) < std::abs(b.middle - to.middle());
    });
    return found == rows.end() ? nullptr : &*found;
}

bool from_left(const mark& a, const mark& b) { return a.area.left < b.area.left; }

written_line line_of(row& from) {
    written_line line;
    // Sorted again, since the small marks were appended behind the letters.
    std::sort(from.marks.begin(), from.marks.end(), from_left);
    line.height = std::max(height_of_capitals(from.marks), 1);
    for (const mark& each : from.marks) {
        // With a height of 1000, a gap of more than 600 after the right edge reached so far
        // separates words.
        if (!line.strokes.empty() && each.area.left - line.area.right > line.height * 0.6)
            line.one_word = false;
        line.strokes.push_back(each.of);
        line.area = line.area | each.area;
    }
    return line;
}

}  // namespace

std::vector<written_line> part_into_lines(std::span<const stroke> strokes) {
    std::vector<mark> marks;
    for (const stroke& each : strokes) marks.push_back(mark_of(each));
    if (marks.empty()) return {};
    std::sort(marks.begin(), marks.end(), from_left);
    const int height = height_of_capitals(marks);
    // Dots, strokes of accents and commas are added afterwards, to the lines that the letters have made.
    const auto small = std::stable_partition(
        marks.begin(), marks.end(), [height](const mark& each) { return each.area.height() * 3 >= height; });
    std::vector<row> rows;
    for (auto each = marks.begin(); each != small; ++each) {
        row* const near = nearest(rows, *each);
        // With a height of 1000, a letter may lie up to 800 above or below the row's middle and
        // still join it.
        if (near && std::abs(near->middle - each->middle()) <= height * 0.8)
            near->add(*each);
        else
            rows.emplace_back().add(*each);
    }
    for (auto each = small; each != marks.end(); ++each) {
        // The vertical distance from the letter of each line that is nearest horizontally.
        const auto away = [&each](const row& from) {
            double least = HUGE_VAL, found = 0;
            for (const mark& letter : from.marks) {
                const double apart = std::abs(double(letter.area.left) - each->area.left);
                if (apart < least) found = std::abs(letter.middle() - each->middle());
                least = std::min(least, apart);
            }
            return found;
        };
        // There is at least one row here: the stroke whose height became `height` can't itself be
        // small.
        std::min_element(rows.begin(), rows.end(), [&away](const row& a, const row& b) {
            return away(a) < away(b);
        })->marks.push_back(*each);
    }
    std::vector<written_line> lines;
    for (row& each : rows) lines.push_back(line_of(each));
    // Compares twice the middle of each line, so no halving is needed.
    std::sort(lines.begin(), lines.end(), [](const written_line& a, const written_line& b) {
        return a.area.top + a.area.bottom < b.area.top + b.area.bottom;
    });
    return lines;
}

}  // namespace ink

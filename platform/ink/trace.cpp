/*
 * Turns the text of a trace into points, which commas separate. `read_trace` keeps a course for
 * each channel, which remembers value, last step and mark from point to point, so that a point can
 * be written as mere changes. `trace_text` eats the text from the front and feeds numbers to the
 * courses; `point_of` then scales their current values. One unreadable value or far-off point
 * refuses the whole trace.
 */
#include "ink/trace.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "shr/textview.h"

namespace ink {

namespace {

constexpr double farthest = 1e7;  // 100 m

// Follows the values of one channel. Its mark says whether numbers are values (!), differences (') or changes
// of the difference ("), and is valid until the next mark.
struct course {
    char mark = '!';
    double value = 0, way = 0;

    // `way` is the last step, whatever the mark was, so that a change of the difference has one to
    // build on: 10, '5, "2 gives 10, 15 and 22, the last step being 5 + 2.
    void take(double number) {
        const double before = value;
        if (mark == '!')
            value = number;
        else
            value += mark == '\'' ? number : way + number;
        way = value - before;
    }
};

using shr::is_blank;

class trace_text {
  public:
    explicit trace_text(std::string_view text) : rest_(text) {}

    bool at_end() {
        while (!rest_.empty() && is_blank(rest_.front())) rest_.remove_prefix(1);
        return rest_.empty();
    }
    bool passes(char c) {
        if (at_end() || rest_.front() != c) return false;
        rest_.remove_prefix(1);
        return true;
    }
    // Returns false when the text is no value.
    bool read(course& of) {
        for (const char mark : {'!', '\'', '"'})
            if (passes(mark)) of.mark = mark;
        if (passes('*') || passes('?')) return true;  // unchanged, or unknown
        // A hexadecimal F follows a #, so it is not mistaken for a button here.
        if (passes('T') || passes('F')) return true;  // the state of a button, which is ignored
        if (passes('#')) return read_number<16>(of);
        return read_number<10>(of);
    }

  private:
    template <int base>
    bool read_number(course& of) {
        if (at_end()) return false;
        const std::size_t sign = rest_.front() == '-';
        // Refuses names such as "inf", which from_chars would take.
        if (base == 10 && (rest_.size() == sign ||
                           !(std::isdigit(static_cast<unsigned char>(rest_[sign])) || rest_[sign] == '.')))
            return false;
        double number = 0;
        std::from_chars_result end{};
        if constexpr (base == 16) {
            long whole = 0;
            end = std::from_chars(rest_.data(), rest_.data() + rest_.size(), whole, 16);
            number = static_cast<double>(whole);
        } else {
            // The fixed format takes no exponent: in 1e5 it stops after the 1, and the e then
            // fails as the next value.
            end =
                std::from_chars(rest_.data(), rest_.data() + rest_.size(), number, std::chars_format::fixed);
        }
        if (end.ec != std::errc()) return false;
        // Drops only what was used, so 12-5 needs no blank and reads as 12 and -5.
        rest_.remove_prefix(static_cast<std::size_t>(end.ptr - rest_.data()));
        of.take(number);
        return true;
    }

    std::string_view rest_;
};

std::optional<point> point_of(const std::vector<channel>& channels, const std::vector<course>& courses) {
    point at;
    for (std::size_t i = 0; i < channels.size(); ++i) {
        const double value = courses[i].value * channels[i].factor;
        if (channels[i].of == channel::other) continue;
        // Put this way round, the test refuses NaN, too, and what passes fits an int after
        // rounding.
        if (!(std::abs(value) <= farthest)) return {};
        const int whole = static_cast<int>(std::lround(value));
        if (channels[i].of == channel::x) at.x = whole;
        if (channels[i].of == channel::y) at.y = whole;
        if (channels[i].of == channel::pressure) at.pressure = std::clamp(whole, 0, most_pressure);
    }
    return at;
}

}  // namespace

std::optional<std::vector<point>> read_trace(std::string_view text, const std::vector<channel>& channels) {
    std::vector<point> points;
    std::vector<course> courses(channels.size());
    trace_text from(text);
    // A point with fewer values keeps the others from the point before. A comma at the very end
    // adds no point, and blank text gives an empty list, not a failure.
    while (!from.at_end()) {
        course more;  // for values beyond the known channels
        for (std::size_t i = 0; !from.at_end() && !from.passes(','); ++i)
            if (!from.read(i < courses.size() ? courses[i] : more)) return {};
        const std::optional<point> at = point_of(channels, courses);
        if (!at) return {};
        points.push_back(*at);
    }
    return points;
}

}  // namespace ink

#include "scale.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "shr/mask.h"
#include "shr/number.h"

namespace gridlet {

namespace {

// Rounds up to 1, 2, 2.5 or 5 times a power of 10.
double round_up(double interval) {
    const double power = std::pow(10, std::floor(std::log10(interval)));
    for (const double digits : {1.0, 2.0, 2.5, 5.0})
        if (interval <= digits * power * (1 + 1e-9)) return digits * power;
    return 10 * power;
}

std::u16string format_for(const scale& of) {
    constexpr double longest = 1e12, shortest = 1e-6;
    const double largest = std::max(std::abs(of.lowest), std::abs(of.highest));
    if (largest >= longest || of.interval < shortest) return u"0.###E+0";
    std::u16string places;
    double rest = of.interval;
    while (places.size() < 8 && std::abs(rest - std::round(rest)) > rest * 1e-6) {
        rest *= 10;
        places += u'0';
    }
    return places.empty() ? u"#,##0" : u"#,##0." + places;
}

std::u16string text_of(double amount, const std::u16string& format, const shr::country& by) {
    char16_t mask[shr_mask_size], text[shr_mask_size];
    shr_format_compile_number(mask, format.c_str(), shr_mask_size, 0, by);
    return {text, shr_format_double(text, shr_mask_size, mask, amount, shr_format_value)};
}

}  // namespace

// Computed from halves, since the difference may overflow.
double scale::share(double amount) const { return (amount / 2 - lowest / 2) / (highest / 2 - lowest / 2); }

std::vector<double> scale::marks() const {
    constexpr int most = 1000;
    std::vector<double> all;
    const double first = std::ceil(lowest / interval - 1e-6);
    for (int i = 0; i < most; ++i) {
        const double mark = (first + i) * interval;
        if (!(mark <= highest + interval * 1e-6)) break;
        all.push_back(mark);
    }
    return all;
}

std::u16string scale::label(double amount) const {
    return text_of(amount, format, country ? *country : shr::user_country());
}

scale scale_of(double lowest, double highest, const graph::axis& wanted, int most_marks) {
    scale made;
    const bool is_told = wanted.highest > wanted.lowest;
    if (is_told) std::tie(lowest, highest) = std::tie(wanted.lowest, wanted.highest);
    if (!(highest > lowest)) {
        lowest = std::min(lowest, 0.0);
        highest = highest > lowest ? highest : lowest + 1;
    }
    const double parts = std::max(1, most_marks - 1);
    made.interval = round_up(highest / parts - lowest / parts);
    // A given interval counts unless it would make labels run into each other.
    if (wanted.interval > made.interval / 3) made.interval = wanted.interval;
    made.lowest = is_told ? lowest : std::floor(lowest / made.interval + 1e-6) * made.interval;
    made.highest = is_told ? highest : std::ceil(highest / made.interval - 1e-6) * made.interval;
    made.format = wanted.format.empty() ? format_for(made) : wanted.format;
    made.country = wanted.country;
    return made;
}

scale scale_of_shares(double lowest, const graph::axis& wanted) {
    constexpr double quarter = 0.25, half = 0.5;
    scale made{0, 1, lowest < -quarter ? half : quarter, wanted.format.empty() ? u"0%" : wanted.format};
    made.lowest = std::floor(std::min(lowest, 0.0) / made.interval) * made.interval;
    made.country = wanted.country;
    return made;
}

std::u16string share_text(double share) { return text_of(share, u"0%", shr::plain_country); }

}  // namespace gridlet

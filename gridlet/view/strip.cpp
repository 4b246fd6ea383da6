#include "strip.h"

#include <algorithm>

namespace gridlet {

strip::strip(std::size_t rows, heights usual, std::span<const std::vector<std::uint32_t>> starts,
             const row_height& height_of, const is_closed& closed)
    : rows_(rows), usual_(std::move(usual)) {
    if (height_of) {
        sums_.push_back(0);
        for (std::size_t i = 0; i < rows; ++i) sums_.push_back(sums_.back() + height_of(i));
    }
    if (rows) find_groups(starts, closed);
    for (std::size_t i = 0; i < groups_.size(); ++i) {
        groups_[i].top = height_;
        for (const band_place& each : frame_of(i)) height_ += each.height;
        if (shows_rows(i)) height_ += sum_before(end_of(i)) - sum_before(groups_[i].first);
    }
    height_ += usual_.summary;
}

void strip::find_groups(std::span<const std::vector<std::uint32_t>> starts, const is_closed& closed) {
    if (starts.empty()) {
        groups_.push_back({0, 1, 0, 0});
        return;
    }
    std::vector<std::size_t> next(starts.size());  // for each level, the index of its next group
    std::vector<bool> is_hidden(starts.size());
    for (const std::uint32_t first : starts.back()) {
        group made{first, levels(), levels(), 0};
        for (std::int32_t level = levels(); level >= 1; --level) {
            const auto each = static_cast<std::size_t>(level) - 1;
            if (next[each] < starts[each].size() && starts[each][next[each]] == first) {
                ++next[each];
                made.level = level;
                is_hidden[each] = closed && closed(level, first);
            }
            if (is_hidden[each]) made.shown = level - 1;
        }
        groups_.push_back(made);
    }
}

std::size_t strip::row_at(std::int64_t sum) const {
    if (sums_.empty()) return usual_.row ? static_cast<std::size_t>(sum / usual_.row) : rows_;
    return static_cast<std::size_t>(std::ranges::upper_bound(sums_, sum) - sums_.begin() - 1);
}

// The headers and footers around a group, without places. Those inside a closed group are left out.
std::vector<band_place> strip::frame_of(std::size_t at) const {
    const group& of = groups_[at];
    std::vector<band_place> made;
    const auto row = [](std::size_t place) { return static_cast<std::int32_t>(place); };
    for (std::int32_t level = of.level; level <= std::min(levels(), of.shown + 1); ++level)
        made.push_back({band_kind::header, level, row(of.first + 1), 0,
                        usual_.headers[static_cast<std::size_t>(level) - 1], level <= of.shown});
    const std::int32_t last_level = at + 1 < groups_.size() ? groups_[at + 1].level : 1;
    for (std::int32_t level = of.shown; level >= last_level; --level)
        made.push_back({band_kind::footer, level, row(end_of(at)), 0,
                        usual_.footers[static_cast<std::size_t>(level) - 1]});
    return made;
}

void strip::add_between(std::size_t at, std::int64_t top, std::int64_t bottom,
                        std::vector<band_place>& found) const {
    std::int64_t next = groups_[at].top;
    const auto add = [&](band_place each) {
        each.top = next;
        next += each.height;
        if (each.height && next > top && each.top < bottom) found.push_back(each);
    };
    const std::vector<band_place> frame = frame_of(at);
    const auto footers = std::ranges::find(frame, band_kind::footer, &band_place::kind);
    std::for_each(frame.begin(), footers, add);
    if (shows_rows(at)) {
        const std::int64_t before = sum_before(groups_[at].first), all = sum_before(end_of(at)) - before;
        const std::int64_t first_top = next;
        std::size_t row = groups_[at].first;
        if (next < top && all) {
            row = std::min(row_at(before + std::min(top - next, all - 1)), end_of(at));
            next += sum_before(row) - before;
        }
        for (; row < end_of(at) && next < std::min(bottom, first_top + all); ++row)
            add({band_kind::detail, 0, static_cast<std::int32_t>(row + 1), 0, height_of(row)});
        next = first_top + all;
    }
    std::for_each(footers, frame.end(), add);
}

std::vector<band_place> strip::between(std::int64_t top, std::int64_t bottom) const {
    std::vector<band_place> found;
    auto first = std::ranges::upper_bound(groups_, top, {}, &group::top);
    if (first != groups_.begin()) --first;
    for (auto each = first; each != groups_.end() && each->top < bottom; ++each)
        add_between(static_cast<std::size_t>(each - groups_.begin()), top, bottom, found);
    const std::int64_t summary = height_ - usual_.summary;
    if (usual_.summary && summary < bottom && height_ > top)
        found.push_back({band_kind::summary, 0, static_cast<std::int32_t>(rows_), summary, usual_.summary});
    return found;
}

std::size_t strip::group_of(std::size_t row) const {
    return static_cast<std::size_t>(std::ranges::upper_bound(groups_, row, {}, &group::first) -
                                    groups_.begin() - 1);
}

std::vector<band_place> strip::headers_above(std::int32_t row) const {
    std::vector<band_place> made(usual_.headers.size());
    std::size_t at = group_of(static_cast<std::size_t>(row) - 1);
    for (std::int32_t level = levels(); level >= 1; --level) {
        while (groups_[at].level > level) --at;
        const auto place = static_cast<std::size_t>(level) - 1;
        made[place] = {band_kind::header, level, static_cast<std::int32_t>(groups_[at].first + 1), 0,
                       usual_.headers[place]};
    }
    return made;
}

band_place strip::of_row(std::int32_t row) const {
    const auto place = static_cast<std::uint32_t>(row) - 1;
    if (place >= rows_) return {};
    const std::size_t at = group_of(place);
    band_place found{band_kind::detail, 0, row, groups_[at].top, shows_rows(at) ? height_of(place) : 0};
    for (const band_place& each : frame_of(at))
        if (each.kind == band_kind::header) found.top += each.height;
    if (shows_rows(at)) found.top += sum_before(place) - sum_before(groups_[at].first);
    return found;
}

}  // namespace gridlet

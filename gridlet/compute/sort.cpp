#include "sort.h"

#include <array>
#include <bit>
#include <numeric>

#include "shr/smalldecimal.h"
#include "shr/text.h"

namespace gridlet {

using shr::db::type;

namespace {

struct item {
    std::uint64_t value;
    column::row row;
};

constexpr std::uint64_t sign = std::uint64_t{1} << 63;

std::uint64_t ordered(std::int64_t number) { return static_cast<std::uint64_t>(number) ^ sign; }
std::uint64_t ordered(double number) {
    const auto bits = std::bit_cast<std::uint64_t>(number + 0.0);  // -0 becomes 0
    return bits & sign ? ~bits : bits | sign;
}

// The ranks of things numbered from 0; equal ones have the same.
template <typename Compare>
std::vector<std::uint32_t> rank(std::size_t count, const Compare& compare) {
    std::vector<std::uint32_t> sorted(count), ranks(count);
    std::iota(sorted.begin(), sorted.end(), 0u);
    std::ranges::sort(sorted, [&](std::uint32_t a, std::uint32_t b) { return compare(a, b) < 0; });
    for (std::size_t i = 1; i < count; ++i)
        ranks[sorted[i]] = ranks[sorted[i - 1]] + (compare(sorted[i - 1], sorted[i]) != 0);
    return ranks;
}

// By their digits at the scale of the longest; false when these are too many for a machine word.
bool take_digits(const column& by, std::vector<item>& items) {
    using namespace shr::small_decimal;
    unsigned scale = 0;
    parts number;
    for (const item& each : items) {
        if (!take_apart(by.get(each.row).decimal, number)) return false;
        scale = std::max(scale, number.scale);
    }
    for (item& each : items) {
        if (!take_apart(by.get(each.row).decimal, number) || !raise(number, scale)) return false;
        each.value = ordered(number.digits);
    }
    return true;
}

void take_values(const column& by, std::vector<item>& items) {
    const type of = by.type().type;
    if (of == type::text) {
        const texts& all = by.texts();
        const auto ranks = rank(all.count(), [&](std::uint32_t a, std::uint32_t b) {
            return shr_text_compare(all[a].data(), all[b].data());
        });
        const auto cells = by.cells<texts::number>();
        for (item& each : items) each.value = ranks[cells[each.row]];
    } else if (of == type::decimal) {
        if (take_digits(by, items)) return;
        const auto ranks = rank(items.size(), [&](std::uint32_t a, std::uint32_t b) {
            const shr_dec left = by.get(items[a].row).decimal, right = by.get(items[b].row).decimal;
            return shr_dec_compare(&left, &right);
        });
        for (std::size_t i = 0; i < items.size(); ++i) items[i].value = ranks[i];
    } else if (of == type::real || of == type::double_) {
        for (item& each : items) each.value = ordered(by.get(each.row).number);
    } else if (of >= type::date) {
        const auto cells = by.cells<std::int64_t>();
        for (item& each : items) each.value = ordered(cells[each.row]);
    } else {
        for (item& each : items) each.value = ordered(by.get(each.row).integer);
    }
}

// One byte after the other, the lowest first, and only those that differ.
void sort_items(std::vector<item>& items) {
    std::uint64_t differing = 0;
    for (const item& each : items) differing |= each.value ^ items.front().value;
    std::vector<item> sorted(items.size());
    for (int shift = 0; shift < 64; shift += 8) {
        if (!(differing >> shift & 0xFF)) continue;
        std::array<std::size_t, 257> starts{};
        for (const item& each : items) ++starts[(each.value >> shift & 0xFF) + 1];
        std::partial_sum(starts.begin(), starts.end(), starts.begin());
        for (const item& each : items) sorted[starts[each.value >> shift & 0xFF]++] = each;
        items.swap(sorted);
    }
}

void sort_by(std::span<column::row> rows, const sort_key& key) {
    std::vector<item> items;
    std::vector<column::row> nulls;
    items.reserve(rows.size());
    for (const column::row each : rows)
        if (key.by->is_null(each))
            nulls.push_back(each);
        else
            items.push_back({0, each});
    take_values(*key.by, items);
    if (key.descending)
        for (item& each : items) each.value = ~each.value;
    sort_items(items);
    auto next = rows.begin();
    if (!key.descending) next = std::ranges::copy(nulls, next).out;
    next = std::ranges::transform(items, next, &item::row).out;
    if (key.descending) std::ranges::copy(nulls, next);
}

}  // namespace

void sort(std::span<column::row> rows, std::span<const sort_key> keys) {
    for (std::size_t i = keys.size(); i--;) sort_by(rows, keys[i]);
}

}  // namespace gridlet

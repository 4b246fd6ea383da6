#include "sort.h"

#include <array>
#include <bit>
#include <numeric>

#include "gridlet/rows/memory.h"
#include "shr/smalldecimal.h"
#include "shr/text.h"

namespace gridlet {

using shr::db::type;

namespace {

using values = scratch<std::uint64_t>;  // one number for each row to be sorted

constexpr std::uint64_t sign = std::uint64_t{1} << 63;

std::uint64_t ordered(std::int64_t number) { return static_cast<std::uint64_t>(number) ^ sign; }
std::uint64_t ordered(double number) {
    const auto bits = std::bit_cast<std::uint64_t>(number + 0.0);  // -0 becomes 0
    return bits & sign ? ~bits : bits | sign;
}

// Returns the ranks of `count` things; equal things have the same rank.
template <typename Compare>
std::vector<std::uint32_t> rank(std::size_t count, const Compare& compare) {
    std::vector<std::uint32_t> sorted(count), ranks(count);
    std::iota(sorted.begin(), sorted.end(), 0u);
    std::ranges::sort(sorted, [&](std::uint32_t a, std::uint32_t b) { return compare(a, b) < 0; });
    for (std::size_t i = 1; i < count; ++i)
        ranks[sorted[i]] = ranks[sorted[i - 1]] + (compare(sorted[i - 1], sorted[i]) != 0);
    return ranks;
}

// Turns decimals into whole numbers with the most decimal places among them. Returns false when one has too
// many digits for 64 bits.
bool take_digits(const column& by, std::span<const column::row> rows, values& taken) {
    using namespace shr::small_decimal;
    if (by.type().detail >= 0 && !by.is_wide()) {  // all have the same number of decimal places
        const auto cells = by.cells<std::int64_t>();
        std::ranges::transform(rows, taken.begin(), [&](auto row) { return ordered(cells[row] >> 4); });
        return true;
    }
    unsigned scale = 0;
    parts number;
    for (const column::row each : rows) {
        if (!take_apart(by.get(each).decimal, number)) return false;
        scale = std::max(scale, number.scale);
    }
    for (std::size_t i = 0; i < rows.size(); ++i) {
        if (!take_apart(by.get(rows[i]).decimal, number) || !raise(number, scale)) return false;
        taken[i] = ordered(number.digits);
    }
    return true;
}

void take_values(const column& by, std::span<const column::row> rows, values& taken) {
    const type of = by.type().type;
    const auto take = [&](const auto& value_of) { std::ranges::transform(rows, taken.begin(), value_of); };
    if (of == type::text) {
        const texts& all = by.texts();
        // Texts that the dictionary order treats as equal, such as two spellings of a word, get different
        // ranks: groups are made of identical items.
        const auto ranks = rank(all.count(), [&](std::uint32_t a, std::uint32_t b) {
            const int order = shr_text_compare(all[a].data(), all[b].data());
            return order ? order : all[a].compare(all[b]);
        });
        const auto cells = by.cells<texts::number>();
        take([&](column::row row) { return std::uint64_t{ranks[cells[row]]}; });
    } else if (of == type::decimal) {
        if (take_digits(by, rows, taken)) return;
        const auto ranks = rank(rows.size(), [&](std::uint32_t a, std::uint32_t b) {
            const shr_dec left = by.get(rows[a]).decimal, right = by.get(rows[b]).decimal;
            return shr_dec_compare(&left, &right);
        });
        std::ranges::copy(ranks, taken.begin());
    } else if (of == type::real || of == type::double_) {
        take([&](column::row row) { return ordered(by.get(row).number); });
    } else if (of >= type::date) {
        const auto cells = by.cells<std::int64_t>();
        take([&](column::row row) { return ordered(cells[row]); });
    } else {
        take([&](column::row row) { return ordered(by.get(row).integer); });
    }
}

// Makes the values small, in the same order and with 0 for null. Returns how many bits they take.
int make_small(const sort_key& key, std::span<const column::row> rows, values& all) {
    std::uint64_t lowest = UINT64_MAX, highest = 0;
    for (std::size_t i = 0; i < rows.size(); ++i) {
        if (key.by->is_null(rows[i])) continue;
        lowest = std::min(lowest, all[i]);
        highest = std::max(highest, all[i]);
    }
    if (lowest > highest) lowest = highest;  // all are null
    if (highest - lowest == UINT64_MAX) {    // the values use all 64 bits, which leaves no number for null
        const auto ranks = rank(all.size(), [&](std::uint32_t a, std::uint32_t b) {
            return (all[a] > all[b]) - (all[a] < all[b]);
        });
        std::ranges::copy(ranks, all.begin());
        lowest = 0;
        highest = all.size();
    }
    const std::uint64_t most = highest - lowest + 1;
    for (std::size_t i = 0; i < rows.size(); ++i) {
        all[i] = key.by->is_null(rows[i]) ? 0 : all[i] - lowest + 1;
        if (key.descending) all[i] = most - all[i];
    }
    return std::bit_width(most);
}

// Packs as many bits of the values as fit beside the row's number into 64 bits, and sorts by these at once.
class sorter {
  public:
    explicit sorter(std::size_t rows) : number_bits_(std::bit_width(rows)), items_(rows) {
        std::iota(items_.begin(), items_.end(), std::uint64_t{0});
    }

    // Adds a value that goes before all added so far in the order.
    void add(values& all, int width) {
        while (width > 0) {
            if (used_ == 64 - number_bits_) sort();
            const int taken = std::min(width, 64 - number_bits_ - used_), shift = number_bits_ + used_;
            for (std::uint64_t& each : items_) {
                std::uint64_t& value = all[number_of(each)];
                each |= value << shift;
                value >>= taken;
            }
            used_ += taken;
            width -= taken;
        }
    }
    // Radix sort by 11 bits at a time, the lowest first.
    void sort() {
        constexpr int digit = 11, most_digits = 64 / digit + 1;
        constexpr std::uint64_t mask = (1 << digit) - 1;
        const int digits = (used_ + digit - 1) / digit;
        std::array<std::array<std::uint32_t, mask + 2>, most_digits> starts{};
        for (const std::uint64_t each : items_) {
            std::uint64_t rest = each >> number_bits_;
            for (int i = 0; i < digits; ++i, rest >>= digit) ++starts[i][(rest & mask) + 1];
        }
        sorted_.resize(items_.size());
        for (int i = 0, shift = number_bits_; i < digits; ++i, shift += digit) {
            std::uint32_t* const next = starts[i].data();
            std::partial_sum(starts[i].begin(), starts[i].end(), starts[i].begin());
            for (const std::uint64_t each : items_) sorted_[next[each >> shift & mask]++] = each;
            items_.swap(sorted_);
        }
        for (std::uint64_t& each : items_) each = number_of(each);
        used_ = 0;
    }
    const values& numbers() const { return items_; }

  private:
    std::uint64_t number_of(std::uint64_t item) const {
        return item & ((std::uint64_t{1} << number_bits_) - 1);
    }

    const int number_bits_;
    int used_ = 0;
    values items_;  // the packed values; the lowest bits are the row's number
    values sorted_;
};

}  // namespace

void sort(std::span<column::row> rows, std::span<const sort_key> keys) {
    sorter order(rows.size());
    values all(rows.size());
    for (std::size_t i = keys.size(); i--;) {
        take_values(*keys[i].by, rows, all);
        order.add(all, make_small(keys[i], rows, all));
    }
    order.sort();
    const scratch<column::row> before(rows.begin(), rows.end());
    std::ranges::transform(order.numbers(), rows.begin(),
                           [&](std::uint64_t number) { return before[number]; });
}

}  // namespace gridlet

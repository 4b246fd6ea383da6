// The strip of bands between a Gridlet's fixed header and footer, and where each band stands.
//
// Rows are not listed unless their heights differ, and each group of the lowest level has an entry with its
// first row. So a million rows without groups cost nothing.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

namespace gridlet {

enum class band_kind : std::uint8_t { header, detail, summary, footer };

// A band and its place. A header has the number of its group's first row, a footer that of the last row.
struct band_place {
    band_kind kind = band_kind::detail;
    std::int32_t level = 0;  // of the band's group; 0 for none
    std::int32_t row = 0;    // 0 for none
    std::int64_t top = 0;    // in the strip
    std::int32_t height = 0;
    bool is_open = true;  // whether a header's group shows its rows and lower groups
};

class strip {
  public:
    struct heights {
        std::int32_t row = 0, summary = 0;
        std::vector<std::int32_t> headers, footers;  // one for each level of groups
    };
    // Returns a row's own height. Null when all rows have the usual one. Rows count from 0 here.
    using row_height = std::function<std::int32_t(std::size_t row)>;
    using is_closed = std::function<bool(std::int32_t level, std::size_t first_row)>;

    strip() = default;
    // `starts` has the first rows of the groups, for each level, the highest first.
    strip(std::size_t rows, heights usual, std::span<const std::vector<std::uint32_t>> starts,
          const row_height& height_of, const is_closed& closed);

    std::int64_t height() const { return height_; }
    std::vector<band_place> between(std::int64_t top, std::int64_t bottom) const;
    band_place of_row(std::int32_t row) const;
    // The headers of the groups that the row is in, the highest level first. They have no places.
    std::vector<band_place> headers_above(std::int32_t row) const;

  private:
    // A group of the lowest level; without groups, all rows.
    struct group {
        std::size_t first;
        std::int32_t level;  // the highest level that begins here
        std::int32_t shown;  // the number of levels that are open, down to the first closed one
        std::int64_t top;
    };

    std::int32_t levels() const { return static_cast<std::int32_t>(usual_.headers.size()); }
    std::size_t group_of(std::size_t row) const;
    std::size_t end_of(std::size_t group) const {
        return group + 1 < groups_.size() ? groups_[group + 1].first : rows_;
    }
    bool shows_rows(std::size_t group) const { return groups_[group].shown == levels(); }
    std::int32_t height_of(std::size_t row) const {
        return static_cast<std::int32_t>(sum_before(row + 1) - sum_before(row));
    }
    std::int64_t sum_before(std::size_t row) const {
        return sums_.empty() ? static_cast<std::int64_t>(row) * usual_.row : sums_[row];
    }
    std::size_t row_at(std::int64_t sum) const;  // the first row that ends below this height
    void find_groups(std::span<const std::vector<std::uint32_t>> starts, const is_closed& closed);
    std::vector<band_place> frame_of(std::size_t group) const;
    void add_between(std::size_t group, std::int64_t top, std::int64_t bottom,
                     std::vector<band_place>& found) const;

    std::size_t rows_ = 0;
    heights usual_;
    // The height of all rows before each row, and that of all; empty when all rows have the usual height.
    std::vector<std::int64_t> sums_;
    std::vector<group> groups_;
    std::int64_t height_ = 0;
};

}  // namespace gridlet

// The groups of the rows in the main buffer. Levels count from 1, the highest first. A group ends where its
// own field or that of a higher level changes.
#pragma once

#include "steps.h"

namespace gridlet {

// The results of an expression for some rows, as a column: an existing one if the expression only names it.
class computed_column {
  public:
    // `rows` must be the first rows of a buffer.
    computed_column(const expression& given, const surroundings& sees, std::span<const rows::row> rows);
    computed_column(const computed_column&) = delete;
    computed_column& operator=(const computed_column&) = delete;

    const column& get() const { return *column_; }
    bool has_failed() const { return has_failed_; }  // whether a function has failed

  private:
    std::optional<column> own_;
    const column* column_;
    bool has_failed_ = false;
};

class groups {
  public:
    groups(const rows& shown, host* session) : sees_{shown, session} {}

    void add_level(const expression& field) { levels_.push_back({&field, {}}); }
    std::int32_t count() const { return static_cast<std::int32_t>(levels_.size()); }
    // Returns the places where groups of a level begin, in ascending order; level 0 is one group of all rows.
    // Valid until rows change.
    std::span<const std::uint32_t> starts(std::int32_t level);
    // Returns the places of the group of a level that the row at `place` belongs to.
    struct range {
        std::size_t first, end;
    };
    range around(std::int32_t level, std::size_t place);

  private:
    struct level {
        const expression* field;
        std::vector<std::uint32_t> starts;
    };
    void find();

    surroundings sees_;
    std::vector<level> levels_;
    std::uint64_t version_ = UINT64_MAX;
};

}  // namespace gridlet

// The groups of the rows that are shown. Levels count from 1, the highest first. A group ends where its field
// changes, or that of a higher level.
#pragma once

#include "steps.h"

namespace gridlet {

// The column that an expression reads, or a new one with what it computes for these rows.
class computed_column {
  public:
    // The rows begin a buffer.
    computed_column(const expression& given, const surroundings& sees, std::span<const rows::row> rows);
    computed_column(const computed_column&) = delete;
    computed_column& operator=(const computed_column&) = delete;

    const column& get() const { return *column_; }
    bool has_failed() const { return has_failed_; }  // a function that it calls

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
    // The places where groups of a level begin, in ascending order; level 0 has one group. They stay until
    // rows change.
    std::span<const std::uint32_t> starts(std::int32_t level);
    // The group of a level that a row is in.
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

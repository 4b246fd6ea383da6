// The record of an embedded SQL statement, or of a declared cursor or procedure: the compiler writes it into
// the group's pool, the engine checks it, and the statements read it. It names its text and its arrays by
// references into the same pool.
//
// A group is shared by sessions, so nothing is written to a record while programs run: what a statement finds
// out stays with the open cursor. A variable of type cursor or dbproc has a copy of its declaration, which
// also tells the group that it came from.
#pragma once

#include <cstring>
#include <optional>

#include "objmgr/constantpool.h"

namespace sql {

enum class direction : std::uint16_t { next = 1, first = 2, last = 3, prior = 4 };

// One word for each entry of an INTO list.
namespace into_flag {
inline constexpr std::uint16_t has_indicator = 1;  // the next entry is this variable's indicator
// The variable's packet was made for the statement alone, as its operand says, too.
inline constexpr std::uint16_t own_packet = 2;
}  // namespace into_flag

// Where an input value stands in a text, and where the text goes on behind it.
struct stored_marker {
    std::uint16_t begin, end;
};

struct record {
    static constexpr std::uint32_t from_staging_area = 0xFFFF;
    static constexpr std::uint32_t of_class = 0x8000'0000;

    std::uint32_t spare0 = 0;
    std::uint32_t into_flags = 0;
    std::uint32_t statement = 0;  // of a select: the record that has the text
    std::uint32_t name = 0;       // of a declaration
    std::uint32_t markers = 0;
    std::uint32_t spare1 = 0;
    std::uint32_t text = 0;
    std::uint32_t source = 0;  // of a declaration: from_staging_area, or else it has a text
    std::uint32_t spare2 = 0;
    sql::direction direction = sql::direction::next;
    std::uint16_t spare3 = 0;
    std::uint16_t inputs = 0, spare4 = 0;
    std::uint16_t columns = 0, spare5 = 0;  // entries of the INTO list that are no indicators
    // Of a declaration: its number in the group, or with of_class in its class, which descendants share.
    std::uint32_t id = 0;
    std::uint32_t spare6 = 0;
    ob_group* group = nullptr;

    bool is_dynamic() const { return source == from_staging_area; }
};
static_assert(sizeof(record) == 64 && offsetof(record, into_flags) == 4 && offsetof(record, statement) == 8 &&
              offsetof(record, name) == 12 && offsetof(record, markers) == 16 &&
              offsetof(record, text) == 24 && offsetof(record, source) == 28 &&
              offsetof(record, direction) == 36 && offsetof(record, inputs) == 40 &&
              offsetof(record, columns) == 44 && offsetof(record, id) == 48 && offsetof(record, group) == 56);

// Reads an item of a pool, where items are not aligned.
template <typename Item>
Item item_at(const ob_conpool& pool, std::uint32_t reference, std::size_t index = 0) {
    Item item;
    std::memcpy(&item, pool.item(reference) + index * sizeof item, sizeof item);
    return item;
}

// Check that a record, and then what it names, lies whole in the pool, before it is used.
inline std::optional<record> find_record(const ob_conpool& pool, std::uint32_t reference) {
    if (!pool.holds(reference, sizeof(record))) return std::nullopt;
    return item_at<record>(pool, reference);
}
inline bool has_text(const ob_conpool& pool, const record& statement, std::uint32_t markers) {
    return pool.holds_text(statement.text) &&
           (!markers || pool.holds(statement.markers, markers * sizeof(stored_marker)));
}
inline bool has_into_flags(const ob_conpool& pool, const record& statement, std::uint32_t entries) {
    if (!pool.holds(statement.into_flags, entries * sizeof(std::uint16_t))) return false;
    std::uint32_t at = 0, columns = 0;
    for (; at < entries; ++columns)
        at += item_at<std::uint16_t>(pool, statement.into_flags, at) & into_flag::has_indicator ? 2 : 1;
    return at == entries && columns == statement.columns;
}

}  // namespace sql

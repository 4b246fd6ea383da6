// Functions that the queries of development tools share.
#pragma once

#include <algorithm>
#include <vector>

#include "devtools/queries.h"

namespace devtools {

inline constexpr char16_t internal_name = 1;  // the first unit of names that no source has

// Returns the item's name if the type, as the group knows it, is an enumeration; else null.
const char16_t* name_of_item(COB_THIS* session, std::uint16_t group_id, std::uint16_t type,
                             const value_record& value);

// As in "[1 TO 5, 3]"; null stands for an unbounded array. The caller frees it.
inline char16_t* format_bounds(COB_THIS* session, const ob_arraydef* bounds) {
    return ob_format_array_bounds(session, bounds ? bounds->dimensions() : 0,
                                  bounds ? bounds->bounds : nullptr, !bounds || !bounds->kind());
}

// Copies the records to a block of the session's heap, which the caller frees; null for none.
template <typename Record>
Record* give_array(COB_THIS* session, const std::vector<Record>& records, std::uint32_t* count) {
    *count = 0;
    if (records.empty()) return nullptr;
    void* block = shr_heap_alloc(session->heap, records.size() * sizeof(Record), session->record_subpool);
    if (!block) return nullptr;
    *count = static_cast<std::uint32_t>(records.size());
    std::copy(records.begin(), records.end(), static_cast<Record*>(block));
    return static_cast<Record*>(block);
}
template <typename Record>
Record* give_record(COB_THIS* session, const Record& record) {
    std::uint32_t count;
    return give_array(session, std::vector<Record>{record}, &count);
}

}  // namespace devtools

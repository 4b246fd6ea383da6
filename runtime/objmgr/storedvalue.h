// Value records as a library entry holds them: 8 bytes, with room for 32 bits of the value.
//
// A longptr that needs more lies in the constant pool that is stored before the record, and the record holds
// its offset there. What a heap cell or an object would be is not stored: such a value comes back without
// one.
#pragma once

#include "conpool.h"

namespace objmgr {

struct stored_value {
    std::uint32_t bits;
    std::uint16_t flags;
    std::uint16_t type;
};
static_assert(sizeof(stored_value) == 8);

// Puts what does not fit into the pool, unless it is there. Call it before the pool is written.
[[nodiscard]] bool keep_wide_value(COB_THIS* session, ob_conpool* pool, const value_record& value);
stored_value store_value(const ob_conpool* pool, const value_record& value);
// False when the stored value is damaged.
[[nodiscard]] bool load_value(const ob_conpool* pool, const stored_value& stored, value_record& value);

}  // namespace objmgr

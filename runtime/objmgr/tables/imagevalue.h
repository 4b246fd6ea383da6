// The values of an instance image as an entry holds them. A longptr that does not fit lies in the group's
// constant pool, which is written before.
#pragma once

#include "objmgr/constantpool.h"

namespace objmgr {

// Puts what does not fit into the pool, unless it is there. Call it before the pool is written.
[[nodiscard]] bool keep_wide_value(COB_THIS* session, ob_conpool* pool, const value_record& value);
stored_value store_image_value(const ob_conpool* pool, const value_record& value);
// False when the value is damaged.
[[nodiscard]] bool load_image_value(const ob_conpool* pool, const stored_value& stored, value_record& value);

}  // namespace objmgr

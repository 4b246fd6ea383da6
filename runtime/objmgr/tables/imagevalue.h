// The stored form of the values in an instance image. A longptr that does not fit in it lies in the group's
// constant pool, which is written before the image.
#pragma once

#include "objmgr/constantpool.h"

namespace objmgr {

// Adds a value that does not fit to the pool. To be called before the pool is written.
[[nodiscard]] bool keep_wide_value(COB_THIS* session, ob_conpool* pool, const value_record& value);
stored_value store_image_value(const ob_conpool* pool, const value_record& value);
// Returns false when the stored value is damaged.
[[nodiscard]] bool load_image_value(const ob_conpool* pool, const stored_value& stored, value_record& value);

}  // namespace objmgr

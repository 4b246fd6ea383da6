// Blobs that grow in place, as texts do (convert.h): a loop that appends only copies what is appended.
#pragma once

#include "values/value.h"

namespace values {

// Declared with a length, as blob{16} is: never longer or shorter.
inline bool is_fixed_blob(const value_record& value) {
    return value.type == type_blob && value.detail() == 1;
}

// Appends to a blob of the value sub-pool, which may be both, and gives it, or what takes its place with room
// to spare. Null when the result is too long; then the blob is as it was.
ob_blob* append_blob(COB_THIS* session, ob_blob* blob, const ob_blob* part);

}  // namespace values

// Blobs that are declared with a length, and always have so many bytes.
#pragma once

#include "values/value.h"

namespace values {

inline bool has_fixed_length(const value_record& blob) {
    constexpr unsigned fixed_length = 1;
    return blob.type == type_blob && blob.detail() == fixed_length;
}
// A null blob has its fixed length in place of the cell's address.
inline std::uint32_t length_of(const value_record& blob) {
    if (blob.kind() != storage_kind::heap) return blob.as_ulong();
    return blob.bits ? blob.pointer<ob_blob>()->length : 0;
}

}  // namespace values

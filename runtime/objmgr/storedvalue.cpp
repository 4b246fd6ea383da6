#include "storedvalue.h"

#include <cstring>

namespace objmgr {

namespace {

// No value has this kind in memory.
constexpr std::uint16_t pooled_kind = static_cast<std::uint16_t>(storage_kind::index) << 10;

bool is_wide(const value_record& value) {
    return value.kind() == storage_kind::inline64 && value.as_longptr() != value.as_long();
}

std::uint32_t find_wide_value(const ob_conpool* pool, std::uint64_t bits) {
    std::uint32_t count = pool->mapping_used / sizeof(ob_conpool_mapping);
    for (std::uint32_t i = 0; i < count; ++i)
        if (pool->mapping[i].kind == conpool_value64 &&
            std::memcmp(pool->item(pool->mapping[i].offset), &bits, sizeof(bits)) == 0)
            return pool->mapping[i].offset;
    return no_offset;
}

}  // namespace

bool keep_wide_value(COB_THIS* session, ob_conpool* pool, const value_record& value) {
    if (!is_wide(value) || find_wide_value(pool, value.bits) != no_offset) return true;
    std::uint64_t bits = value.bits;
    return ob_add_const_data(session, pool, &bits, conpool_value64, 1, sizeof(bits)) != no_offset;
}

stored_value store_value(const ob_conpool* pool, const value_record& value) {
    if (is_wide(value)) {
        std::uint16_t flags = (value.flags & ~value_flag::storage) | pooled_kind;
        return {find_wide_value(pool, value.bits), flags, value.type};
    }
    bool owned = value.kind() == storage_kind::heap;
    return {owned ? 0 : value.as_ulong(), value.flags, value.type};
}

bool load_value(const ob_conpool* pool, const stored_value& stored, value_record& value) {
    value = {stored.bits, stored.flags, stored.type};
    if (value.kind() == storage_kind::heap) {
        value.bits = 0;
    } else if (value.kind() == storage_kind::inline64) {
        value.bits = static_cast<std::uint64_t>(std::int64_t{value.as_long()});
    } else if (value.kind() == storage_kind::index && value.type == type_longptr) {
        if (std::uint64_t{stored.bits} + sizeof(value.bits) > pool->used) return false;
        std::memcpy(&value.bits, pool->data + stored.bits, sizeof(value.bits));
        value.flags = (value.flags & ~value_flag::storage) | (value_word::inline64 & value_flag::storage);
    }
    return true;
}

}  // namespace objmgr

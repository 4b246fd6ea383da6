#include "imagevalue.h"

namespace objmgr {

namespace {

std::uint16_t with_kind(std::uint16_t flags, storage_kind kind) {
    return static_cast<std::uint16_t>((flags & ~value_flag::storage) | static_cast<unsigned>(kind) << 10);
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
    std::uint64_t bits = value.bits;
    return fits_stored_value(value) || find_wide_value(pool, bits) != no_offset ||
           ob_add_const_data(session, pool, &bits, conpool_value64, 1, sizeof(bits)) != no_offset;
}

stored_value store_image_value(const ob_conpool* pool, const value_record& value) {
    stored_value stored(value);
    if (!fits_stored_value(value)) {
        stored.bits = find_wide_value(pool, value.bits);
        // marks a constant: values in memory never have this kind
        stored.flags = with_kind(stored.flags, storage_kind::index);
    }
    return stored;
}

bool load_image_value(const ob_conpool* pool, const stored_value& stored, value_record& value) {
    value = stored.load();
    if (value.kind() != storage_kind::index || value.type != type_longptr) return true;
    if (!pool->holds(stored.bits, sizeof(value.bits))) return false;
    std::memcpy(&value.bits, pool->item(stored.bits), sizeof(value.bits));
    value.flags = with_kind(value.flags, storage_kind::inline64);
    return true;
}

}  // namespace objmgr

#include "objmgr/constantpool.h"

namespace objmgr {
namespace {

bool is_pointer(std::uint16_t flags) { return (flags & value_flag::storage) == 0x0C00; }

// Returns the size of a constant. Not for texts, blobs and arrays, whose sizes differ.
std::uint32_t constant_size(const value_record& value) {
    switch (value.type) {
        case type_long:
        case type_ulong:
        case type_real: return 4;
        case type_double:
        case type_longlong:
        case type_longptr: return 8;
        case type_date:
        case type_time:
        case type_datetime: return 12;
        case type_decimal: return 16;
        case type_cursor:
        case type_dbproc:
            // Detail 1: a reference to the constant of another group.
            return value.detail() == 1 ? 8 : 64;
        default: return 2;
    }
}

bool blob_fits(const ob_conpool& pool, std::uint32_t reference) {
    std::uint32_t length;
    if (!pool.holds(reference, sizeof length)) return false;
    std::memcpy(&length, pool.item(reference), sizeof length);
    return pool.holds(reference, std::uint64_t{length} + sizeof length);
}

bool array_fits(const ob_conpool& pool, std::uint32_t reference, const ob_conpool* group_pool,
                const ob_conpool* routine_pool) {
    const ob_array_constant* array = pool.array(reference);
    if (!array) return false;
    return std::all_of(array->items(), array->items() + array->count, [&](const value_record& item) {
        return !item.is_array() && !(is_pointer(item.flags) && item.bits) &&
               constant_fits(item, group_pool, routine_pool);
    });
}

}  // namespace

stored_value::stored_value(const value_record& value)
    : bits(static_cast<std::uint32_t>(value.bits)), flags(value.flags), type(value.type) {
    if (!is_pointer(flags)) return;
    if (value.bits && !value.is_array()) flags |= value_flag::null;
    bits = 0;
}

value_record stored_value::load() const {
    value_record value{bits, flags, type};
    if (is_pointer(flags)) {
        if (bits && !value.is_array()) value.flags |= value_flag::null;
        value.bits = 0;
    } else if (value.kind() == storage_kind::inline64 ||
               (value.kind() == storage_kind::inline32 && type == type_longptr)) {
        value.bits = static_cast<std::uint64_t>(static_cast<std::int32_t>(bits));
    }
    return value;
}

bool constant_fits(const value_record& value, const ob_conpool* group_pool, const ob_conpool* routine_pool) {
    if (value.kind() != storage_kind::constant) return true;
    auto reference = static_cast<std::uint32_t>(value.bits);
    bool is_cursor = value.type == type_cursor || value.type == type_dbproc;
    if (is_cursor && reference == 0) return true;  // a declaration without a value
    const ob_conpool* pool = reference & group_pool_reference ? group_pool : routine_pool;
    if (!pool) return false;
    if (value.is_array()) return array_fits(*pool, reference, group_pool, routine_pool);
    if (value.type == type_string) return pool->holds_text(reference);
    if (value.type == type_blob) return blob_fits(*pool, reference);
    return pool->holds(reference, constant_size(value));
}

}  // namespace objmgr

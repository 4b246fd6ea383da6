// Bounds of arrays: what they were declared with, and what follows from them.
#include "objmgr/arrays.h"
#include "shr/format.h"

static std::span<const ob_array_bound> bounds_of(const ob_arraydef* definition) {
    return {definition->bounds, definition->dimensions()};
}

std::uint32_t ob_count_array_items(std::uint32_t dimensions, const ob_array_bound* bounds) {
    std::uint64_t count = 1;
    for (std::uint32_t i = 0; i < dimensions; ++i) {
        std::int64_t extent = std::max<std::int64_t>(std::int64_t{bounds[i].upper} - bounds[i].lower + 1, 0);
        count = std::min<std::uint64_t>(count * static_cast<std::uint64_t>(extent), 0xFFFFFFFF);
    }
    return static_cast<std::uint32_t>(count);
}

void ob_set_arraydef(COB_THIS*, ob_arraydef* definition, std::uint32_t dimensions, std::int16_t kind,
                     const ob_array_bound* bounds) {
    definition->dims = static_cast<std::uint16_t>(kind << 14 | dimensions);
    std::copy_n(bounds, dimensions, definition->bounds);
}

std::uint32_t ob_get_array_len(COB_THIS*, const ob_arraydef* definition) {
    return definition->kind() == 0 ? 0 : ob_count_array_items(definition->dimensions(), definition->bounds);
}

ob_status ob_copy_array_bounds(COB_THIS*, ob_arraydef** copy, const ob_arraydef* definition) {
    std::span<const ob_array_bound> bounds = bounds_of(definition);
    *copy = static_cast<ob_arraydef*>(shr_new(offsetof(ob_arraydef, bounds) + bounds.size_bytes()));
    if (!*copy) return status::out_of_memory;
    (*copy)->dims = definition->dims;
    (*copy)->item_flags = definition->item_flags;
    std::copy(bounds.begin(), bounds.end(), (*copy)->bounds);
    return status::ok;
}

std::uint32_t ob_array_calc_index(COB_THIS*, std::uint32_t dimensions, const ob_array_bound* bounds,
                                  const std::int32_t* subscripts) {
    std::uint32_t index = 0, stride = 1;
    for (std::uint32_t i = 0; i < dimensions; ++i) {
        auto lower = static_cast<std::uint32_t>(bounds[i].lower);
        index += (static_cast<std::uint32_t>(subscripts[i]) - lower) * stride;
        stride *= static_cast<std::uint32_t>(bounds[i].upper) - lower + 1;
    }
    return index;
}

std::uint32_t ob_array_index_from_subscripts(COB_THIS* session, const ob_array* array,
                                             const std::int32_t* subscripts) {
    constexpr ob_array_bound from_one{1, 1};
    return array->is_unbounded()
               ? ob_array_calc_index(session, 1, &from_one, subscripts)
               : ob_array_calc_index(session, array->dimensions, array->bounds(), subscripts);
}

std::uint32_t ob_array_get_index_from_subs(COB_THIS* session, const ob_array* array,
                                           const std::int32_t* subscripts) {
    return ob_array_index_from_subscripts(session, array, subscripts);
}

char16_t* ob_format_array_bounds(COB_THIS* session, std::uint32_t dimensions, const ob_array_bound* bounds,
                                 std::uint32_t unbounded) {
    std::u16string text = u"[";
    for (std::uint32_t i = 0; !unbounded && i < dimensions; ++i) {
        if (i > 0) text += u", ";
        if (bounds[i].lower != 1) text += shr::format("%ld TO ", bounds[i].lower);
        text += shr::format("%ld", bounds[i].upper);
    }
    return ob_dup_string_in_subpool(session, (text + u"]").c_str(), session->aux_subpool);
}

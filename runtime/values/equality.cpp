// Equality of values, arrays and structures.
//
// Null spreads: where two values are compared as values, a null one sets the null flag, and the answer has no
// meaning. Items of a typed array are compared as they stand, their null marks aside.
#include "faults.h"
#include "objmgr/arrays.h"
#include "objmgr/objects.h"
#include "shr/text.h"
#include "values/any.h"
#include "values/convert.h"
#include "values/moments.h"
#include "values/numbers.h"

namespace {

// The lengths are compared first, so memcmp never reads past the end of the shorter blob. Two
// empty blobs are equal.
bool same_bytes(const ob_blob* a, const ob_blob* b) {
    return a->length == b->length && std::memcmp(a->data, b->data, a->length) == 0;
}

// Compares the cells of two values of one type. A missing cell only equals another missing cell.
template <typename Cell, typename Compare>
bool same_cells(COB_THIS* session, const value_record& a, const value_record& b, Compare is_same) {
    // Two missing cells give equal pointers and so count as equal. If just one is missing, is_same
    // is not called, so the comparers passed in may read through both pointers.
    auto* left = static_cast<const Cell*>(ot_get_valptr(session, &a));
    auto* right = static_cast<const Cell*>(ot_get_valptr(session, &b));
    return left == right || (left && right && is_same(left, right));
}

// Type numbers from simple_type_count on are refused as well, so callers ask is_class_type
// separately.
bool is_comparable(std::uint16_t type) {
    return type < simple_type_count && type != type_void && type != type_cursor && type != type_dbproc &&
           type != type_basictype;
}

// Compares two values of one comparable simple type. Null marks are ignored, but a null double or longlong
// counts as 0.
bool same_data(COB_THIS* session, const value_record& a, const value_record& b) {
    using numbers::get;
    // Only the type of a picks the case, and b is read in the same way, so callers must have
    // matched the types. Reals and doubles follow the language's ==: a NaN differs even from
    // itself, and 0.0 equals -0.0.
    switch (a.type) {
        case type_any: return true;  // neither was given a value
        case type_long:
        case type_ulong: return a.as_ulong() == b.as_ulong();
        case type_byte: return a.as_byte() == b.as_byte();
        case type_longptr: return a.bits == b.bits;
        case type_real: return a.as_real() == b.as_real();
        case type_double: return get<type_double>(session, a) == get<type_double>(session, b);
        case type_longlong: return get<type_longlong>(session, a) == get<type_longlong>(session, b);
        case type_decimal:
            return same_cells<shr_dec>(session, a, b,
                                       [](auto* x, auto* y) { return shr_dec_compare(x, y) == 0; });
        case type_string:
            return same_cells<char16_t>(session, a, b,
                                        [](auto* x, auto* y) { return shr_text_compare(x, y) == 0; });
        case type_blob: return same_cells<ob_blob>(session, a, b, same_bytes);
        case type_date:
            return same_cells<shr_datetime>(
                session, a, b, [](auto* x, auto* y) { return moments::order_dates(*x, *y) == 0; });
        case type_time:
            return same_cells<shr_datetime>(
                session, a, b, [](auto* x, auto* y) { return moments::order_times(*x, *y) == 0; });
        case type_datetime:
            return same_cells<shr_datetime>(
                session, a, b, [](auto* x, auto* y) { return moments::order_datetimes(*x, *y) == 0; });
        default: return a.as_uint() == b.as_uint();
    }
}

bool is_structure(const value_record& value) { return value.flags & value_flag::autoinstantiated; }

// Plain objects are equal only if they are the same object, while structures are compared field by
// field. Callers rule out a mix of the two through are_alike.
bool same_objects(COB_THIS* session, const value_record& a, const value_record& b, std::uint32_t* null) {
    auto *left = a.pointer<OB_OBJECT>(), *right = b.pointer<OB_OBJECT>();
    if (!is_structure(a) && !is_structure(b)) return left == right;
    return ot_is_struct_eq(session, left, right, null);
}

// Whether two values can be compared at all: two arrays, two values of one simple type, two enumerated ones,
// two structures or two other objects.
bool are_alike(const value_record& a, const value_record& b) {
    if (a.is_array() != b.is_array()) return false;
    // Item types are left to ot_is_array_eq, so arrays of different item types still count as
    // alike here.
    if (a.is_array()) return true;
    if (holds_object(a) || holds_object(b))
        return holds_object(a) && holds_object(b) && is_structure(a) == is_structure(b);
    // Two enumerated values may have different class ids. Then same_values looks at their numbers
    // alone, so a 2 of one enumeration equals a 2 of another.
    return a.type == b.type || (is_class_type(a.type) && is_class_type(b.type));
}

// Expects a pair that are_alike has accepted, since only a decides the branch. Arrays and
// structures may set *null while they are walked; enumerated and simple values leave it alone.
bool same_values(COB_THIS* session, const value_record& a, const value_record& b, std::uint32_t* null) {
    if (a.is_array()) return ot_is_array_eq(session, a.pointer<ob_array>(), b.pointer<ob_array>(), null);
    if (holds_object(a)) return same_objects(session, a, b, null);
    if (is_class_type(a.type)) return a.as_uint() == b.as_uint();
    return same_data(session, a, b);
}

// Whether two fields of type any are equal although they hold different types.
bool meet_as_equals(COB_THIS* session, const value_record& a, const value_record& b) {
    // Nulls are turned away here, so that ot_is_typed_value_eq, which is asked next, can set the
    // null flag. Values of one type also give false and are left to that function.
    return a.type != b.type && !a.is_null() && !b.is_null() &&
           values::compare_quietly(session, a, b, values::same).value_or(false);
}

// The caller must have checked that both arrays have the same size, as only the size of a ends the
// loop. The comparer may set *null, which stops the walk; the number returned then means nothing.
template <typename Compare>
std::uint32_t same_items(const ob_array* a, const ob_array* b, const std::uint32_t* null, Compare is_same) {
    for (std::uint32_t i = 0; i < a->size() && !*null;) {
        std::span<value_record> left = a->run(i), right = b->run(i);
        // The two arrays may be split into runs at different places, so each step covers only what
        // both runs hold. With 10 items in one run on the left and runs of 4 and 6 on the right,
        // the steps are 4 items and then 6.
        std::size_t count = std::min(left.size(), right.size());
        for (std::size_t k = 0; k < count && !*null; ++k)
            if (!is_same(left[k], right[k])) return 0;
        i += static_cast<std::uint32_t>(count);
    }
    return 1;
}

// With an item group set, the item type is read as a class of that group, as name_item_class in
// packets.cpp does, so the number alone does not prove type any.
bool holds_any_type(const ob_array* array) {
    return array->item_type == type_any && array->item_group == no_index;
}

}  // namespace

// Does no checks: both values must have the same comparable simple type, and null marks are not
// looked at.
std::uint32_t ot_is_value_eq(COB_THIS* session, const value_record* a, const value_record* b) {
    return same_data(session, *a, *b);
}

std::uint32_t ot_is_typed_value_eq(COB_THIS* session, const value_record* a, const value_record* b,
                                   std::uint32_t* null) {
    *null = a->is_null() || b->is_null();
    if (*null) return 0;
    // Testing the type of a is enough, because are_alike turns down a b of another kind. Such a
    // pair is simply unequal and reports no fault.
    if (a->is_array() || is_class_type(a->type) || is_comparable(a->type))
        return are_alike(*a, *b) && same_values(session, *a, *b, null);
    values::report_fault(session, "Value comparison: type not handled", "otquery", __LINE__);
    return 0;
}

std::uint32_t ot_is_array_eq(COB_THIS* session, ob_array* a, ob_array* b, std::uint32_t* null) {
    // Two missing arrays are equal and a missing one differs from a present one, even an empty
    // one. The null flag stays as it was.
    if (!a || !b) return a == b;
    if (a->size() != b->size()) return 0;
    // If only one array holds type any, the typed comparison runs, and are_alike decides for each
    // pair of items.
    return holds_any_type(a) && holds_any_type(b) ? ot_is_any_array_eq(session, a, b, null)
                                                  : ot_is_typed_array_eq(session, a, b, null);
}

std::uint32_t ot_is_typed_array_eq(COB_THIS* session, ob_array* a, ob_array* b, std::uint32_t* null) {
    // An empty array has no first item to read below. The test of a alone covers both arrays, as
    // ot_is_array_eq has compared the sizes.
    if (*null || a->size() == 0) return 1;
    const value_record &first = a->run(0)[0], &other = b->run(0)[0];
    if (!are_alike(first, other)) return 0;
    if (!is_class_type(first.type) && !is_comparable(first.type)) {
        values::report_fault(session, "Array comparison: type not handled", "otquery", __LINE__);
        return 1;
    }
    // The null marks of the items are not tested, but an item that is a structure can still set
    // *null through one of its fields.
    return same_items(a, b, null, [=](const value_record& left, const value_record& right) {
        return are_alike(left, right) && same_values(session, left, right, null);
    });
}

// Unlike typed items, these are compared as values, so the first null item reached sets *null and
// ends the walk. Both arrays must have the same size.
std::uint32_t ot_is_any_array_eq(COB_THIS* session, ob_array* a, ob_array* b, std::uint32_t* null) {
    return same_items(a, b, null, [=](const value_record& left, const value_record& right) {
        return are_alike(left, right) && ot_is_typed_value_eq(session, &left, &right, null);
    });
}

// Fields are compared in order until one differs or a null is met. {1, null} against {2, 5} is
// unequal with the flag clear, since the first field decides; {1, null} against {1, 5} sets the
// flag.
std::uint32_t ot_is_struct_eq(COB_THIS* session, OB_OBJECT* a, OB_OBJECT* b, std::uint32_t* null) {
    if (!a || !b) return a == b;
    std::uint32_t count = 0, other_count = 0;
    a->getFieldCount(&count);
    b->getFieldCount(&other_count);
    if (count != other_count) return 0;
    for (std::uint32_t field = 0; field < count && !*null; ++field) {
        value_record left{}, right{};
        if (a->getField(field, &left) < 0 || b->getField(field, &right) < 0) return 0;
        // Arrays go straight to ot_is_array_eq, past the null test of ot_is_typed_value_eq, so two
        // fields without an array are equal and do not set the flag.
        bool is_same =
            left.is_array() && right.is_array()
                ? ot_is_array_eq(session, left.pointer<ob_array>(), right.pointer<ob_array>(), null)
                : meet_as_equals(session, left, right) || ot_is_typed_value_eq(session, &left, &right, null);
        if (!*null && !is_same) return 0;
    }
    return 1;
}

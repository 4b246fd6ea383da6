// Which declared types are the same, and which values may be assigned to or passed for another type.
#include "objmgr/classes.h"
#include "values/convert.h"

namespace {

// The answers of ot_check_types. The first, 0, means that the types fit, so the result must not be
// read as a yes or no flag.
enum compatibility : std::uint32_t {
    compatible = 0,
    items_differ = 1,
    types_differ = 2,
    array_and_scalar = 3,
    no_type = 4
};

// The values of ot_type_attr that decide which rule ot_is_type_assignable applies.
enum category : std::uint16_t { takes_any = 0, number = 1, text = 2 };

bool is_char_and_string(std::uint16_t a, std::uint16_t b) {
    return (a == type_char && b == type_string) || (a == type_string && b == type_char);
}

// Whether two types name the same class. A session has each group only once, so the address identifies it.
bool same_class(COB_THIS* session, ob_group* group, ob_class_id type, ob_group* other_group,
                ob_class_id other) {
    // Both calls may replace the group and type they are given. These are the function's own
    // parameters, so callers keep theirs. If either type can't be resolved, the classes count as
    // different.
    return ob_class_indirect(session, &group, &type) == 1 &&
           ob_class_indirect(session, &other_group, &other) == 1 && type == other && group == other_group;
}

ob_group* group_of_handle(COB_THIS* session, ob_class_hndl handle) {
    session->last_status = 0;
    // A handle without a group gives null at once, without a search.
    return group_of(handle) == no_index ? nullptr : ob_group_data_srch(session, group_of(handle));
}

}  // namespace

ob_flag ot_types_match(COB_THIS* session, ob_group* group, std::uint16_t type, ob_group* other_group,
                       std::uint16_t other) {
    // If either type is no class, the numbers alone decide and the groups aren't looked at.
    if (!is_class_type(type) || !is_class_type(other)) return type == other;
    return same_class(session, group, type, other_group, other);
}

ob_flag ot_class_compare(COB_THIS* session, ob_class_hndl a, ob_class_hndl b) {
    ob_group* group = group_of_handle(session, a);
    ob_group* other_group = group_of_handle(session, b);
    return same_class(session, group, class_of(a), other_group, class_of(b));
}

ob_flag ot_is_type_assignable(COB_THIS* session, ob_group* target_group, std::uint16_t target,
                              ob_group* group, std::uint16_t type, std::int32_t* relation) {
    *relation = 0;
    std::uint16_t wanted = ot_type_attr(target), given = ot_type_attr(type);
    // A value of type any is accepted everywhere here, and a target of type any accepts
    // everything.
    if (wanted == takes_any || given == takes_any) return 1;
    // Every number fits every other, so a long may go to a double, but a text may not.
    if (wanted == number) return given == number;
    if (!is_class_type(target)) return target == type || is_char_and_string(target, type);
    if (!is_class_type(type)) return 0;
    // Only a positive result means that the class fits. It is passed on through relation, which
    // stays 0 in all other cases, even when types match without a class.
    std::int32_t found = ob_find_type_ancestor(session, target_group, target, group, type);
    if (found <= 0) return 0;
    *relation = found;
    return 1;
}

std::uint32_t ot_check_types(COB_THIS* session, ob_group* target_group, std::uint16_t target,
                             std::uint32_t target_is_array, ob_group* group, std::uint16_t type,
                             std::uint32_t is_array, std::int32_t* relation) {
    *relation = 0;
    if (target == no_class || type == no_class) return no_type;
    // The negations turn each flag into 0 or 1 first, so 1 and 2 both count as "is an array".
    if (!target_is_array != !is_array) {
        std::uint16_t array = is_array ? type : target, scalar = is_array ? target : type;
        // An array of chars and a string fit in either direction, and any array fits a scalar any.
        // A long array against a single long gives array_and_scalar.
        bool same_text = array == type_char && scalar == type_string;
        return same_text || scalar == type_any ? compatible : array_and_scalar;
    }
    if (is_array && is_char_and_string(target, type)) return compatible;
    if (ot_is_type_assignable(session, target_group, target, group, type, relation)) return compatible;
    // Both sides are arrays or both are scalars by now, so one flag is enough to choose the
    // answer.
    return is_array ? items_differ : types_differ;
}

// Objects that are made without running a script or raising an error: their fields begin as values that lead
// to nothing else, and as structures and arrays of such.
#include "objectparts.h"
#include "objmgr/arrays.h"
#include "objmgr/classes.h"
#include "objmgr/constantpool.h"
#include "objmgr/linker.h"
#include "objmgr/plainvalues.h"
#include "spareobjects.h"
#include "values/convert.h"

namespace {

bool is_empty(const ob_array_constant& array) { return array.shape == ob_array::unbounded && !array.count; }
// The array that a field starts with, if it is empty or has simple values; null for all others.
const ob_array_constant* plain_array(const ob_group* group, const value_record& declared) {
    if (!declared.is_array() || declared.kind() != storage_kind::constant) return nullptr;
    const auto* constant = reinterpret_cast<const ob_array_constant*>(group->pool->item(declared.as_ulong()));
    const bool is_simple = constant->item_type < simple_type_count && constant->item_type != type_any &&
                           constant->item_type != type_blob;
    return is_simple || is_empty(*constant) ? constant : nullptr;
}

// Whether the field starts with a constant of the group that needs a cell, such as a text.
bool starts_with_constant(const value_record& declared) {
    return declared.kind() == storage_kind::constant && !declared.is_array() &&
           values::has_plain_cell({0, value_word::heap, declared.type});
}

// The class of the structure that the field holds from the start.
OB_RUNTIME_CLASS* class_of_structure(COB_THIS* session, ob_group* group, const value_record& declared) {
    return ob_get_runtime_class(session, group, declared.type);
}

bool has_plain_fields(COB_THIS* session, OB_RUNTIME_CLASS* runtime_class, int depth);

bool is_plain(COB_THIS* session, ob_group* group, const value_record& declared, int depth) {
    if (!holds_structure(declared))
        return objmgr::starts_as_copy(declared) || plain_array(group, declared) ||
               starts_with_constant(declared) || (!declared.bits && values::has_plain_cell(declared));
    OB_RUNTIME_CLASS* structure = declared.bits ? nullptr : class_of_structure(session, group, declared);
    return structure && has_plain_fields(session, structure, depth + 1) &&
           !objmgr::runs_event(session, structure, 0);
}

// The depth limit ends the search in a structure that contains itself, which is an error.
bool has_plain_fields(COB_THIS* session, OB_RUNTIME_CLASS* runtime_class, int depth) {
    if (depth > deepest_plain_structure || runtime_class->is_menu ||
        runtime_class->record->ext->outer_class != no_class || !objmgr::provide_image(session, runtime_class))
        return false;
    const value_record* image = runtime_class->instance_image;
    return std::all_of(image, image + runtime_class->field_count, [&](const value_record& declared) {
        return is_plain(session, runtime_class->group, declared, depth);
    });
}

// Returns the first value of a plain field; an empty one when memory runs out.
value_record first_value(COB_THIS* session, ob_group* group, const value_record& declared) {
    value_record first = objmgr::copied_value(declared);
    if (!declared.bits && values::has_plain_cell(declared)) {
        first.set_pointer(values::first_cell(session, declared, session->value_subpool));
    } else if (const ob_array_constant* array = plain_array(group, declared); array && !is_empty(*array)) {
        ob_init_array_field(session, &first, group->id);
    } else if (array) {
        first.set_kind(storage_kind::heap);
        first.set_pointer(values::make_empty_array(session, objmgr::item_handle(group->id, array->item_type),
                                                   array->item_flags));
    } else if (starts_with_constant(declared)) {
        ot_copy_const_to_heap(session, group, &first);
    } else if (holds_structure(declared)) {
        OB_RUNTIME_CLASS* structure = class_of_structure(session, group, declared);
        first.set_pointer(structure ? OB_OBJECT_LOCAL::create_plain(session, structure) : nullptr);
    }
    return first;
}

// Whether an object that has ended can become a new one by plain assignment to its fields.
bool can_be_used_again(COB_THIS* session, const OB_RUNTIME_CLASS* runtime_class) {
    const std::span image(runtime_class->instance_image, runtime_class->field_count);
    return !session->development_env &&
           std::all_of(image.begin(), image.end(), [=](const value_record& each) {
               const ob_array_constant* array = plain_array(runtime_class->group, each);
               if (each.is_array()) return array && is_empty(*array);
               return !holds_structure(each) && each.type != type_any && each.type != type_blob;
           });
}

// Whether an object that gets the values of another one, field by field, never lies inside of that one. The
// depth limit ends the search where a class has arrays of its own structures.
bool can_be_copied_by_fields(COB_THIS* session, const OB_RUNTIME_CLASS* its_class, int depth = 0) {
    const auto is_copied = [=](const value_record& declared) {
        const ob_array_constant* array = plain_array(its_class->group, declared);
        const value_record held = array ? value_record{0, array->item_flags, array->item_type} : declared;
        if (held.is_array() || held.type == type_any || held.type == type_blob) return false;
        if (!is_class_type(held.type) || held.kind() == storage_kind::inline16) return true;
        const OB_RUNTIME_CLASS* structure =
            holds_structure(held) ? class_of_structure(session, its_class->group, held) : nullptr;
        return structure ? can_be_copied_by_fields(session, structure, depth + 1) : !array;
    };
    constexpr int deepest = 4;
    const value_record* image = its_class->instance_image;
    return image && depth <= deepest && std::all_of(image, image + its_class->field_count, is_copied);
}

// The depth limit ends the search in a structure that contains itself.
bool ends_unseen(COB_THIS* session, ob_group* group, const value_record& declared, int depth) {
    if (!is_class_type(declared.type) || !(declared.flags & value_flag::autoinstantiated)) return true;
    OB_RUNTIME_CLASS* its_class = class_of_structure(session, group, declared);
    if (!its_class || depth > deepest_plain_structure || objmgr::runs_event(session, its_class, 1))
        return false;
    if (its_class->holds != OB_RUNTIME_CLASS::contents::anything) return true;
    const std::span image(its_class->instance_image, its_class->instance_image ? its_class->field_count : 0);
    return !image.empty() && std::all_of(image.begin(), image.end(), [&](const value_record& each) {
        return ends_unseen(session, its_class->group, each, depth + 1);
    });
}

}  // namespace

bool values::ends_unseen(COB_THIS* session, ob_group* group, const value_record& declared) {
    return ::ends_unseen(session, group, declared, 0);
}

bool OB_OBJECT_LOCAL::is_plain(COB_THIS* session, OB_RUNTIME_CLASS* runtime_class) {
    return has_plain_fields(session, runtime_class) && !objmgr::runs_event(session, runtime_class, 0);
}

bool OB_OBJECT_LOCAL::has_plain_fields(COB_THIS* session, OB_RUNTIME_CLASS* runtime_class) {
    return makes_unseen(session) && ::has_plain_fields(session, runtime_class, 0);
}
bool OB_OBJECT_LOCAL::makes_unseen(COB_THIS* session) {
    return !session->lifetimes->collect_always && !is_told(session, activity::object_create) &&
           session->run_mode != mode_minimal;
}

OB_OBJECT* OB_OBJECT_LOCAL::create_plain(COB_THIS* session, OB_RUNTIME_CLASS* runtime_class) {
    ob_spare_objects& spares = objmgr::place_of_spares(session, runtime_class);
    if (spares.its_class == runtime_class && spares.model) return spares.model->clone_fields();
    const bool is_first = !spares.its_class;
    if (is_first) {
        spares.its_class = runtime_class;
        if (can_be_used_again(session, runtime_class))
            spares.model = static_cast<OB_OBJECT_LOCAL*>(create_plain(session, runtime_class));
        if (spares.model) spares.model->phase = life::ended;
    }
    OB_OBJECT_LOCAL* made = allocate(session, runtime_class, runtime_class->field_count, nullptr);
    if (!made) return nullptr;
    const value_record* declared = runtime_class->instance_image;
    for (std::uint32_t i = 0; i < runtime_class->field_count; ++i, ++declared) {
        value_record& field = made->fields[i];
        if (objmgr::starts_as_copy(*declared)) {
            field = objmgr::copied_value(*declared);
            continue;
        }
        field = first_value(session, runtime_class->group, *declared);
        if (!field.bits) return objmgr::free_object(made, i), nullptr;
        objmgr::hold_structure(field);
    }
    // The classes of all fields are known now.
    if (is_first && !session->development_env)
        spares.is_copied_by_fields = can_be_copied_by_fields(session, runtime_class);
    return made;
}

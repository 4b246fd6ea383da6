#include "objmgr/declaredshapes.h"

#include <algorithm>

#include "objmgr/classes.h"
#include "objmgr/fields.h"
#include "objmgr/linker.h"
#include "objmgr/loader.h"
#include "objmgr/prototypes.h"
#include "types/classplace.h"
#include "values/any.h"
#include "values/arrays.h"
#include "win/utf8.h"

namespace objmgr {

namespace {

std::string folded(std::u16string_view name) {
    std::u16string all(name);
    for (char16_t& unit : all) unit = shr_fold_case(unit);
    return win::to_utf8(all);
}

// As far as places in a message depend on it.
std::string type_code(const declared_place& place) {
    std::string code = is_class_type(place.type) ? "c" : std::to_string(place.type);
    if (place.is_array) code += '[';
    for (const ob_array_bound& each : place.bounds)
        code += std::to_string(std::int64_t{each.upper} - each.lower) + ',';
    return code;
}

struct shape {
    std::string members;                 // each with a blank before it
    std::vector<declared_place> fields;  // of other types than the simple ones
};

shape shape_of(COB_THIS* session, const carrier& way, ob_class_hndl type) {
    shape found;
    const auto add = [&found](const char16_t* name, char mark, const std::string& meaning) {
        (((found.members += ' ') += folded(name)) += mark) += meaning;
    };
    if (ob_is_class_enum(session, type)) {
        class_place place = place_of(session, type);
        const ob_class_entry* const record = resolved_record(session, place);
        for (unsigned i = 0; record && i < record->header->item_count; ++i) {
            const ob_enum_item& item = record->enum_items[i];
            add(place.group->types->enum_item_names.pool->text(item.name_offset), '=',
                std::to_string(item.value));
        }
        return found;
    }
    const OB_RUNTIME_CLASS* const its_class =
        way.copies(session, type) ? runtime_class_of(session, type) : nullptr;
    if (!its_class) return found;
    std::uint32_t count = 0, why;
    const shr::heap_owner fields(session->heap, ob_get_type_field_info(session, its_class->group,
                                                                       its_class->class_id, &count, &why, 1));
    for (std::uint32_t i = its_class->record->ext->first_user_field; fields && i < count; ++i) {
        const declared_place place = place_of_field(session, fields.get()[i]);
        add(fields.get()[i].name, ':', way.tells_types() ? std::string() : type_code(place));
        if (is_class_type(place.type)) found.fields.push_back({place.group, place.type});
    }
    return found;
}

struct member {
    std::string_view name, meaning;
};
std::vector<member> split(std::string_view members) {
    std::vector<member> all;
    while (!members.empty()) {
        members.remove_prefix(1);
        const std::string_view each = members.substr(0, members.find(' '));
        const std::size_t end = std::min(each.find_first_of(":="), each.size());
        all.push_back({each.substr(0, end), each.substr(end)});
        members.remove_prefix(each.size());
    }
    return all;
}

// Items may be missing at either end, and everything may have been renamed.
bool is_alike(const std::vector<member>& told, const std::vector<member>& own) {
    const auto is_item = [](const member& each) { return each.meaning.starts_with('='); };
    const bool are_items = std::ranges::all_of(own, is_item);
    if (!are_items && told.size() != own.size()) return false;
    for (std::size_t i = 0; i < told.size(); ++i) {
        const auto known = std::ranges::find(own, told[i].name, &member::name);
        if (is_item(told[i]) != are_items) return false;
        if (are_items ? known != own.end() && known->meaning != told[i].meaning
                      : (known != own.end() && known != own.begin() + static_cast<std::ptrdiff_t>(i)) ||
                            own[i].meaning != told[i].meaning)
            return false;
    }
    return true;
}

}  // namespace

void declared_shapes::add(const declared_place& place) {
    if (is_class_type(place.type)) add_class(class_declared(session_, place.group, place.type));
}

void declared_shapes::add(const declared_place& place, const value_record& value) {
    if (place.type != type_any) return add(place);
    if (value.is_null() || !value.bits) return;
    if (value.is_array())
        add_class(ot_array_class_hndl(session_, value.pointer<ob_array>()));
    else if (is_class_type(value.type))
        add_class(values::class_in_any(session_, value));
}

void declared_shapes::add_answer(ob_group* group, const ob_prototype& prototype) {
    add({group, prototype.return_type});
    for (const ob_prototype_argument& each :
         std::span(arguments_of(group, prototype), prototype.argument_count()))
        if (each.mode() == pass_reference) add({group, each.type});
}

// As the only field of a structure without a name.
void declared_shapes::add_attribute(std::u16string_view name, const declared_place& place) {
    if (!way_.tells_types()) text_ += ' ' + folded(name) + ':' + type_code(place) + ';';
    add(place);
}

// Those of the system are the same everywhere.
void declared_shapes::add_class(ob_class_hndl declared) {
    if (declared == no_class_handle || !is_class_type(class_of(declared)) ||
        is_system_class(class_of(declared)) || std::ranges::find(seen_, declared) != seen_.end())
        return;
    seen_.push_back(declared);
    const shape found = shape_of(session_, way_, declared);
    const char16_t* const name = found.members.empty() ? nullptr : ob_class_name(session_, declared);
    if (!name) return;  // an object, or a type that only its entry knows
    ((text_ += folded(name)) += found.members) += ';';
    for (const declared_place& each : found.fields) add(each);
}

std::u16string find_other_shape(COB_THIS* session, const carrier& way, std::string_view told,
                                const declared_place* of_attribute) {
    while (!told.empty()) {
        const std::string_view type = told.substr(0, told.find(';'));
        told.remove_prefix(std::min(type.size() + 1, told.size()));
        const std::size_t end = std::min(type.find(' '), type.size());
        const std::string_view members = type.substr(end);
        if (end == 0) {
            const std::vector<member> told_attribute = split(members);
            if (of_attribute && !told_attribute.empty() &&
                told_attribute[0].meaning != ':' + type_code(*of_attribute))
                return win::from_utf8(told_attribute[0].name);
            continue;
        }
        const std::u16string name = win::from_utf8(type.substr(0, end));
        std::uint16_t group_id;
        const ob_class_hndl found = ob_global_reference(session, name.c_str(), &group_id);
        if (found == no_class_handle || class_of(found) == no_class) continue;
        const std::string own = shape_of(session, way, found).members;
        if (own != members && !is_alike(split(members), split(own))) return name;
    }
    return {};
}

}  // namespace objmgr

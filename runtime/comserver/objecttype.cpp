#include "objecttype.h"

#include <algorithm>

#include "automation/valuetypes.h"
#include "com/signature.h"
#include "objmgr/classes.h"
#include "objmgr/linker.h"
#include "objmgr/nativecalls.h"
#include "objmgr/prototypes.h"
#include "shr/textview.h"

namespace comserver {

namespace {

class component_carrier final : public objmgr::carrier {
  public:
    bool carries(std::uint16_t simple_type) const override {
        return automation::component_type({0, 0, simple_type}) != VT_EMPTY;
    }
    bool copies(COB_THIS*, ob_class_hndl) const override { return false; }
    bool carries_objects(COB_THIS* session, ob_class_hndl declared) const override {
        return !obIsClassAutoinstantiate(session, declared);
    }
};

// Components get characters as texts, and enumerations as numbers.
VARTYPE type_of_item(COB_THIS* session, const objmgr::declared_place& place) {
    if (!objmgr::find_not_carried(session, by_component(), place).empty()) return VT_EMPTY;
    if (place.type == type_char) return VT_BSTR;
    const VARTYPE type =
        automation::component_type(objmgr::null_of_type(session, place.group, place.type, false));
    return is_class_type(place.type) && type == VT_I2 ? VARTYPE{VT_I4} : type;
}

// The name of a simple type or an enumeration. Single letters are passed as texts here, too.
std::u16string declared_name(COB_THIS* session, const objmgr::declared_place& place) {
    if (place.type == type_any) return {};
    const std::uint16_t type = place.type == type_char ? std::uint16_t{type_string} : place.type;
    const ob_class_hndl declared = objmgr::class_declared(session, place.group, type);
    const char16_t* const name = !is_class_type(type) ? ot_get_class_name(session, nullptr, type)
                                 : ob_is_class_enum(session, declared) ? ob_class_name(session, declared)
                                                                       : nullptr;
    return name ? name : u"";
}

struct bus_type {
    VARTYPE type = VT_EMPTY;
    std::string signature = {};
    std::u16string declared = {};
};
bus_type bus_type_of(COB_THIS* session, const objmgr::declared_place& place) {
    bus_type told{type_of(session, place)};
    if (told.type == VT_EMPTY) return told;
    told.declared = declared_name(session, place);
    if (place.is_array)
        told.signature = std::string(std::max<std::size_t>(place.bounds.size(), 1), 'a') +
                         com::signature_of(told.type & VT_TYPEMASK);
    return told;
}

com::member described(COB_THIS* session, const reflection::public_variable& variable) {
    com::member told;
    told.name = variable.name;
    told.kinds = 0;
    if (variable.can_be_read) told.kinds |= INVOKE_PROPERTYGET;
    if (variable.can_be_written) told.kinds |= INVOKE_PROPERTYPUT;
    const bus_type type = bus_type_of(session, variable.place);
    told.type = type.type;
    told.signature = type.signature;
    told.declared = type.declared;
    return told;
}

com::member described(COB_THIS* session, const reflection::public_function& function) {
    com::member told;
    told.name = function.name;
    told.is_hidden = function.is_of_system;
    ob_group* const group = function.routine.group;
    const ob_prototype& prototype = function.routine.prototype();
    const ob_prototype_argument* const parameters = objmgr::arguments_of(group, prototype);
    for (std::uint32_t i = 0; i < prototype.argument_count(); ++i) {
        const ob_prototype_argument& each = parameters[i];
        // Components can't pass a list of any length.
        const bool is_list = each.mode() == pass_variable;
        const bus_type type =
            is_list ? bus_type() : bus_type_of(session, objmgr::declared_place::of_parameter(group, each));
        const auto flags = static_cast<std::uint16_t>(
            each.mode() == pass_reference ? PARAMFLAG_FIN | PARAMFLAG_FOUT : PARAMFLAG_FIN);
        const char16_t* const name =
            each.name == no_offset ? nullptr : group->types->name_pool->text(each.name);
        told.parameters.push_back({name ? name : u"", type.type, flags, type.signature, type.declared});
    }
    if (prototype.return_type != type_void) {
        const bus_type type = bus_type_of(session, objmgr::declared_place::of_result(group, prototype));
        told.type = type.type;
        told.signature = type.signature;
        told.declared = type.declared;
    }
    return told;
}

}  // namespace

const objmgr::carrier& by_component() {
    static const component_carrier carrier;
    return carrier;
}

VARTYPE type_of(COB_THIS* session, const objmgr::declared_place& place) {
    const VARTYPE item = type_of_item(session, place);
    if (!place.is_array || item == VT_EMPTY) return item;
    // A blob is itself an array of bytes, so an array of blobs must have items of VT_VARIANT.
    return VT_ARRAY | (item & VT_ARRAY ? VARTYPE{VT_VARIANT} : item);
}

object_type object_type::of(COB_THIS* session, OB_OBJECT* object) {
    object_type type{reflection::public_members::of(session, object), nullptr};
    const OB_RUNTIME_CLASS& its_class = *ob_get_obinst_record(object);
    const auto told = std::make_shared<com::type_description>();
    if (const char16_t* const name =
            ob_class_name(session, class_handle(its_class.group->id, its_class.class_id)))
        told->name = name;
    const auto add = [&](com::member member) {
        member.id = static_cast<DISPID>(told->members.size());
        const auto has_name = [&](const com::member& each) { return shr::same_name(each.name, member.name); };
        if (std::ranges::any_of(told->members, has_name))
            member.called = com::name_on_bus(shr::folded(member.name)) + '_' + std::to_string(member.id);
        told->members.push_back(std::move(member));
    };
    for (const auto& each : type.members.variables) add(described(session, each));
    for (const auto& each : type.members.functions) add(described(session, each));
    type.description = told;
    return type;
}

}  // namespace comserver

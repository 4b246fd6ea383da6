/*
 * Decides whether values of a declared type can travel by a given carrier, and names the part that
 * can't. A declaration is first reduced to a declared_place. type_walk then follows it through the
 * fields of copied classes and asks the carrier about the simple types and objects it meets. An
 * empty text means that nothing stands in the way. why_not_answered() applies this to what a
 * routine hands back and turns the first finding into a message.
 */
#include "objmgr/carriedtypes.h"

#include <algorithm>

#include "objmgr/arrays.h"
#include "objmgr/classes.h"
#include "objmgr/fields.h"
#include "objmgr/linker.h"
#include "objmgr/loader.h"
#include "objmgr/prototypes.h"
#include "shr/format.h"

namespace objmgr {

namespace {

class type_walk {
  public:
    type_walk(COB_THIS* session, const carrier& way) : session_(session), way_(way) {}

    // Enumerations pass without a question to the carrier, copied classes depend on their fields,
    // and other objects on carries_objects(). Only the group and type of the place count, so an
    // array is judged by its items.
    std::u16string look(const declared_place& place) {
        if (!is_class_type(place.type)) return way_.carries(place.type) ? u"" : name_of(place);
        const ob_class_hndl declared = class_declared(session_, place.group, place.type);
        if (ob_is_class_enum(session_, declared)) return {};
        if (way_.copies(session_, declared)) return look_at_fields(declared);
        return way_.carries_objects(session_, declared) ? u"" : name_of(place);
    }

  private:
    std::u16string name_of(const declared_place& place) const {
        const char16_t* const name = ot_get_class_name(session_, place.group, place.type);
        return name ? name : u"class";
    }

    // Structures may have arrays of their own kind, so each class is looked at once. Fields that a script's
    // class inherits from a system class are not looked at.
    std::u16string look_at_fields(ob_class_hndl declared) {
        const OB_RUNTIME_CLASS* const its_class = runtime_class_of(session_, declared);
        if (!its_class || std::ranges::find(seen_, declared) != seen_.end()) return {};
        // Entered before the fields are looked at; otherwise a structure with an array of its own
        // kind would recurse without end.
        seen_.push_back(declared);
        const std::vector<ob_field_info> fields = fields_of(session_, *its_class);
        const std::size_t first =
            is_system_class(class_of(declared)) ? 0 : its_class->record->ext->first_user_field;
        // The innermost field is the one named. If blob is not carried, a field data of that type
        // gives "blob data"; the levels above find the blank and pass the text on unchanged.
        for (std::size_t i = first; i < fields.size(); ++i)
            if (const std::u16string found = look(place_of_field(session_, fields[i])); !found.empty())
                return found.find(u' ') == found.npos ? found + u' ' + fields[i].name : found;
        return {};
    }

    COB_THIS* const session_;
    const carrier& way_;
    std::vector<ob_class_hndl> seen_;
};

}  // namespace

ob_class_hndl class_declared(COB_THIS* session, const ob_group* group, std::uint16_t type) {
    // A place without a group is looked up among the system's types, like a system class.
    const std::uint16_t group_id =
        is_system_class(type) || !group ? session->system_typedef_group_id : group->id;
    return ob_classhndl_indirect(session, class_handle(group_id, type));
}

declared_place place_of_field(COB_THIS* session, const ob_field_info& field) {
    // The flag decides before the type, since an any's initial value has a type of its own.
    const bool takes_any = field.initial.flags & value_flag::takes_any;
    declared_place place{find_group(session, field.asked_group),
                         takes_any ? std::uint16_t{type_any} : field.initial.type, field.initial.is_array()};
    if (field.bounds && field.bounds->kind())
        place.bounds = {field.bounds->bounds, field.bounds->dimensions()};
    return place;
}

std::u16string find_not_carried(COB_THIS* session, const carrier& way, const declared_place& place) {
    return type_walk(session, way).look(place);
}

// Cuts array brackets off: items[] becomes items. Without a bracket find() returns npos, and
// substr() keeps the whole name.
std::u16string parameter_name(const ob_group* group, const ob_prototype_argument& parameter) {
    const std::u16string_view name =
        parameter.name == no_offset ? u"" : group->types->name_pool->text(parameter.name);
    return std::u16string(name.substr(0, name.find(u'[')));
}

std::u16string why_not_answered(COB_THIS* session, const carrier& way, ob_group* group,
                                const ob_prototype& prototype) {
    const auto say = [&](const std::u16string& part, const std::u16string& found) {
        return shr::format(u"the %s of %s can't be passed: there is a %s in it", part.c_str(),
                           plain_name(group, prototype), found.c_str());
    };
    const std::u16string in_result = prototype.return_type == type_void
                                         ? std::u16string()
                                         : find_not_carried(session, way, {group, prototype.return_type});
    if (!in_result.empty()) return say(u"result", in_result);
    for (const ob_prototype_argument& each :
         std::span(arguments_of(group, prototype), prototype.argument_count())) {
        // Only reference arguments travel back, so the others can't spoil an answer.
        if (each.mode() != pass_reference) continue;
        const std::u16string found = find_not_carried(session, way, {group, each.type});
        if (!found.empty()) return say(u"argument " + parameter_name(group, each), found);
    }
    return {};
}

}  // namespace objmgr

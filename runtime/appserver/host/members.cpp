#include "members.h"

#include "../binding/operations.h"
#include "objmgr/fields.h"
#include "objmgr/prototypes.h"
#include "win/utf8.h"

namespace appserver {

component_members::component_members(COB_THIS* session, const OB_RUNTIME_CLASS& its_class) {
    add_routines(session, its_class);
    add_fields(session, its_class);
}

// Events that the system raises are not for others.
void component_members::add_routines(COB_THIS* session, const OB_RUNTIME_CLASS& its_class) {
    std::map<std::string, int> uses;
    std::map<std::string, member> plain;
    for (std::uint16_t slot = 0; slot < its_class.record->ext->vtable_count; ++slot) {
        const ob_called_routine routine = objmgr::find_routine(session, &its_class, slot);
        if (!routine || is_system_class(class_of(routine.handle()))) continue;
        const ob_prototype& prototype = routine.prototype();
        if (prototype.access() != access_public || (prototype.is_event() && prototype.token != no_index))
            continue;
        const std::string name = plain_operation_name(routine);
        all_.emplace(operation_name(routine), member{member::routine, slot});
        plain.emplace(name, member{member::routine, slot});
        ++uses[name];
    }
    for (const auto& [name, found] : plain)
        if (uses[name] == 1 && name != ending_operation) all_.emplace(name, found);
}

void component_members::add_fields(COB_THIS* session, const OB_RUNTIME_CLASS& its_class) {
    std::uint32_t count = 0, why;
    const shr::heap_owner<ob_field_info> fields(
        session->heap, ob_get_type_field_info(session, its_class.group, its_class.class_id, &count, &why, 1));
    for (std::uint32_t i = its_class.record->ext->first_user_field; fields && i < count; ++i) {
        const ob_field_info& field = fields.get()[i];
        if (field.access != access_public || field.flags & field_is_indirect) continue;
        const std::string name = win::to_utf8(field.name);
        const auto number = static_cast<std::uint16_t>(i);
        if (field.read_access == access_public) all_.emplace("_get_" + name, member{member::read, number});
        if (field.write_access == access_public) all_.emplace("_set_" + name, member{member::write, number});
    }
}

// A whole signature that fits wins: N is also a type in one.
std::optional<member> component_members::find(std::string_view operation) const {
    if (const auto found = all_.find(operation); found != all_.end()) return found->second;
    if (!operation.ends_with(tells_nulls)) return {};
    const auto found = all_.find(operation.substr(0, operation.size() - tells_nulls.size()));
    if (found == all_.end() || found->second.kind != member::routine) return {};
    return member{member::routine, found->second.number, true};
}

}  // namespace appserver

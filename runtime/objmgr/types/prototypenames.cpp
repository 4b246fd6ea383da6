// Lists of a class's prototypes for the development tools.
#include <vector>

#include "objmgr/tracecategories.h"
#include "routineplace.h"
#include "tables/create.h"

using namespace objmgr;

namespace {

struct wanted_names {
    std::uint32_t kind;
    bool with_ancestors;
    bool declared_events;
    bool without_own_external;  // those of ancestors are listed nevertheless

    bool wants(const ob_prototype& prototype) const {
        if (kind != proto_all && prototype.is_event() != (kind == proto_events)) return false;
        return !declared_events || !prototype.is_event() || prototype.is_declared();
    }
};

bool is_external(const ob_prototype& prototype) {
    return prototype.kind() == routine_external || prototype.kind() == routine_system;
}

void add_names(std::vector<ob_proto_name>& names, const class_place& place, const wanted_names& wanted,
               bool without_external) {
    const ob_class_entry* record = place.record();
    for (std::uint16_t i = 0; record && record->ext && i < record->ext->prototype_count; ++i) {
        const ob_prototype& prototype = record->prototypes[i];
        if (!wanted.wants(prototype) || (without_external && is_external(prototype))) continue;
        names.push_back({place.group->id, place.id, i, prototype.slot, prototype.is_event(),
                         name_of(place.group, prototype), place.name(), is_external(prototype),
                         prototype.kind() == routine_rpc, prototype.is_event() ? prototype.token : no_index,
                         prototype.return_type, arguments_of(place.group, prototype),
                         prototype.argument_count()});
    }
}

ob_proto_name* list_names(COB_THIS* session, class_place place, const wanted_names& wanted,
                          std::uint32_t* count, std::uint32_t* status) {
    shr::trace_scope trace(session->trace, trace::general, "ob_type_proto_names");
    *count = 0;
    const ob_class_entry* record = resolved_record(session, place);
    *status = !record || !record->ext;
    if (*status) return nullptr;
    std::vector<class_place> ancestors;
    if (wanted.with_ancestors)
        find_ancestor(session, place, [&ancestors](const class_place& ancestor) {
            ancestors.push_back(ancestor);
            return false;
        });
    std::vector<ob_proto_name> names;
    for (; !ancestors.empty(); ancestors.pop_back()) add_names(names, ancestors.back(), wanted, false);
    add_names(names, place, wanted, wanted.without_own_external);
    if (names.empty()) return nullptr;
    auto* list = create_array<ob_proto_name>(session, names.size(), session->list_subpool);
    if (!list) return nullptr;
    std::copy(names.begin(), names.end(), list);
    *count = static_cast<std::uint32_t>(names.size());
    return list;
}

}  // namespace

ob_proto_name* ob_get_type_proto_names(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                       std::uint32_t kind, std::uint32_t with_ancestors,
                                       std::uint32_t declared_only, std::uint32_t* count,
                                       std::uint32_t* status) {
    return list_names(session, {group, class_id}, {kind, with_ancestors != 0, declared_only != 0, false},
                      count, status);
}

ob_proto_name* ob_get_type_proto_names_for_ide(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                               std::uint32_t kind, std::uint32_t with_ancestors,
                                               std::uint32_t declared_only, std::uint32_t* count,
                                               std::uint32_t* status) {
    return list_names(session, {group, class_id}, {kind, with_ancestors != 0, declared_only != 0, true},
                      count, status);
}

#include "prototypesearch.h"

#include "objmgr/tracecategories.h"
#include "routineplace.h"
#include "values/convert.h"

using namespace objmgr;

static bool arguments_match(COB_THIS* session, ob_group* group, const ob_prototype& prototype,
                            const wanted_prototype& wanted, std::uint32_t* status) {
    const ob_prototype_argument* arguments = arguments_of(group, prototype);
    if (prototype.argument_count() != wanted.arguments.size()) return false;
    for (const ob_prototype_argument& given : wanted.arguments) {
        const ob_prototype_argument& argument = *arguments++;
        if (argument.is_array() != given.is_array() ||
            !ot_types_match(session, group, argument.type, wanted.group, given.type))
            return false;
        if (argument.mode() == given.mode()) continue;
        if (argument.mode() == pass_variable) return false;
        *status = pass_mode_differs;
    }
    return true;
}

bool objmgr::is_wanted(COB_THIS* session, ob_group* group, const ob_prototype& prototype,
                       const wanted_prototype& wanted, std::uint32_t* status) {
    *status = proto_found;
    const char16_t* name = prototype.is_event() ? without_mark(wanted.name) : wanted.name;
    if (!same_name(plain_name(group, prototype), name)) return false;
    if (prototype.is_event() && wanted.kind == proto_events) return true;
    if (!arguments_match(session, group, prototype, wanted, status)) return false;
    if (wanted.return_type != any_return_type &&
        !ot_types_match(session, group, prototype.return_type, wanted.group, wanted.return_type))
        *status = return_type_differs;
    return true;
}

ob_index objmgr::find_prototype(COB_THIS* session, ob_group* group, std::span<const ob_prototype> prototypes,
                                const wanted_prototype& wanted, std::uint32_t* status) {
    *status = proto_found;
    for (const ob_prototype& each : prototypes)
        if ((wanted.kind == proto_all || each.is_event() == (wanted.kind == proto_events)) &&
            is_wanted(session, group, each, wanted, status))
            return static_cast<ob_index>(&each - prototypes.data());
    return no_index;
}

std::uint32_t ob_proto_error_upgrade(COB_THIS*, std::uint32_t current, std::uint32_t status) {
    constexpr std::uint8_t ranks[] = {0, 1, 2, 4, 5, 6, 9, 3, 7, 3, 8};
    bool known = current < std::size(ranks) && status < std::size(ranks);
    return known && ranks[status] > ranks[current] ? status : current;
}

std::uint32_t ob_proto_overload_search(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                       const char16_t* name, std::uint32_t kind, std::uint16_t return_type,
                                       const ob_prototype_argument* arguments, std::uint32_t count) {
    shr::trace_scope trace(session->trace, trace::general, "ob_proto_overload_search");
    class_place place{group, class_id};
    if (resolve(session, place) != 1) return proto_found;
    const wanted_prototype wanted{group, name, kind, {arguments, count}, return_type};
    std::uint32_t conflict = proto_found;
    find_ancestor(session, place, [&](const class_place& ancestor) {
        const ob_class_entry* record = ancestor.record();
        if (!record || !record->ext) return true;
        std::uint32_t status;
        ob_index found = find_prototype(session, ancestor.group,
                                        {record->prototypes, record->ext->prototype_count}, wanted, &status);
        if (found != no_index) conflict = status;
        return conflict != proto_found;
    });
    return conflict;
}

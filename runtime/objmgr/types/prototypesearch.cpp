// Prototypes by name and exact types, as declaring them needs it.
#include "convert.h"
#include "routineplace.h"
#include "tables/create.h"
#include "tracecategories.h"

using namespace objmgr;

namespace {

// Return type and arguments that a search is given as names of types.
class named_types {
  public:
    named_types(COB_THIS* session, ob_class_hndl handle, const char16_t* return_type, std::uint32_t count,
                const std::uint16_t* modes, const char16_t* const* types, const std::uint16_t* arrays) {
        ob_prototype_argument* made;
        known_ = ob_create_proto_args(session, handle, return_type, count, modes, types, nullptr, arrays,
                                      &this->return_type, &made);
        arguments_ = {session->heap, made};
    }

    explicit operator bool() const { return known_; }
    const ob_prototype_argument* arguments() const { return arguments_.get(); }

    std::uint16_t return_type = type_void;

  private:
    bool known_;
    shr::heap_owner<ob_prototype_argument> arguments_;
};

bool is_searched(const ob_prototype& prototype, std::uint32_t kind) {
    return kind == proto_all || prototype.is_event() == (kind == proto_events);
}

}  // namespace

std::uint32_t ob_proto_error_upgrade(COB_THIS*, std::uint32_t current, std::uint32_t status) {
    constexpr std::uint8_t ranks[] = {0, 1, 2, 4, 5, 6, 9, 3, 7, 3, 8};
    bool known = current < std::size(ranks) && status < std::size(ranks);
    return known && ranks[status] > ranks[current] ? status : current;
}

ob_flag ob_proto_args_match(COB_THIS* session, const ob_prototype_argument* arguments, ob_group* group,
                            std::uint32_t count, const ob_prototype_argument* given, ob_group* given_group,
                            std::uint32_t given_count, std::uint32_t* status) {
    if (count != given_count) return 0;
    for (std::uint32_t i = 0; i < count; ++i) {
        if (arguments[i].is_array() != given[i].is_array() ||
            !ot_types_match(session, group, arguments[i].type, given_group, given[i].type))
            return 0;
        if (arguments[i].mode() == given[i].mode()) continue;
        if (arguments[i].mode() == pass_variable) return 0;
        *status = proto_no_name;
    }
    return 1;
}

ob_flag ob_proto_match(COB_THIS* session, ob_group* group, const ob_prototype* prototype,
                       const char16_t* name, ob_group* given_group, std::uint16_t return_type,
                       const ob_prototype_argument* given, std::uint32_t given_count, std::uint32_t as_event,
                       std::uint32_t* status) {
    *status = proto_found;
    const char16_t* wanted = prototype->is_event() ? without_mark(name) : name;
    if (!same_name(plain_name(group, *prototype), wanted)) return 0;
    if (prototype->is_event() && as_event) return 1;
    if (!ob_proto_args_match(session, arguments_of(group, *prototype), group, prototype->argument_count(),
                             given, given_group, given_count, status))
        return 0;
    if (return_type != any_return_type &&
        !ot_types_match(session, group, prototype->return_type, given_group, return_type))
        *status = proto_argument_count;
    return 1;
}

ob_index ob_prototype_search(COB_THIS* session, const ob_prototype* prototypes, std::uint32_t count,
                             ob_group* group, const char16_t* name, std::uint32_t kind, ob_group* given_group,
                             std::uint16_t return_type, const ob_prototype_argument* given,
                             std::uint32_t given_count, std::uint32_t* status) {
    *status = proto_found;
    for (std::uint32_t i = 0; i < count; ++i)
        if (is_searched(prototypes[i], kind) &&
            ob_proto_match(session, group, prototypes + i, name, given_group, return_type, given, given_count,
                           kind == proto_events, status))
            return static_cast<ob_index>(i);
    return no_index;
}

ob_flag ob_prototype_match_for_event(COB_THIS* session, ob_group* group, const ob_prototype* prototype,
                                     ob_group* given_group, std::uint16_t return_type,
                                     const ob_prototype_argument* given, std::uint32_t given_count) {
    std::uint32_t status;
    return return_type != any_return_type &&
           ob_proto_args_match(session, arguments_of(group, *prototype), group, prototype->argument_count(),
                               given, given_group, given_count, &status) &&
           ot_types_match(session, group, prototype->return_type, given_group, return_type);
}

std::uint32_t ob_proto_overload_search(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                       const char16_t* name, std::uint32_t kind, std::uint16_t return_type,
                                       const ob_prototype_argument* arguments, std::uint32_t count) {
    shr::trace_scope trace(session->trace, trace::general, "ob_proto_overload_search");
    class_place place{group, class_id};
    if (resolve(session, place) != 1) return proto_found;
    std::uint32_t conflict = proto_found;
    find_ancestor(session, place, [&](const class_place& ancestor) {
        const ob_class_entry* record = ancestor.record();
        if (!record || !record->ext) return true;
        std::uint32_t status;
        ob_index found =
            ob_prototype_search(session, record->prototypes, record->ext->prototype_count, ancestor.group,
                                name, kind, group, return_type, arguments, count, &status);
        if (found != no_index) conflict = status;
        return conflict != proto_found;
    });
    return conflict;
}

ob_flag ob_proto_overload_search_source(COB_THIS* session, ob_class_hndl handle, const char16_t* name,
                                        std::uint32_t kind, const char16_t* return_type, std::uint32_t count,
                                        const std::uint16_t* modes, const char16_t* const* types,
                                        const std::uint16_t* arrays, std::uint32_t* conflict) {
    shr::trace_scope trace(session->trace, trace::general, "ob_proto_overload_search_source");
    named_types given(session, handle, return_type, count, modes, types, arrays);
    if (!given) return 0;
    class_place place = place_of(session, handle);
    *conflict = ob_proto_overload_search(session, place.group, place.id, name, kind, given.return_type,
                                         given.arguments(), count);
    return 1;
}

ob_flag ob_find_routine(COB_THIS* session, ob_class_hndl handle, std::uint32_t kind, const char16_t* name,
                        const char16_t* return_type, std::uint32_t count, const std::uint16_t* modes,
                        const char16_t* const* types, const std::uint16_t* arrays, std::uint32_t* status,
                        std::uint16_t* prototype, std::uint16_t* slot) {
    *prototype = *slot = no_index;
    *status = proto_no_name;
    class_place given_place = place_of(session, handle), place = given_place;
    named_types given(session, handle, return_type, count, modes, types, arrays);
    const ob_class_entry* record = resolve(session, place) == 1 ? place.record() : nullptr;
    if (!given || !record || !record->ext) return 0;
    *prototype =
        ob_prototype_search(session, record->prototypes, record->ext->prototype_count, place.group, name,
                            kind, given_place.group, given.return_type, given.arguments(), count, status);
    if (*prototype == no_index) {
        *status = proto_no_name;
        return 0;
    }
    *slot = record->prototypes[*prototype].slot;
    return 1;
}

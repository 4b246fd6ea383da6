// Descent: walks up the tree of classes, whose links lead across groups.
#include "classplace.h"
#include "objmgr/objects.h"

using namespace objmgr;

namespace {

bool is_plain(const class_place& place) {
    const ob_class_entry* record = place.record();
    return record && record->header->kind() == kind_class;
}

// Returns the runtime class, which knows its ancestors. Null when it isn't made yet, and when no program
// runs: classes may change then.
const OB_RUNTIME_CLASS* known_class(const COB_THIS* session, const class_place& place) {
    const ob_class_entry* record = session->runtime_flag ? place.record() : nullptr;
    return record ? record->runtime_class.load(std::memory_order_acquire) : nullptr;
}

bool descends(COB_THIS* session, const class_place& from, const class_place& wanted) {
    if (const OB_RUNTIME_CLASS* known = known_class(session, from)) {
        do known = known->ancestor;
        while (known && !(known->class_id == wanted.id && known->group == wanted.group));
        return known;
    }
    return static_cast<bool>(
        find_ancestor(session, from, [&wanted](const class_place& ancestor) { return ancestor == wanted; }));
}

// Resolves both classes; the status is that of the last resolution.
bool resolve_both(COB_THIS* session, class_place& a, class_place& b, std::uint32_t* status) {
    *status = resolve(session, a);
    if (*status == 1) *status = resolve(session, b);
    return *status == 1;
}

enum relation : std::int32_t { unrelated = 0, same_or_ancestor = 1, descendant = 2 };

std::int32_t relation_of(COB_THIS* session, class_place a, class_place b) {
    std::uint32_t status;
    if (!resolve_both(session, a, b, &status)) return unrelated;
    if (a == b) return same_or_ancestor;
    if (!is_plain(a) || !is_plain(b)) return unrelated;
    std::int32_t found = descends(session, b, a)   ? same_or_ancestor
                         : descends(session, a, b) ? descendant
                                                   : unrelated;
    bool both_autoinstantiate =
        a.record()->header->is_autoinstantiated() && b.record()->header->is_autoinstantiated();
    return both_autoinstantiate ? -found : found;
}

}  // namespace

ob_flag ob_is_an_ancestor(COB_THIS* session, ob_group* group, ob_class_id class_id, ob_group* other_group,
                          ob_class_id other, std::uint32_t* status) {
    class_place a{group, class_id}, b{other_group, other};
    if (!resolve_both(session, a, b, status)) return 0;
    return a == b || (is_plain(a) && descends(session, a, b));
}

ob_flag ob_is_an_ancestor_excl(COB_THIS* session, ob_group* group, ob_class_id class_id,
                               ob_group* other_group, ob_class_id other, std::uint32_t* status) {
    class_place a{group, class_id}, b{other_group, other};
    return resolve_both(session, a, b, status) && a != b && is_plain(a) && descends(session, a, b);
}

ob_flag ob_is_class_descendant(COB_THIS* session, ob_class_hndl ancestor, ob_class_hndl descendant) {
    class_place a = place_of(session, ancestor), b = place_of(session, descendant);
    std::uint32_t status;
    return ob_is_an_ancestor(session, b.group, b.id, a.group, a.id, &status);
}

std::int32_t ob_find_type_ancestor(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                   ob_group* other_group, ob_class_id other) {
    return relation_of(session, {group, class_id}, {other_group, other});
}

std::int32_t ob_compare_class_relation(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                       ob_group* other_group, ob_class_id other) {
    return relation_of(session, {group, class_id}, {other_group, other});
}

// Climbs from both classes side by side, until their ancestors are in different groups.
ob_class_id ob_find_sec_class_in_ancestors(COB_THIS* session, ob_group** group, ob_class_id class_id,
                                           ob_group* other_group, ob_class_id other) {
    class_place a{*group, class_id}, b{other_group, other};
    std::uint32_t status;
    if (!resolve_both(session, a, b, &status)) return no_class;
    a = find_ancestor(session, a, [&](const class_place& ancestor) {
        b = ancestor_of(session, b);
        return ancestor.group != b.group || is_system_class(ancestor.id);
    });
    if (a) *group = a.group;
    return is_system_class(a.id) ? no_class : a.id;
}

ob_class_id ob_get_ancestor_system_class(COB_THIS* session, ob_group** group, ob_class_id class_id) {
    class_place place{*group, class_id};
    if (resolve(session, place) != 1) return no_class;
    auto is_system = [](const class_place& ancestor) { return is_system_class(ancestor.id); };
    if (!is_system(place)) place = find_ancestor(session, place, is_system);
    if (place) *group = place.group;
    return place.id;
}

ob_flag ob_is_ancestor_newer(COB_THIS* session, ob_group* group, ob_class_id class_id) {
    class_place place{group, class_id};
    if (resolve(session, place) != 1) return 0;
    std::uint64_t built = place.group->built;
    for (std::uint32_t level = 0; level < deepest_ancestry; ++level) {
        const ob_class_entry* record = place.record();
        if (!record || !record->ext || record->ext->ancestor == no_class) return 0;
        place.id = record->ext->ancestor;
        if (resolve(session, place) != 1) return 1;
        if (is_system_class(place.id)) return 0;
        if (place.group->modified > built) return 1;
    }
    return 1;
}

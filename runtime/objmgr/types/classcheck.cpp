// Checks classes against ancestors that changed after their group was compiled: an ancestor may be gone, or
// its group may have got a class with the name of one that descends from it.
//
// Ancestors are checked before their descendants. A group without problems is marked in the session's group
// table and not looked at again.
#include <algorithm>

#include "classplace.h"
#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "objmgr/fields.h"
#include "objmgr/tracecategories.h"
#include "tables/create.h"

using namespace objmgr;

namespace {

bool is_validated(COB_THIS* session, std::uint16_t group_id) {
    return group_id < session->group_table_size && session->group_table[group_id].validated;
}

bool is_type_with_ancestor(const ob_type_header* header) {
    return header->is_in_use() && header->kind() <= kind_enumeration;
}

class class_check {
  public:
    explicit class_check(COB_THIS* session) : session_(session) {}

    void run(class_place place) {
        if (resolve(session_, place) != 1 || is_system_class(place.id)) return;
        ob_group* group = place.group;
        if (std::find(seen_.begin(), seen_.end(), group) != seen_.end()) return;
        seen_.push_back(group);
        class_place outer = outside(place);
        if (is_group_class(outer.id) && !is_validated(session_, outer.group->id)) run(outer);
        if (!is_system_class(ancestor_of(session_, place).id)) check_group(group);
        if (problems_.empty() && group->id < session_->group_table_size)
            session_->group_table[group->id].validated = 1;
    }

    const std::vector<ob_class_problem>& problems() const { return problems_; }

  private:
    // The first ancestor in another group.
    class_place outside(const class_place& place) const {
        return find_ancestor(session_, place,
                             [&place](const class_place& ancestor) { return ancestor.group != place.group; });
    }

    void check_group(ob_group* group) {
        for (const ob_class_entry* record : *group->types->descriptors)
            if (is_type_with_ancestor(record->header)) check({group, record->header->class_id});
    }

    void check(const class_place& place) {
        if (place.record()->header->kind() == kind_class && !has_all_ancestors(place)) return;
        // The descent of a nested class is that of the class it belongs to.
        find_ancestor(session_, primary_of(session_, place), [&](const class_place& ancestor) {
            if (!conflicts(place, ancestor)) return false;
            add(conflicting_ancestor, place, ancestor.group);
            return true;
        });
    }

    bool has_all_ancestors(const class_place& place) {
        class_place at = place;
        for (std::uint32_t level = 0; level < deepest_ancestry; ++level) {
            const ob_class_entry* record = at.record();
            if (record && record->ext && record->ext->ancestor == no_class) return true;
            class_place ancestor = ancestor_of(session_, at);
            if (!ancestor) break;
            if (is_system_class(ancestor.id)) return true;
            at = ancestor;
        }
        add(missing_ancestor, place, at.group);
        return false;
    }

    // There is no conflict when the checked class descends from the class of its name in the ancestor's
    // group.
    bool conflicts(const class_place& place, const class_place& ancestor) const {
        if (is_system_class(ancestor.id) || ancestor.group == place.group ||
            ancestor.group->modified <= place.group->built ||
            !ob_group_declares_class(ancestor.group, place.name()))
            return false;
        ob_class_id same_name = ob_type_reference(session_, ancestor.group, place.name());
        std::uint32_t status;
        return !ob_is_an_ancestor(session_, place.group, place.id, ancestor.group, same_name, &status);
    }

    void add(class_problem_kind kind, const class_place& place, const ob_group* other) {
        problems_.push_back({kind, place.group->name(), other->name(), place.name()});
    }

    COB_THIS* session_;
    std::vector<const ob_group*> seen_;
    std::vector<ob_class_problem> problems_;
};

std::uint32_t raise(COB_THIS* session, const ob_class_problem& problem) {
    session->last_status = problem.kind;
    if (problem.kind == conflicting_ancestor)
        rt_formatted_error(session, error::conflicting_ancestors, problem.class_name, problem.group,
                           problem.other_group);
    else if (shr_text_same_name(problem.class_name, problem.other_group))
        rt_formatted_error(session, error::missing_ancestor, problem.class_name);
    else
        rt_formatted_error(session, error::missing_ancestor_in, problem.class_name, problem.other_group);
    return 0;
}

}  // namespace

std::uint32_t ob_validate_class_reference(COB_THIS* session, ob_group* group, ob_class_id class_id) {
    class_place place{group, class_id};
    if (resolve(session, place) != 1 || is_validated(session, place.group->id)) return 1;
    class_check check(session);
    check.run(place);
    return check.problems().empty() ? 1 : raise(session, check.problems().front());
}

ob_class_problem* ob_check_class(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                 std::uint32_t* count) {
    class_check check(session);
    check.run({group, class_id});
    *count = 0;
    if (check.problems().empty()) return nullptr;
    auto* problems =
        create_array<ob_class_problem>(session, check.problems().size(), session->record_subpool);
    if (!problems) return nullptr;
    *count = static_cast<std::uint32_t>(check.problems().size());
    std::copy(check.problems().begin(), check.problems().end(), problems);
    return problems;
}

ob_class_problem* ob_validate_class(COB_THIS* session, ob_class_hndl handle, std::uint32_t* count) {
    shr::trace_scope trace(session->trace, trace::class_checks, "ob_validate_class");
    *count = 0;
    if (is_validated(session, group_of(handle))) return nullptr;
    session->last_status = 0;
    class_place place = place_of(session, handle);
    return ob_check_class(session, place.group, place.id, count);
}

ob_flag ob_is_ancestor_class_modified(COB_THIS* session, ob_class_hndl handle) {
    if (is_validated(session, group_of(handle))) return 0;
    class_place place = place_of(session, handle);
    return ob_is_ancestor_newer(session, place.group, place.id);
}

void ob_rebuild_instance_image(COB_THIS* session, ob_class_hndl handle) {
    if (is_validated(session, group_of(handle))) return;
    class_place place = place_of(session, handle);
    if (place.group) ob_build_instance_image(session, place.group, place.id);
}

ob_flag ob_group_declares_class(const ob_group* group, const char16_t* name) {
    const ob_looksym& names = group->types->type_names;
    for (std::uint32_t i = 0; const ob_lookup_entry* entry = names.entry(i); ++i) {
        const ob_class_entry* record = record_of(group->types, *entry);
        if (record && record->header->kind() <= kind_enumeration &&
            shr_text_same_name(names.name(*entry), name))
            return 1;
    }
    return 0;
}

ob_indattr_item* ob_type_indattr_search(COB_THIS* session, ob_group* group, ob_class_id* class_id,
                                        std::uint32_t* count) {
    *count = 0;
    class_place place{group, *class_id};
    auto has_items = [](const class_place& each) {
        const ob_class_entry* record = each.record();
        return record && record->ext && record->ext->indattr_count;
    };
    if (resolve(session, place) != 1) return nullptr;
    if (!has_items(place)) place = find_ancestor(session, place, has_items);
    if (!place) return nullptr;
    *class_id = place.id;
    *count = place.record()->ext->indattr_count;
    return place.record()->indattr_funcs;
}

ob_class_entry* ob_type_decl_indattr_funcs(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                           ob_indattr_item* items, std::uint16_t count) {
    ob_class_entry* record = ob_get_class_entry(session, &group, class_id);
    if (!record || !record->ext) return nullptr;
    if (record->indattr_funcs != items) free_block(session, record->indattr_funcs);
    record->indattr_funcs = items;
    record->ext->indattr_count = count;
    return record;
}

/*
 * Collects what a class offers: its variables, routines and nested classes, as definitions bound
 * to the session. Variables and routines come with what is inherited, and a later declaration
 * takes the place of an earlier one instead of being listed twice. Variables and routines give
 * nullopt when the runtime can't supply the data, which is different from an empty list. The
 * caller needs an open session, since the runtime is used without a check.
 */
#include <unordered_map>

#include "classdefs.h"
#include "objmgr/fields.h"
#include "objmgr/globalsymbols.h"
#include "objmgr/linker.h"
#include "objmgr/names.h"
#include "objmgr/prototypes.h"
#include "objmgr/sourcetexts.h"
#include "systemtypes/base.h"

namespace reflection {

namespace {

class variable_collector {
  public:
    variable_collector(OVSession* session, const found_class& described)
        : session_(session), runtime_(session->runtime()), described_(described) {}

    std::optional<variable_list> run() {
        std::vector<found_class> way{described_};
        // The limit ends the walk even if the ancestry runs in a circle.
        while (way.back().record->ext->ancestor != no_class && way.size() < deepest_ancestry) {
            way.push_back(way.back().ancestor(runtime_));
            if (!way.back()) return std::nullopt;
        }
        // Goes from the topmost ancestor down: for C from B from A, way is C, B, A and is emptied
        // from the back. A redeclared field thus finds the inherited one already listed.
        for (; !way.empty(); way.pop_back()) add_fields(way.back());
        // Shared variables belong to the whole group, so they are left out for a nested class.
        if (described_.record->ext->outer_class == no_class) add_shared_variables();
        return std::move(list_);
    }

  private:
    void add(ov_variable_kind kind, described_type owner, std::uint32_t index) {
        // The variable names the class that declares it as owner, which may be an ancestor, but
        // the definition is placed in the class being described.
        described_variable variable{kind, {owner, no_index, no_index}, static_cast<std::uint16_t>(index)};
        list_.emplace_back(slots::make<OVVariableDefLocal>(session_, described_.place(), variable));
    }

    // Private controls are hidden when their class is in another entry.
    bool is_hidden(const found_class& from, const ob_lookup_entry& entry) const {
        // Instance variables are not hidden by this test, whatever their access. Fields from the
        // described class's own group or the system's group stay visible too.
        return !(entry.value.flags & field_flag::instance_variable) &&
               entry.value.flags >> field_flag::access_shift == access_private &&
               from.group != described_.group && from.group != runtime_->system_typedef_group;
    }

    void add_fields(const found_class& from) {
        const ob_looksym& table = from.record->fields;
        for (std::uint32_t i = 0; const ob_lookup_entry* entry = table.entry(i); ++i) {
            if (!entry->is_declared() || entry->attributes & field_attribute::hidden ||
                is_hidden(from, *entry))
                continue;
            const char16_t* name = table.name(*entry);
            if (entry->attributes & field_attribute::redeclared) {
                // The inherited variable keeps its position and gets the value from this class. If
                // it was hidden and so never listed, the redeclaration is dropped as well.
                auto known = places_.find(name);
                if (known != places_.end())
                    list_[known->second]->override_value({OV_INSTANCE_VARIABLE,
                                                          {from.place(), no_index, no_index},
                                                          static_cast<std::uint16_t>(i)});
            } else if (entry->value.type != no_class && !is_internal(name)) {
                // Stores the position that add is about to fill, so this has to come first.
                // Positions stay right when list_ grows, unlike pointers to its elements.
                places_.insert_or_assign(name, list_.size());
                add(OV_INSTANCE_VARIABLE, from.place(), i);
            }
        }
    }

    // Leaves out the variable with the name of the entry, which is the class's own object. Global variables
    // and those of other entries are only listed for the application.
    void add_shared_variables() {
        ob_group* group = described_.group;
        described_type place = described_.place();
        bool is_application = ob_get_system_class(runtime_, class_handle(place.group_id, place.type)) ==
                              system_type::application::id;
        for (std::uint32_t i = 0; const ob_lookup_entry* entry = group->shared_variables.entry(i); ++i) {
            if (!entry->is_declared()) continue;
            const char16_t* name = group->shared_variables.name(*entry);
            bool is_global = ob_glbsym_decl_search(runtime_, group, name, glbsym_variable) != nullptr;
            // For classes other than the application, this leaves just the shared variables that
            // the entry itself declares.
            if (!is_application && (is_global || entry->reference_kind() == 1)) continue;
            if (is_internal(name) || shr_text_same_name(name, group->name())) continue;
            add(is_global ? OV_GLOBAL_VARIABLE : OV_SHARED_VARIABLE, place, i);
        }
    }

    OVSession* session_;
    COB_THIS* runtime_;
    found_class described_;
    variable_list list_;
    objmgr::name_map<std::size_t> places_;
};

}  // namespace

std::optional<variable_list> collect_variables(OVSession* session, const found_class& described) {
    return variable_collector(session, described).run();
}

std::optional<routine_list> collect_routines(OVSession* session, const found_class& described) {
    COB_THIS* runtime = session->runtime();
    described_type owner = described.place();
    routine_list list;
    for (std::uint32_t kind : {proto_functions, proto_events}) {
        std::uint32_t count, status;
        shr::heap_owner names(runtime->heap, ob_get_type_proto_names(runtime, described.group, owner.type,
                                                                     kind, 1, 0, &count, &status));
        if (status) return std::nullopt;
        // Made anew for functions and for events, so a function and an event with the same slot
        // are both listed.
        std::unordered_map<std::uint16_t, std::size_t> places;
        for (const ob_proto_name& each : std::span(names.get(), count)) {
            described_routine routine{{each.group_id, each.class_id}, each.prototype, each.slot};
            slots::counted made(slots::make<OVScriptDefLocal>(session, owner, routine));
            auto [known, is_new] = places.try_emplace(each.slot, list.size());
            // Slots 0, 1, 0 give two items, and the third routine replaces the first at its
            // position. Routines without a slot have nothing in common, so no_index is appended
            // each time.
            if (is_new || each.slot == no_index)
                list.push_back(std::move(made));
            else
                list[known->second] = std::move(made);
        }
    }
    return list;
}

std::optional<class_list> collect_nested_classes(OVSession* session, const found_class& described) {
    COB_THIS* runtime = session->runtime();
    class_list list;
    for (found_class each = described; each;) {
        ob_group* group = each.group;
        // Adds the types of the current group that pass is_wanted. The ext test comes first,
        // because both callers' conditions read ext.
        auto add_if = [&](auto is_wanted) {
            objmgr::for_each_declared_type(group, [&](const ob_class_entry& type) {
                if (type.ext && type.header->is_in_use() && type.header->kind() == kind_class &&
                    is_wanted(type))
                    list.emplace_back(slots::make<OVClassDefLocal>(
                        session, described_type{group->id, type.header->class_id}));
                return true;
            });
        };
        std::uint16_t outer = each.place().type;
        // Class numbers count within a group, so the comparison holds just for types of the same
        // group as outer.
        add_if([outer](const ob_class_entry& type) { return type.ext->outer_class == outer; });
        // Structures that stand on their own in the group are listed for its outermost classes,
        // not for nested ones.
        if (each.record->ext->outer_class == no_class)
            add_if([&](const ob_class_entry& type) {
                return type.ext->outer_class == no_class && objmgr::is_structure(group, type);
            });
        each = each.ancestor(runtime);
        // The walk goes on to an ancestor in a different group and stops at the system's. A group
        // is thus not searched twice in a row, which would list its structures again.
        if (each.group == group || each.group == runtime->system_typedef_group) break;
    }
    return list;
}

}  // namespace reflection

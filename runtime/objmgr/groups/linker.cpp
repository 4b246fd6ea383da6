// Linking: resolves the names by which groups refer to each other.
//
// A running program resolves a reference when it first needs it. Before a program is built, the whole of it
// is linked: from the application to every group that it reaches, each visited once. A linked group leaves
// the memory; its resolved symbols stay in the session's group table for the builder. Other sessions may run
// programs of the same groups, so what is found is written into that copy, or published as a running program
// does it.
#include "objmgr/linker.h"

#include <algorithm>
#include <cstdarg>
#include <span>
#include <string>

#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "objmgr/libraryfault.h"
#include "objmgr/librarylist.h"
#include "objmgr/loader.h"
#include "objmgr/tracecategories.h"
#include "shr/format.h"

namespace {

// Marks the session as linking for as long as the object lives and puts the run mode back at the
// end, on early returns too. Scopes do not nest: the destructor sets the flags to 0, not to their
// former values.
class linking_scope {
  public:
    explicit linking_scope(COB_THIS* session) : mode(session->run_mode), session_(session) {
        session->linking->is_active = 1;
        session->linking->is_full = mode == mode_build;
        // A session in design mode links in the mode of a program started from there; the
        // destructor returns it to design mode.
        if (mode == mode_design) ob_set_mode(session, mode_started_from_design);
    }
    ~linking_scope() {
        ob_set_mode(session_, mode);
        session_->linking->is_active = session_->linking->is_full = 0;
    }
    // A copy would reset the flags and the mode a second time.
    linking_scope(const linking_scope&) = delete;

    // The mode before the constructor changed it. ob_link_project() decides by this one, as
    // session->run_mode may differ by then.
    const std::uint32_t mode;

  private:
    COB_THIS* session_;
};

// Calls visit() for each reference, as long as it returns 1.
template <typename Visit>
std::uint32_t visit_references(std::span<ob_glbsym_entry> symbols, Visit visit) {
    // A group without references counts as linked.
    std::uint32_t status = 1;
    for (ob_glbsym_entry& symbol : symbols) {
        if (!symbol.is_declaration()) status = visit(symbol);
        // The first status other than 1 ends the walk and is the result: after 1, 1, 0 a fourth
        // reference is not visited.
        if (status != 1) break;
    }
    return status;
}

// These are the group's own links, not a copy. Write to them only through the loader, with
// change_alone() or publish_link().
std::span<ob_glbsym_entry> linked_symbols(COB_THIS* session, ob_group* group) {
    return {linked_symbol(session, group, 0), group->symbols->count};
}

// Look the slot up anew after each search, which may load groups and so move the table.
ob_group_slot& slot_of(COB_THIS* session, std::uint16_t group_id) { return session->group_table[group_id]; }

// Puts a copy of the group's symbols into the group table, for the builder. Empty when memory runs out.
std::span<ob_glbsym_entry> copy_symbols(COB_THIS* session, ob_group* group) {
    ob_glbsym_entry* copy = ob_glbsym_copy_entries(session, group->symbols, session->aux_subpool);
    // Replaces the copy of an earlier run and frees it. The table owns the new copy, which
    // therefore outlives the group.
    shr_heap_free(session->heap, std::exchange(slot_of(session, group->id).linker_symbols, copy));
    return {copy, copy ? group->symbols->count : 0};
}

// A group_id of no_index means that nothing was found. The search sets failure to the message for
// that kind of symbol in either case, so test group_id and not failure.
struct search_result {
    std::uint16_t index = no_index;
    std::uint16_t group_id = no_index;
    std::uint16_t function_class = no_class;
    std::uint32_t failure = 0;
};

search_result search(COB_THIS* session, std::uint16_t kind, const char16_t* name) {
    search_result found;
    switch (kind) {
        case glbsym_variable:
            found.index = ob_global_decl_search(session, name, &found.group_id);
            found.failure = error::unresolved_variable;
            break;
        case glbsym_class:
            found.index = ob_global_class_search(session, name, &found.group_id);
            found.failure = error::unresolved_class;
            break;
        // Functions end up here; ob_resolve_indirect_reference() turns away kinds above
        // glbsym_function before it searches.
        default:
            found.index = ob_global_func_decl_search(session, name, &found.group_id, &found.function_class);
            found.failure = error::unresolved_function;
    }
    return found;
}

// ob_link_reference() recognizes a reference without a target by the no_index in group_id.
void set_unresolved(ob_glbsym_entry* reference) {
    reference->group_id = reference->symbol_id = no_index;
    reference->type = no_class;
    reference->set_resolved(false);
}

// Returns an empty text when the message cannot be loaded, so callers need no check for null.
std::u16string message_text(COB_THIS* session, std::uint32_t message) {
    shr::heap_owner text(session->heap, rt_load_message_text(session, message, session->aux_subpool));
    return text ? text.get() : u"";
}

void list_error(COB_THIS* session, std::u16string text) {
    trace_line(session, trace::always, "%s\n", text.c_str());
    // The list is made with the first error; until then it is null.
    if (!session->linking->errors)
        session->linking->errors = shr_list_create(session->heap, session->list_subpool);
    char16_t* copy = shr_heap_strdup(session->heap, text.c_str(), session->list_subpool);
    if (copy && session->linking->errors) shr_list_append(session->linking->errors, copy);
    // Set even when there was no memory to keep the text, so that the failure itself is not lost.
    session->linking->has_failed = 1;
}

}  // namespace

// Returns 1 when the walk came to its end and nobody asked to stop. A build follows references
// from group to group; other modes resolve the references of the given group alone.
ob_flag ob_link_project(COB_THIS* session, std::uint16_t group_id) {
    if (group_id == no_index) return 0;
    linking_scope linking(session);
    // Has to come before the linking, which passes over groups that still carry a mark.
    ob_clear_link_marks(session);
    session->last_status = 0;
    ob_group* group = find_group(session, group_id);
    if (!group) return 0;
    std::uint32_t status =
        linking.mode == mode_build ? ob_link_group(session, group) : ob_link_group_refs(session, group);
    return status == 1 && !session->stop_requested;
}

// Unsets all links, which may be out of date when sources have changed; not those that another session uses.
void ob_clear_link_marks(COB_THIS* session) {
    objmgr::session_lock lock(session);
    // The marks belong to this session and are all reset. The resolved flags below are in the
    // groups themselves, so they are changed through the loader.
    for (std::uint32_t id = 0; id < session->group_table_size; ++id) session->group_table[id].link_mark = 0;
    session->linking->group_count = 0;
    if (!session->group_loader) return;
    session->group_loader->change_alone([&] {
        // Begins after the system classes, whose links are left as they are.
        for (std::uint32_t id = typedef_group_id + 1; id < session->group_table_size; ++id) {
            OB_GroupReference* reference = session->group_table[id].reference;
            if (!reference || !reference->group) continue;
            visit_references(linked_symbols(session, reference->group), [](ob_glbsym_entry& symbol) {
                symbol.set_resolved(false);
                // Keeps visit_references() going to the last symbol.
                return 1u;
            });
        }
    });
}

// Links the group and, through ob_link_reference(), all that it leads to, depth first. The group
// may be removed from memory at the end, so callers must not use the pointer afterwards.
std::uint32_t ob_link_group(COB_THIS* session, ob_group* group) {
    const std::uint16_t id = group->id;
    if (slot_of(session, id).link_mark) return 1;
    // Set before the references are followed, because groups may refer to each other in a circle.
    // When A leads to B and B back to A, the mark on A ends the recursion.
    slot_of(session, id).link_mark = 1;
    ++session->linking->group_count;
    // Also has to be known before the references are followed: in a circle, a group reached from
    // here reads this flag while this group is still being linked.
    slot_of(session, id).library_flag = ob_is_separate_library(session, ob_get_group_lib(session, id));
    std::uint32_t status = visit_references(copy_symbols(session, group), [&](ob_glbsym_entry& symbol) {
        return ob_link_reference(session, group, &symbol);
    });
    const ob_group_slot& slot = slot_of(session, id);
    bool is_locked = slot.lock_state == lock_read || slot.lock_state == lock_write;
    // A group that is locked for reading or writing stays in memory, as do the system classes. For
    // the others, the copy of their symbols in the slot remains.
    if (group != session->system_typedef_group && !is_locked) ob_remove_group(session, group);
    return status;
}

// Resolves the references of this group without following them into their targets.
std::uint32_t ob_link_group_refs(COB_THIS* session, ob_group* group) {
    slot_of(session, group->id).link_mark = 1;
    return visit_references(linked_symbols(session, group), [&](ob_glbsym_entry& symbol) {
        // The search works on a snapshot, and only a resolved result is published, so other
        // sessions do not meet a half-written link in the shared symbol.
        ob_glbsym_entry found = symbol.snapshot();
        std::uint32_t status = ob_resolve_indirect_reference(session, group, &found);
        if (found.is_resolved()) session->group_loader->publish_link(&symbol, found);
        return status;
    });
}

std::uint32_t ob_link_reference(COB_THIS* session, ob_group* group, ob_glbsym_entry* reference) {
    std::uint32_t status = ob_resolve_indirect_reference(session, group, reference);
    // Kept apart because the reference may lose its group id below, while the slot is still
    // needed.
    const std::uint16_t target_id = reference->group_id;
    // Without a target there is nothing to follow; the status says whether the walk goes on.
    if (target_id == no_index) return status;
    session->last_status = 0;
    // A target that has its mark is linked already or is being linked further up the call chain.
    if (!slot_of(session, target_id).link_mark)
        if (ob_group* target = find_group(session, target_id)) status = ob_link_group(session, target);
    // A separate library is searched again when the program runs.
    if (slot_of(session, target_id).library_flag) {
        // The group in the separate library has been linked all the same; only this reference to
        // it is unset again.
        reference->set_resolved(false);
        reference->group_id = no_index;
    }
    return status;
}

// Looks the path up among the libraries of the build request. Without a request, or for a library
// that is not in it, the answer is 0.
ob_flag ob_is_separate_library(COB_THIS* session, const char16_t* library) {
    shr_list* libraries = session->linking->request ? session->linking->request->libraries : nullptr;
    if (!libraries || !library) return 0;
    struct {
        const char16_t* path;
        std::uint32_t is_separate;
    } wanted{library, 0};
    // A plain function pointer can carry no captures, so the path and the answer travel through
    // the context. Returning false at the match ends the walk.
    auto compare = [](void* element, void* context) {
        auto& sought = *static_cast<decltype(wanted)*>(context);
        const auto& each = *static_cast<const OB_BUILD_LIBRARY*>(element);
        if (!shr_text_same_name(each.path, sought.path)) return true;
        sought.is_separate = each.is_separate;
        return false;
    };
    shr_list_for_each(libraries, compare, &wanted);
    return wanted.is_separate;
}

// Returns 1 when the target was found and 0 for a kind that cannot be linked. For a name that was
// not found, ob_report_link_error() decides the status.
std::uint32_t ob_resolve_indirect_reference(COB_THIS* session, ob_group* group, ob_glbsym_entry* reference) {
    if (reference->kind() > glbsym_function) {
        set_unresolved(reference);
        return 0;
    }
    const char16_t* name = group->pool->text(reference->name_offset);
    search_result found = search(session, reference->kind(), name);
    if (found.group_id == no_index) {
        set_unresolved(reference);
        return ob_report_link_error(session, found.failure, group, name);
    }
    reference->group_id = found.group_id;
    reference->symbol_id = found.index;
    // Only the search for functions yields a class; the type of other references is left as it
    // was.
    if (reference->kind() == glbsym_function) reference->type = found.function_class;
    // Comes last, when the ids it vouches for are in place.
    reference->set_resolved(true);
    return 1;
}

// The first argument after the group must be a char16_t string, because the branch for running
// programs reads it as the name. The result is a status for visit_references(): 0 ends the walk, 1
// lets it go on.
std::uint32_t ob_report_link_error(COB_THIS* session, std::uint32_t message, ob_group* group, ...) {
    // Returns before va_start(), so no va_end() is due here.
    if (session->stop_requested) return 0;
    va_list arguments;
    va_start(arguments, group);
    if (session->runtime_flag && !session->linking->is_active) {
        // A group that was found but is out of date gets a message of its own, without a library
        // fault.
        bool is_old = session->last_status == group_too_old || session->last_status == group_development_only;
        std::u16string told = va_arg(arguments, const char16_t*);
        const std::u16string fault = is_old ? u"" : objmgr::library_fault(session);
        // The cause follows the name: "calc" with the fault "no access" is reported as "calc (no
        // access)".
        if (!fault.empty()) told += u" (" + fault + u")";
        rt_formatted_error(session, is_old ? error::out_of_date : error::unresolvable_external, told.c_str());
        va_end(arguments);
        return 0;
    }
    if (session->run_mode != mode_report && session->run_mode != mode_symbols &&
        !session->linking->is_active) {
        constexpr std::size_t longest_text = 1000;
        std::u16string text = shr::format_list(message_text(session, message).c_str(), arguments);
        // The limit applies before the name of the referring group is added, so a long text does
        // not push that name out.
        text.resize(std::min(text.size(), longest_text));
        if (message < error::build_failed && group)
            text += shr::format(message_text(session, error::referenced_from).c_str(), group->name());
        list_error(session, std::move(text));
    }
    va_end(arguments);
    return 1;
}

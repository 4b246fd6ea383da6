// Queries on the place of a class among others: its ancestor, the class it is nested in, its names.
#include "classplace.h"
#include "objmgr/objects.h"
#include "objmgr/tracecategories.h"
#include "objmgr/variables.h"
#include "systemtypes/functions.h"

using namespace objmgr;

namespace {

constexpr ob_class_id function_class = system_type::systemfunctions::id;

// Moves the place to the group that holds the class, and returns the class's extension; null when there is
// none.
const ob_class_ext* extension_of(COB_THIS* session, class_place& place) {
    // The ancestor and outer_class ids in the extension belong to the group that holds the class.
    // Callers must therefore combine them with the place as it is after this call, not with the
    // group they started from.
    const ob_class_entry* record = resolved_record(session, place);
    return record ? record->ext : nullptr;
}

// The entry behind a reference to a class of another group; null for other classes.
ob_glbsym_entry* global_symbol(ob_group* group, ob_class_id class_id) {
    // Only reference kind 1 leads through a global symbol. The index comes from the entry and is
    // checked against the symbol count before it is used.
    const ob_lookup_entry* entry = group->type_entry(class_id);
    if (!entry || !entry->is_declared() || entry->reference_kind() != 1) return nullptr;
    std::uint16_t index = entry->value.as_uint();
    return index < group->symbols->count ? group->symbols->entries + index : nullptr;
}

// Returns the name of the group's entry without its extension. The group owns the text.
const char16_t* main_class_name(ob_group* group) {
    // A group without an entry name, or whose entry name is the same as its own name, needs no
    // second text.
    if (!group->entry_name) return group->name();
    std::u16string name(name_part(group->entry_name));
    if (name == group->name()) return group->name();
    // A name made by an earlier call is reused, so repeated calls do not allocate again.
    const char16_t* known = group->main_class_name;
    if (known && name == known) return known;
    char16_t* copy = shr_heap_strdup(objmgr::group_heap(), name.c_str(), group->subpool);
    // Several threads may get here at once, and only one can store its copy. For a thread that
    // loses, the failed exchange loads the winner's text into known; it frees its own copy and
    // returns that text. If no memory was available, known is returned as it was read, possibly
    // null.
    if (copy && group->main_class_name.compare_exchange_strong(known, copy)) return copy;
    if (copy) shr_heap_free(objmgr::group_heap(), copy);
    return known;
}

}  // namespace

ob_class_hndl ob_classhndl_indirect(COB_THIS* session, ob_class_hndl handle) {
    class_place place = place_of(session, handle);
    trace_line(session, trace::classes, "Class : %s\n", place.name());
    // Simple types do not belong to the group that uses them, so their handle gets group 0 and
    // nothing is resolved.
    if (!is_class_type(place.id)) return class_handle(0, place.id);
    return resolve(session, place) == 1 ? place.handle() : no_class_handle;
}

ob_class_hndl ob_get_parent_class(COB_THIS* session, ob_class_hndl handle) {
    class_place place = place_of(session, handle);
    if (!place) return no_handle;
    // The ancestor is read only after the class has been resolved, since it is recorded where the
    // class really lives.
    return resolve(session, place) == 1 ? ancestor_of(session, place).handle() : no_place.handle();
}

ob_class_hndl ob_get_within_class(COB_THIS* session, ob_class_hndl handle) {
    class_place place = place_of(session, handle);
    if (!place) return no_handle;
    const ob_class_ext* extension = extension_of(session, place);
    // For a class that is not nested, the handle still carries the group but has no_class as its
    // class.
    return class_place{place.group, extension ? extension->outer_class : no_class}.handle();
}

// Climbs from outer class to outer class. With C in B and B in A, starting at C, primary becomes
// C, then B, then A, where no outer class is left. Group and class id belong together: the group
// is changed through the pointer, and the returned id is valid only in that new group.
ob_class_id ob_get_primary_class(COB_THIS* session, ob_group** group, ob_class_id class_id) {
    class_place primary{*group, class_id};
    for (std::uint32_t level = 0; level < deepest_ancestry; ++level) {
        // The step is tried on a copy, because a failed lookup may clear the group. primary then
        // keeps the last usable place.
        class_place place = primary;
        const ob_class_ext* extension = extension_of(session, place);
        if (!extension) break;
        primary = place;
        if (extension->outer_class == no_class) break;
        primary.id = extension->outer_class;
    }
    *group = primary.group;
    if (!primary.group || primary.group == session->system_typedef_group) return primary.id;
    const char16_t* name = primary.name();
    const char16_t* main_name = primary.group->name();
    // If the climb ended at a class that does not bear the group's name, the class that does bear
    // it is looked up instead; the result may then be no_class.
    return name && shr_text_same_name(name, main_name) ? primary.id
                                                       : ob_type_reference(session, primary.group, main_name);
}

ob_class_hndl ob_get_sec_class_ancestor(COB_THIS* session, ob_class_hndl handle) {
    class_place place = place_of(session, handle), primary = primary_of(session, place);
    // The call may move place.group as well as return an id, so the handle is built only
    // afterwards, from both.
    place.id = ob_find_sec_class_in_ancestors(session, &place.group, place.id, primary.group, primary.id);
    return place.handle();
}

ob_flag ob_is_inh_from_user_class(COB_THIS* session, ob_class_hndl handle) {
    class_place place = place_of(session, handle);
    // An ancestor that is a system class does not count, nor does a class that cannot be resolved.
    return resolve(session, place) == 1 && is_group_class(ancestor_of(session, place).id);
}

ob_flag ob_is_class_inherited(COB_THIS* session, ob_class_hndl handle) {
    class_place place = place_of(session, handle);
    const ob_class_ext* extension = extension_of(session, place);
    if (!extension || extension->ancestor == no_class) return 0;
    class_place ancestor{place.group, extension->ancestor};
    // For a nested class it is the ancestor's entry in this same group that counts: it must be of
    // the inherited kind. The entry is not followed, and a system class is ruled out before its
    // record is read.
    if (extension->outer_class != no_class) {
        const ob_class_entry* record = is_system_class(ancestor.id) ? nullptr : ancestor.record();
        return record && record->header->kind() == kind_inherited;
    }
    // For other classes the ancestor is followed to its own group, and the id in the header there
    // decides.
    const ob_class_entry* record = resolved_record(session, ancestor);
    return record && is_group_class(record->header->class_id);
}

const char16_t* ob_class_name(COB_THIS* session, ob_class_hndl handle) {
    shr::trace_scope trace(session->trace, trace::classes, "ob_class_name");
    class_place place = place_of(session, handle);
    if (!is_class_type(place.id)) return ot_get_class_name(session, place.group, place.id);
    return resolve(session, place) == 1 ? place.name() : nullptr;
}

// Nothing is resolved here: the name is the one in the handle's own group, even for a class that
// lives in another. ob_class_name, in contrast, follows the reference first and gives null if that
// fails.
const char16_t* ob_class_name_not_indirect(COB_THIS* session, ob_class_hndl handle) {
    return place_of(session, handle).name();
}

const char16_t* ob_get_type_name(COB_THIS* session, const value_record* value) {
    shr::trace_scope trace(session->trace, trace::classes, "ob_get_type_name");
    if (!is_class_type(value->type)) return ot_get_class_name(session, session->current_group, value->type);
    if (ob_is_type_enum(session, session->current_group, value->type)) return nullptr;
    // Only a single object can tell its own class. Arrays and packets are named by the declared
    // type.
    bool holds_object = value->kind() == storage_kind::heap && !value->is_array() && !value->is_packet();
    if (!holds_object) return ot_get_class_name(session, session->current_group, value->type);
    auto* object = value->pointer<OB_OBJECT>();
    if (!object) return nullptr;
    // The name comes from the object's class, not from value->type, so a variable of an ancestor
    // type reports the class of what it holds. The call fills in the group that this class id
    // belongs to.
    class_place place = no_place;
    place.id = static_cast<ob_class_id>(ob_get_obinst_class_id(session, object, &place.group));
    return place.name();
}

const char16_t* ob_get_full_qualified_typename(COB_THIS* session, std::uint16_t group_id,
                                               ob_class_id class_id) {
    class_place place = place_of(session, class_handle(group_id, class_id));
    if (!place.group) return nullptr;
    std::uint32_t cursor = 0;
    const ob_glbsym_entry* symbol;
    // Goes through the group's class symbols until one has this id; the cursor keeps the position
    // between calls. When the symbols run out symbol is null, and the class is named by its own
    // entry.
    do symbol = ob_next_glbsym_decl(session, place.group->symbols, glbsym_class, &cursor);
    while (symbol && symbol->symbol_id != class_id);
    const char16_t* global_name = symbol ? place.group->pool->text(symbol->name_offset) : nullptr;
    bool is_main = symbol && shr_text_same_name(global_name, place.group->name());
    return is_main ? main_class_name(place.group) : place.name();
}

OB_RUNTIME_CLASS* ob_get_system_func_class(COB_THIS* session) {
    const ob_class_entry* record = class_place{session->system_typedef_group, function_class}.record();
    return record ? record->runtime_class.load() : nullptr;
}

OB_RUNTIME_CLASS* ob_get_global_func_class(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                           std::uint16_t module_index) {
    ob_class_entry* record = ob_get_class_entry(session, &group, class_id);
    if (!record) return nullptr;
    // May replace the group, the record and the index with those of the place where the function
    // is found, or leave no record, hence the second test. group and module_index are copies, so
    // the caller sees no change.
    ob_func_indirect(session, &group, &record, &module_index);
    return record ? record->runtime_class.load() : nullptr;
}

std::uint16_t ob_update_glob_class_instflag(COB_THIS*, ob_group* group, ob_class_id class_id,
                                            std::uint32_t flag) {
    constexpr std::uint16_t instance_flag = 0x800;
    // Only the lowest bit of flag counts. With symbol flags 0x0003, a flag of 1 gives 0x0803, and
    // a flag of 2 gives 0x0003 again. The result is the symbol's full new flags, whereas a class
    // without a symbol is left unchanged and returns only its reference mode bits.
    if (ob_glbsym_entry* symbol = global_symbol(group, class_id))
        return symbol->flags = static_cast<std::uint16_t>((symbol->flags & ~instance_flag) |
                                                          (flag & 1 ? instance_flag : 0));
    const ob_lookup_entry* entry = group->type_entry(class_id);
    return entry ? entry->value.flags & value_flag::reference_mode : 0;
}

void ob_update_class_ref(COB_THIS*, ob_group* group, ob_class_id class_id, std::uint16_t level,
                         std::uint16_t flag) {
    // The level is kept with the symbol, so classes without one are passed over. The symbol's
    // index is recovered from its position in the entries.
    if (const ob_glbsym_entry* symbol = global_symbol(group, class_id))
        ob_update_class_ref_level(group->symbols, static_cast<ob_index>(symbol - group->symbols->entries),
                                  level, flag);
}

ob_flag ob_type_matches_filter(COB_THIS* session, ob_group* group, std::uint16_t type, ob_group* wanted_group,
                               std::uint16_t wanted_type) {
    // Simple types have no ancestors and match only themselves; the groups play no part. For
    // classes, the wanted type may be the type itself or an ancestor of it.
    if (!is_class_type(type) || !is_class_type(wanted_type)) return type == wanted_type;
    std::uint32_t status;
    return ob_is_an_ancestor(session, group, type, wanted_group, wanted_type, &status);
}

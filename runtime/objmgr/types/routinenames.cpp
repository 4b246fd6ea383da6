// The names of a class's routines, and where they lead: to a prototype with its routine, or to a function of
// another group.
#include <string>

#include "classplace.h"
#include "objmgr/calls.h"
#include "objmgr/prototypes.h"
#include "objmgr/tracecategories.h"
#include "objmgr/variables.h"
#include "tables/create.h"

using namespace objmgr;

namespace {

constexpr std::uint16_t name_flags = 0x1500;  // declared, and the value is an index
constexpr std::uint16_t has_body = 1;

// Limits the steps from group to group: functions that are declared in several may lead round in circles.
constexpr unsigned longest_way = 256;

ob_index find_name(COB_THIS* session, ob_looksym* names, const char16_t* name, std::uint16_t kind,
                   std::uint16_t prototype, std::uint16_t leads_to) {
    ob_index index = ob_looksym_reference(session, names, name);
    while (const ob_lookup_entry* entry = names->entry(index)) {
        bool is_same_script =
            kind_of_routine(*entry) == routine_script && entry->value.as_uint() == prototype;
        bool is_same = kind_of_routine(*entry) == kind && entry->value.as_uint() == leads_to;
        if (entry->is_declared() && (is_same_script || is_same)) return index;
        index = objmgr::next_of_name(session, names, name, index);
    }
    return no_index;
}

std::uint16_t make_routine(COB_THIS* session, ob_routlist* routines, std::uint16_t prototype,
                           shr_subpool subpool, std::uint32_t with_code) {
    ob_index last = ob_search_routlist(session, routines, prototype);
    if (last == no_index || routines->headers[last].state != has_body)
        return ob_add_routine(session, routines, 0, prototype, subpool);
    return ob_reuse_routine(session, routines, last, prototype, subpool, with_code) ? last : no_index;
}

// The symbol's id is mostly the function's index among the routine names of its class, but the name decides.
bool step_to_function(COB_THIS* session, ob_group** group, ob_class_entry** record,
                      std::uint16_t* module_index, const ob_glbsym_entry& function, const char16_t* name) {
    ob_group* holder = find_group(session, function.group_id);
    ob_class_entry* holding_class = holder ? ob_get_class_entry(session, &holder, function.type) : nullptr;
    if (!holding_class || !holding_class->ext) return false;
    ob_looksym& names = holding_class->prototype_names;
    const ob_lookup_entry* entry = names.entry(function.symbol_id);
    bool is_there = entry && shr_text_same_name(names.name(*entry), name);
    ob_index index = is_there ? function.symbol_id : ob_looksym_reference(session, &names, name);
    if (!names.entry(index)) return false;
    *group = holder;
    *record = holding_class;
    *module_index = index;
    return true;
}

bool is_open_for_declarations(const ob_routine_instance* routine) { return routine && !routine->variables; }

}  // namespace

ob_index ob_rout_declare(COB_THIS* session, ob_group*, ob_class_entry* record, const char16_t* name,
                         const char16_t* alias, std::uint32_t is_event, std::uint32_t kind,
                         std::uint16_t prototype, std::uint16_t reference, std::uint16_t* routine_id,
                         shr_subpool subpool, std::uint32_t with_code, std::uint32_t* duplicate) {
    shr::trace_scope trace(session->trace, trace::general, "ob_rout_declare");
    std::uint16_t made = no_index, leads_to = kind == routine_script ? prototype : reference;
    *duplicate = 0;
    if (routine_id) *routine_id = no_index;
    std::u16string whole = std::u16string(is_event ? u"+" : u"") + (alias ? alias : name);
    ob_looksym* names = &record->prototype_names;
    ob_index index =
        find_name(session, names, whole.c_str(), static_cast<std::uint16_t>(kind), prototype, leads_to);
    if (index == no_index) {
        std::uint32_t status;
        index = ob_looksym_declare_routine(session, names, whole.c_str(), &status);
        *duplicate = status == looksym_duplicate;
        if (status != looksym_ok) return no_index;
    }
    if (kind == routine_script) {
        made = make_routine(session, record->routines, prototype, subpool, with_code);
        if (made == no_index) {
            ob_looksym_delete(session, names, index);
            return no_index;
        }
    }
    if (routine_id) *routine_id = made;
    names->entry(index)->value = {leads_to, static_cast<std::uint16_t>(name_flags | kind << 1), no_class};
    return index;
}

ob_routine* ob_open_routine(COB_THIS* session, ob_class_entry* record, std::uint16_t module_index) {
    const ob_lookup_entry* name = record->prototype_names.entry(module_index);
    if (!name || !record->ext || kind_of_routine(*name) != routine_script ||
        name->value.as_uint() >= record->ext->prototype_count)
        return nullptr;
    std::uint32_t inherited;
    ob_routine* routine =
        ob_fetch_routine(record, record->prototypes[name->value.as_uint()].routine_id, &inherited);
    if (!routine || routine->header->state != has_body) return nullptr;
    ob_close_routine(session);
    session->current_routine_instance = create<ob_routine_instance>(session, 0, routine);
    return session->current_routine_instance ? routine : nullptr;
}

void ob_close_routine(COB_THIS* session) {
    ob_routine_instance* open = std::exchange(session->current_routine_instance, nullptr);
    if (is_open_for_declarations(open)) shr_heap_free(session->heap, open);
}

const char16_t* ob_get_module_name(COB_THIS*, ob_group*, ob_class_entry* record, std::uint16_t module_index) {
    const ob_lookup_entry* name = record->prototype_names.entry(module_index);
    return name ? record->prototype_names.name(*name) : nullptr;
}

std::uint32_t ob_func_indirect(COB_THIS* session, ob_group** group, ob_class_entry** record,
                               std::uint16_t* module_index) {
    for (unsigned step = 0; step < longest_way; ++step) {
        const ob_lookup_entry* name = (*record)->prototype_names.entry(*module_index);
        if (!name) return 0;
        if (kind_of_routine(*name) != routine_global_reference) return 1;
        ob_glbsym_entry function;
        std::uint32_t status = objmgr::target_of_symbol(session, *group, name->value.as_uint(), &function);
        if (status != 1) return status;
        if (!step_to_function(session, group, record, module_index, function,
                              (*record)->prototype_names.name(*name)))
            return 0;
    }
    return 0;
}

ob_flag ob_does_event_script_exist(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot) {
    class_place place = place_of(session, handle);
    ob_class_entry* record = resolved_record(session, place);
    if (!record || !record->ext || !record->vtable || slot >= record->ext->vtable_count) return 0;
    const ob_vtable_entry& entry = record->vtable[slot];
    if (entry.group_id != place.group->id || entry.class_id != place.id || entry.routine_id == no_index)
        return 0;
    bool is_compiled = place.group->id >= session->group_table_size ||
                       session->group_table[place.group->id].compile_result == 0;
    std::uint32_t inherited;
    const ob_routine* routine = ob_fetch_routine(record, entry.routine_id, &inherited);
    return is_compiled || (routine && routine->source_length != 0);
}

bool objmgr::has_event_script(COB_THIS* session, ob_class_hndl handle, std::uint16_t slot) {
    class_place place = place_of(session, handle);
    const auto has_script = [&](const class_place& each) {
        return ob_does_event_script_exist(session, each.handle(), slot) != 0;
    };
    return resolve(session, place) == 1 && (has_script(place) || find_ancestor(session, place, has_script));
}

// Writing a group to the entry that is open for it. The session's values of the shared variables become their
// initial values.
#include "groupformat.h"
#include "groups.h"
#include "objmgr/openentry.h"
#include "objmgr/tracecategories.h"
#include "tables/imagevalue.h"
#include "tables/section.h"

using namespace objmgr;

namespace {

// Puts values that are too wide for the instance images into the pool, which is written before the images.
bool keep_wide_image_values(COB_THIS* session, ob_group* group) {
    for (const ob_class_entry* record : *group->types->descriptors) {
        if (!record->header->is_in_use() || !record->ext) continue;
        for (std::uint32_t field = 0; field < record->ext->image_length; ++field)
            if (!keep_wide_value(session, group->pool, record->instance_image[field])) return false;
    }
    return true;
}

void forget_resolved_references(COB_THIS* session, ob_group* group) {
    std::uint32_t cursor = 0;
    while (ob_glbsym_entry* reference = ob_next_glbsym_ref(session, group->symbols, &cursor))
        reference->set_resolved(false);
}

ob_looksym* shared_variables_of(COB_THIS* session, ob_group* group) {
    if (group->id < session->group_table_size)
        if (ob_looksym* own = session->group_table[group->id].shared_variables) return own;
    return &group->shared_variables;
}

// For a program that is being built, writes the session's copy of the symbols, which the linker has resolved.
std::uint32_t write_global_symbols(COB_THIS* session, ob_group* group) {
    const ob_group_slot* slot = slot_of(session, group->id);
    const ob_glbsym_entry* linked = slot ? slot->linker_symbols : nullptr;
    if (session->run_mode != mode_build || !linked) return ob_glbsym_write(session, group->symbols);
    const auto count = static_cast<std::uint16_t>(group->symbols->count);
    const std::uint32_t status = write_record(session, count);
    return status ? status : write_records(session, linked, count);
}

std::uint32_t write_group(COB_THIS* session, ob_group* group) {
    if (!keep_wide_image_values(session, group)) return refuse_write(session);
    group_entry_header header{group->version, group->system_type, group_entry_header::compiled};
    std::uint32_t status = write_record(session, header);
    if (status == 0) status = write_record<ob_group_record>(session, *group);
    if (status == 0) status = write_global_symbols(session, group);
    if (status == 0) status = ob_const_write(session, group->pool);
    if (status == 0) status = ob_looksym_write(session, shared_variables_of(session, group));
    if (status == 0) status = ob_typedef_write(session, group);
    return status ? status : write_inheritances(session, group);
}

}  // namespace

std::uint32_t ob_group_write(COB_THIS* session, ob_group* group) {
    shr::trace_scope trace(session->trace, trace::io, "ob_group_write");
    if (session->run_mode != mode_build) forget_resolved_references(session, group);
    std::uint32_t status = write_group(session, group);
    if (status) {
        session->entry->is_refused = 1;
        return status;
    }
    group->unsaved = 0;
    ob_copy_group_shrsym_data(session, group);
    return group_ok;
}

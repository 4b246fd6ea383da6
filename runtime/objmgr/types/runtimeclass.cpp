// The descriptor through which the instances of a class find their class and run its routines.
#include "objmgr/backing.h"
#include "objmgr/calls.h"
#include "objmgr/classes.h"
#include "objmgr/objects.h"
#include "systemtypes/windows.h"
#include "tables/create.h"

using namespace objmgr;

namespace {

OB_RUNTIME_CLASS::contents contents_of(const value_record& declared) {
    using contents = OB_RUNTIME_CLASS::contents;
    if (declared.type == type_any || declared.type == type_blob) return contents::anything;
    const bool is_enumeration = declared.kind() == storage_kind::inline16;
    if (is_class_type(declared.type) && (declared.is_array() || !is_enumeration)) return contents::anything;
    // The cell of a number is never shared, so a field with one counts as a number.
    const bool is_cell = declared.is_array() || objmgr::has_data({1, value_word::heap, declared.type});
    return is_cell ? contents::cells : contents::numbers;
}

// Returns false when the ancestors, across several groups, lead round in a circle.
bool has_root(COB_THIS* session, ob_group* group, ob_class_id class_id) {
    for (std::uint32_t level = 0; level < deepest_ancestry; ++level) {
        ob_class_entry* record = ob_get_class_entry(session, &group, class_id);
        if (!record || !record->ext || record->ext->ancestor == no_class) return true;
        class_id = record->ext->ancestor;
    }
    return false;
}

}  // namespace

void OB_RUNTIME_CLASS::set_image(value_record* image, std::uint32_t count) {
    instance_image = image;
    field_count = count;
    holds = image ? contents::numbers : contents::anything;
    for (std::uint32_t i = 0; image && i < count; ++i) holds = std::min(holds, contents_of(image[i]));
}

OB_RUNTIME_CLASS* objmgr::new_runtime_class(COB_THIS* session, ob_group* group, ob_class_entry* record) {
    auto* made = create<OB_RUNTIME_CLASS>(session, group->subpool);
    if (!made) return nullptr;
    made->group = group;
    made->class_id = record->header->class_id;
    made->record = record;
    made->set_image(record->instance_image, record->ext->image_length);
    if (const ob_lookup_entry* entry = group->type_entry(made->class_id))
        made->class_name =
            shr_heap_strdup(session->heap, group->types->type_names.name(*entry), group->subpool);
    if (record->ext->ancestor != no_class && has_root(session, group, made->class_id))
        made->ancestor = ob_get_runtime_class(session, group, record->ext->ancestor);
    if (made->ancestor) made->depth = made->ancestor->depth + 1;
    made->is_menu = made->descends_from(system_type::menu::id);
    made->backings = backings_of(made->class_id);
    if (made->ancestor && made->backings.empty()) made->backings = made->ancestor->backings;
    return made;
}

OB_RUNTIME_CLASS* ob_get_runtime_class(COB_THIS* session, ob_group* group, ob_class_id class_id) {
    ob_class_entry* record = ob_get_class_entry(session, &group, class_id);
    if (!record || !record->ext) return nullptr;
    OB_RUNTIME_CLASS* present = record->runtime_class.load(std::memory_order_acquire);
    if (present) return present;
    // Several sessions may make one at the same time. The first is used, the others are freed with the group.
    OB_RUNTIME_CLASS* made = objmgr::new_runtime_class(session, group, record);
    return record->runtime_class.compare_exchange_strong(present, made) ? made : present;
}

std::uint64_t ob_get_func_vtable_entry(OB_OBJECT* object, std::uint32_t index) {
    const OB_RUNTIME_CLASS* found = ob_get_obinst_record(object);
    if (!found || !found->functions || index >= found->record->ext->vtable_count) return 0;
    return reinterpret_cast<std::uint64_t>(found->functions[index]);
}

// Any bytes are read as a compiled group, which is either refused or usable.
#include <string_view>

#include "objmgr/loader.h"
#include "objmgr/openentry.h"
#include "objmgr/prototypes.h"

namespace {

void use_names(COB_THIS* session, ob_looksym& table) {
    // The loop has no count of its own; it ends at the first index for which the table gives no
    // entry.
    for (std::uint32_t i = 0; const ob_lookup_entry* entry = table.entry(i); ++i)
        ob_looksym_reference(session, &table, table.name(*entry));
}

void use_class(COB_THIS* session, ob_group* group, ob_class_entry* record) {
    use_names(session, record->fields);
    use_names(session, record->prototype_names);
    for (std::uint32_t i = 0; i < record->ext->image_length; ++i) {
        value_record value = record->instance_image[i];
        // Only for a constant string that is not an array is the number used as a place in the
        // pool, so these tests come before the text is looked up.
        if (value.kind() == storage_kind::constant && value.type == type_string && !value.is_array())
            (void)std::u16string_view(group->pool->text(value.as_ulong())).size();
    }
    for (std::uint32_t i = 0; i < record->ext->prototype_count; ++i)
        (void)std::u16string_view(group->types->name_pool->text(record->prototypes[i].name)).size();
    ob_load_class_vtable(session, group, record, true);
    ob_build_proto_vtable(session, group, record);
}

void use_group(COB_THIS* session, ob_group* group) {
    (void)std::u16string_view(group->name()).size();
    use_names(session, group->shared_variables);
    use_names(session, group->types->type_names);
    const ob_type_descript* types = group->types->descriptors;
    // use_class reads ext without a test, so a record without one must be left out here.
    for (std::uint32_t i = 0; i < types->used; ++i)
        if (types->records[i]->header->is_in_use() && types->records[i]->ext)
            use_class(session, group, types->records[i]);
}

template <typename Read>
ob_group* read(COB_THIS* session, const std::uint8_t* data, std::size_t size, Read reader) {
    // The reader gets no bytes as arguments. It finds them in the session's entry, which must
    // therefore be set, with the cursor at 0, before it runs.
    session->entry->buffer = reinterpret_cast<std::byte*>(const_cast<std::uint8_t*>(data));
    session->entry->size = static_cast<std::uint32_t>(size);
    session->entry->cursor = 0;
    ob_group* group = reader();
    // The session outlives this run but the data does not, so the pointer must not stay behind.
    session->entry->buffer = nullptr;
    return group;
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    static COB_THIS* session = ob_mgr_init(nullptr, shr_heap_create(0));
    std::uint32_t status;
    ob_group* group =
        read(session, data, size, [&] { return ob_group_read(session, &status, u"any.win", u"any.ovl", 1); });
    if (group) {
        use_group(session, group);
        ob_del_group_structure(session, group);
    }
    // The same bytes are read once more from the start by the second reader. Its group is freed
    // through its subpool alone, not by ob_del_group_structure.
    group = read(session, data, size, [&] { return ob_group_glbsym_read(session, &status); });
    if (group) {
        (void)std::u16string_view(group->name()).size();
        shr_subpool_free(objmgr::group_heap(), group->subpool);
    }
    return 0;
}

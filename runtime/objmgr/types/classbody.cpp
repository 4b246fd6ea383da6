// What the typedef section holds of one type: for a class its routines, own virtual-table entries, event
// table, prototype names, fields, instance image, indirect-attribute functions and prototypes; for an
// enumeration its items. Header and extension, which stand before, tell how many of each.
#include <vector>

#include "objmgr/prototypes.h"
#include "tables/create.h"
#include "tables/imagevalue.h"
#include "tables/section.h"

using namespace objmgr;

namespace {

template <typename T>
bool read_items(COB_THIS* session, T*& items, std::uint32_t count, io_section section, shr_subpool subpool) {
    if (count == 0) return true;
    count_section(session, section, count * sizeof(T));
    items = entry_reader(session).copy<T>(count, subpool);
    return items != nullptr;
}

bool read_image(COB_THIS* session, const ob_group* group, ob_class_entry* record, shr_subpool subpool) {
    std::uint32_t count = record->ext->image_length;
    if (count == 0) return true;
    std::uint32_t bytes = count * sizeof(stored_value);
    const std::byte* image = entry_reader(session).take(bytes);
    if (image) record->instance_image = create_array<value_record>(session, count, subpool);
    if (!record->instance_image) return false;
    count_section(session, io_instance_image, bytes);
    for (std::uint32_t i = 0; i < count; ++i) {
        stored_value stored;
        std::memcpy(&stored, image + i * sizeof(stored), sizeof(stored));
        if (!load_image_value(group->pool, stored, record->instance_image[i])) return false;
    }
    return true;
}

std::uint32_t write_image(COB_THIS* session, const ob_group* group, const ob_class_entry* record) {
    std::vector<stored_value> image;
    for (std::uint32_t i = 0; i < record->ext->image_length; ++i)
        image.push_back(store_image_value(group->pool, record->instance_image[i]));
    return write_records(session, image.data(), record->ext->image_length);
}

}  // namespace

ob_flag ob_class_body_read(COB_THIS* session, ob_group* group, ob_class_entry* record, shr_subpool subpool) {
    const ob_class_ext& ext = *record->ext;
    auto items = [&](auto*& read, std::uint32_t count, io_section section) {
        return read_items(session, read, count, section, subpool);
    };
    record->routines = ob_routlist_read(session, 8, subpool);
    return record->routines && items(record->vtable_overrides, ext.override_count, io_vtable) &&
           items(record->event_table, ext.event_table_count, io_event_lookup) &&
           ob_looksym_read(session, &record->prototype_names, subpool, looksym_use::variables) == 0 &&
           ob_looksym_read(session, &record->fields, subpool, looksym_use::fields) == 0 &&
           read_image(session, group, record, subpool) &&
           items(record->indattr_funcs, ext.indattr_count, io_class) &&
           ob_protolist_read(session, record, subpool);
}

std::uint32_t ob_class_body_write(COB_THIS* session, ob_group* group, ob_class_entry* record) {
    const ob_class_ext& ext = *record->ext;
    std::uint32_t failure = ob_routlist_write(session, record->routines);
    if (!failure) failure = write_records(session, record->vtable_overrides, ext.override_count);
    if (!failure) failure = write_records(session, record->event_table, ext.event_table_count);
    if (!failure) failure = ob_looksym_write(session, &record->prototype_names);
    if (!failure) failure = ob_looksym_write(session, &record->fields);
    if (!failure) failure = write_image(session, group, record);
    if (!failure) failure = write_records(session, record->indattr_funcs, ext.indattr_count);
    return failure ? failure : ob_protolist_write(session, record);
}

ob_flag ob_enum_items_read(COB_THIS* session, ob_class_entry* record, shr_subpool subpool) {
    return read_items(session, record->enum_items, record->header->item_count, io_class, subpool);
}

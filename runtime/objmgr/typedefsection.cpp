// The typedef section of a compiled entry.
//
//   u16 slots, u16 classes
//   name pool, prototype pool, type names, names of enumeration items
//   a header for each slot; an extension for each slot of a class, also of a deleted one
//   for each slot in use: the body of a class, or the items of an enumeration
//
// A class body: routines; own virtual-table entries; event table; prototype names; fields; instance image;
// indirect-attribute functions; prototypes. The header and the extension tell how many of each.
#include <vector>

#include "classes.h"
#include "create.h"
#include "fields.h"
#include "imagevalue.h"
#include "liblist.h"
#include "prototypes.h"
#include "section.h"
#include "typeslots.h"

using namespace objmgr;

namespace {

struct section_head {
    std::uint16_t slots;
    std::uint16_t classes;
};

class section_reader {
  public:
    section_reader(COB_THIS* session, ob_group* group, shr_subpool subpool)
        : session_(session), group_(group), subpool_(subpool), reader_(session) {}

    bool read(ob_typedef* types) {
        section_head head;
        if (!reader_.read(head)) return false;
        count_section(session_, io_typedef, sizeof(head));
        types->name_pool = ob_const_read(session_, 100, subpool_, true);
        if (!types->name_pool) return false;
        types->prototype_pool = ob_const_read(session_, 100, subpool_, true);
        return types->prototype_pool &&
               ob_looksym_read(session_, &types->type_names, subpool_, looksym_use::variables) == 0 &&
               ob_looksym_read(session_, &types->enum_item_names, subpool_, looksym_use::variables) == 0 &&
               read_slots(types->descriptors, head) && read_bodies(types->descriptors);
    }

  private:
    bool read_slots(ob_type_descript* descriptors, const section_head& head) {
        if (head.slots == 0) return head.classes == 0;
        std::uint32_t header_bytes = head.slots * sizeof(ob_type_header);
        std::uint32_t extension_bytes = head.classes * sizeof(ob_class_ext);
        const std::byte* headers = reader_.take(header_bytes);
        const std::byte* extensions = headers ? reader_.take(extension_bytes) : nullptr;
        if (!extensions || !add_type_slots(session_, descriptors, head.slots, subpool_)) return false;
        count_section(session_, io_typedef, header_bytes);
        if (extension_bytes) count_section(session_, io_typedef, extension_bytes);
        descriptors->used = head.slots;

        std::uint32_t classes = 0;
        for (std::uint32_t i = 0; i < head.slots; ++i) {
            ob_class_entry* record = descriptors->records[i];
            std::memcpy(record->header, headers + i * sizeof(ob_type_header), sizeof(ob_type_header));
            if (record->header->kind() != kind_class) continue;
            if (classes == head.classes) return false;
            make_class(record);
            std::memcpy(record->ext, extensions + classes++ * sizeof(ob_class_ext), sizeof(ob_class_ext));
        }
        return classes == head.classes;
    }

    bool read_bodies(ob_type_descript* descriptors) {
        for (std::uint32_t i = 0; i < descriptors->used; ++i) {
            ob_class_entry* record = descriptors->records[i];
            if (!record->header->is_in_use()) continue;
            trace_line(session_, 21, "Class slot = %d\n", i);
            bool read = true;
            if (record->header->kind() == kind_class)
                read = read_class(record);
            else if (record->header->kind() == kind_enumeration)
                read = read_items(record->enum_items, record->header->item_count, io_class);
            if (!read) return false;
        }
        return true;
    }

    bool read_class(ob_class_entry* record) {
        const ob_class_ext& ext = *record->ext;
        record->routines = ob_routlist_read(session_, 8, subpool_);
        return record->routines && read_items(record->vtable_overrides, ext.override_count, io_vtable) &&
               read_items(record->event_table, ext.event_table_count, io_event_lookup) &&
               ob_looksym_read(session_, &record->prototype_names, subpool_, looksym_use::variables) == 0 &&
               ob_looksym_read(session_, &record->fields, subpool_, looksym_use::fields) == 0 &&
               read_image(record) && read_items(record->indattr_funcs, ext.indattr_count, io_class) &&
               ob_protolist_read(session_, record, subpool_);
    }

    template <typename T>
    bool read_items(T*& items, std::uint32_t count, io_section section) {
        if (count == 0) return true;
        count_section(session_, section, count * sizeof(T));
        items = reader_.copy<T>(count, subpool_);
        return items != nullptr;
    }

    bool read_image(ob_class_entry* record) {
        std::uint32_t count = record->ext->image_length;
        if (count == 0) return true;
        std::uint32_t bytes = count * sizeof(stored_value);
        const std::byte* image = reader_.take(bytes);
        if (image) record->instance_image = create_array<value_record>(session_, count, subpool_);
        if (!record->instance_image) return false;
        count_section(session_, io_instance_image, bytes);
        for (std::uint32_t i = 0; i < count; ++i) {
            stored_value stored;
            std::memcpy(&stored, image + i * sizeof(stored), sizeof(stored));
            if (!load_image_value(group_->pool, stored, record->instance_image[i])) return false;
        }
        return true;
    }

    COB_THIS* session_;
    ob_group* group_;
    shr_subpool subpool_;
    entry_reader reader_;
};

class section_writer {
  public:
    section_writer(COB_THIS* session, ob_group* group) : session_(session), group_(group) {}

    // Each step does nothing once one has failed.
    std::uint32_t write() {
        ob_typedef* types = group_->types;
        write_slots(types);
        for (std::uint32_t i = 0; i < types->descriptors->used; ++i) {
            ob_class_entry* record = types->descriptors->records[i];
            if (!record->header->is_in_use()) continue;
            trace_line(session_, 21, "Class slot = %d\n", i);
            if (record->header->kind() == kind_class)
                write_class(record);
            else if (record->header->kind() == kind_enumeration)
                write_items(record->enum_items, record->header->item_count);
        }
        return status_;
    }

  private:
    void write_slots(ob_typedef* types) {
        std::vector<ob_type_header> headers;
        std::vector<ob_class_ext> extensions;
        for (std::uint32_t i = 0; i < types->descriptors->used; ++i) {
            const ob_class_entry* record = types->descriptors->records[i];
            headers.push_back(*record->header);
            if (record->ext) extensions.push_back(*record->ext);
        }
        section_head head{static_cast<std::uint16_t>(headers.size()),
                          static_cast<std::uint16_t>(extensions.size())};
        write_items(&head, 1);
        then([&] { return ob_const_write(session_, types->name_pool); });
        then([&] { return ob_const_write(session_, types->prototype_pool); });
        then([&] { return ob_looksym_write(session_, &types->type_names); });
        then([&] { return ob_looksym_write(session_, &types->enum_item_names); });
        write_items(headers.data(), head.slots);
        write_items(extensions.data(), head.classes);
    }

    void write_class(ob_class_entry* record) {
        const ob_class_ext& ext = *record->ext;
        then([&] { return ob_routlist_write(session_, record->routines); });
        write_items(record->vtable_overrides, ext.override_count);
        write_items(record->event_table, ext.event_table_count);
        then([&] { return ob_looksym_write(session_, &record->prototype_names); });
        then([&] { return ob_looksym_write(session_, &record->fields); });
        std::vector<stored_value> image;
        for (std::uint32_t i = 0; i < ext.image_length; ++i)
            image.push_back(store_image_value(group_->pool, record->instance_image[i]));
        write_items(image.data(), ext.image_length);
        write_items(record->indattr_funcs, ext.indattr_count);
        then([&] { return ob_protolist_write(session_, record); });
    }

    template <typename T>
    void write_items(const T* items, std::uint32_t count) {
        then([&] { return write_records(session_, items, count); });
    }
    template <typename Step>
    void then(Step step) {
        if (status_ == 0) status_ = step();
    }

    COB_THIS* session_;
    ob_group* group_;
    std::uint32_t status_ = 0;
};

}  // namespace

ob_typedef* ob_typedef_read(COB_THIS* session, std::uint32_t grow_by, ob_group* group, shr_subpool subpool) {
    shr::trace_scope trace(session->trace, 21, "ob_typedef_read");
    auto* types = create<ob_typedef>(session, subpool);
    if (types) types->descriptors = create<ob_type_descript>(session, subpool);
    if (!types || !types->descriptors) return nullptr;
    types->descriptors->grow_by = grow_by;
    if (!section_reader(session, group, subpool).read(types)) return nullptr;
    group->types = types;
    return types;
}

std::uint32_t ob_typedef_write(COB_THIS* session, ob_group* group) {
    shr::trace_scope trace(session->trace, 21, "ob_typedef_write");
    return section_writer(session, group).write();
}

std::uint32_t ob_resolve_inherited_type(COB_THIS* session, ob_group* group, ob_class_entry* record) {
    ob_group* ancestor_group = group;
    ob_class_id ancestor = record->header->inherited_through;
    std::uint32_t result = ob_class_indirect(session, &ancestor_group, &ancestor);
    const ob_lookup_entry* entry = group->type_entry(record->header->class_id);
    if (result != 1 || !ancestor_group || !entry) return result;
    std::u16string_view qualified = group->types->type_names.name(*entry);
    // Without a grave accent the whole name is that of the type.
    const char16_t* name = qualified.data() + qualified.rfind(u'`') + 1;
    record->header->item_count = ob_type_reference(session, ancestor_group, name);
    return result;
}

std::uint32_t ob_build_typedef_tables(COB_THIS* session, ob_group* group) {
    shr::trace_scope trace(session->trace, 21, "ob_build_typedef_tables");
    ob_type_descript* descriptors = group->types->descriptors;
    std::uint32_t result = 1;
    for (std::uint32_t i = 0; i < descriptors->used && result == 1; ++i) {
        ob_class_entry* record = descriptors->records[i];
        if (!record->header->is_in_use()) continue;
        if (record->header->kind() == kind_inherited) {
            result = ob_resolve_inherited_type(session, group, record);
        } else if (record->header->kind() == kind_class) {
            result = ob_build_proto_vtable(session, group, record);
            if (result == 1 && session->run_mode != mode_minimal)
                result = ob_build_instance_image(session, group, record->header->class_id) == 0;
            if (!session->runtime_flag) result = 1;
        }
    }
    return result;
}

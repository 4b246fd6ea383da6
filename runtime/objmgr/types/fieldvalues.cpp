// What is known of fields beside their names: initial values, and the functions behind indirect attributes.
#include <algorithm>

#include "fieldlist.h"
#include "objmgr/objects.h"
#include "objmgr/tracecategories.h"
#include "systemtypes/database.h"
#include "systemtypes/drawing.h"
#include "tables/constantscope.h"
#include "values/convert.h"

using namespace objmgr;

namespace {

constexpr std::uint32_t usual_functions = 5;

ob_lookup_entry* entry_of(COB_THIS* session, ob_group* group, ob_class_id class_id, std::uint16_t entry) {
    ob_looksym* fields = ob_get_field_symtab(session, group, class_id);
    return fields ? fields->entry(entry) : nullptr;
}

class info_writer {
  public:
    info_writer(COB_THIS* session, const class_place& asked) : session_(session), asked_(asked) {}

    ob_field_info write(const class_field& field) const {
        const ob_lookup_entry& first = *field.entry;
        ob_field_info info{};
        info.name = field.name();
        info.initial = field.initial();
        info.declaring_group = field.last_group->id;
        info.asked_group = asked_.group->id;
        info.asked_class = asked_.id;
        if (first.value.is_array() && first.data_offset != no_offset)
            info.bounds = reinterpret_cast<const ob_arraydef*>(field.table->pool->item(first.data_offset));
        info.access = first.value.flags >> field_flag::access_shift;
        info.read_access = first.attributes >> 4 & 3;
        info.write_access = first.attributes >> 6 & 3;
        if (field.last_table != &asked_.record()->fields) info.flags |= field_is_inherited;
        if (field.last_group == session_->system_typedef_group) info.flags |= field_is_of_system_class;
        if (first.attributes & field_attribute::indirect)
            write_functions(field, info);
        else
            write_value(field, info);
        return info;
    }

  private:
    void write_functions(const class_field& field, ob_field_info& info) const {
        auto* items = reinterpret_cast<const ob_indattr_item*>(
            field.last_table->pool->item(field.last_entry->value.as_ulong()));
        for (std::uint32_t i = 0; i < usual_functions; ++i)
            if (items[i].first != no_offset)
                info.functions[i] = field.last_group->types->name_pool->text(items[i].first);
        info.initial.bits = 0;
        info.flags |= field_is_indirect;
        if (info.functions[0]) info.flags |= field_can_be_written;
        if (info.functions[1]) info.flags |= field_can_be_read;
    }

    void write_value(const class_field& field, ob_field_info& info) const {
        if (!info.initial.is_array()) ot_resolve_const_ptr(session_, field.last_group, &info.initial);
        bool is_constant = field.entry->attributes & field_attribute::constant;
        info.flags |= field_can_be_read | (is_constant ? field_is_constant : field_can_be_written);
    }

    COB_THIS* session_;
    class_place asked_;
};

}  // namespace

ob_field_info* ob_get_type_field_info(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                      std::uint32_t* count, std::uint32_t* status,
                                      std::uint32_t instance_mode) {
    shr::trace_scope trace(session->trace, trace::general, "ob_type_field_info");
    *count = 0;
    *status = field_class_missing;
    class_place place{group, class_id};
    if (resolve(session, place) != 1) return nullptr;
    field_list list =
        collect_fields(session, place, instance_mode ? fields_wanted::numbered : fields_wanted::all);
    *status = list.status;
    if (list.status != field_ok || list.fields.empty()) return nullptr;
    auto* infos = static_cast<ob_field_info*>(
        shr_heap_alloc(session->heap, list.fields.size() * sizeof(ob_field_info), 0));
    if (!infos) return nullptr;
    info_writer writer(session, place);
    for (const class_field& field : list.fields) new (infos + (*count)++) ob_field_info(writer.write(field));
    return infos;
}

std::vector<ob_field_info> objmgr::fields_of(COB_THIS* session, const OB_RUNTIME_CLASS& its_class,
                                             bool only_numbered) {
    std::uint32_t count, status;
    const shr::heap_owner fields(
        session->heap,
        ob_get_type_field_info(session, its_class.group, its_class.class_id, &count, &status, only_numbered));
    return {fields.get(), fields.get() + count};
}

void ob_set_field_init_value(COB_THIS* session, ob_group* group, ob_class_id class_id, std::uint16_t entry,
                             std::uint32_t constant) {
    ob_lookup_entry* field = entry_of(session, group, class_id, entry);
    if (!field) return;
    field->value.bits = constant;
    field->value.flags &= ~(value_flag::storage | value_flag::null);
    field->value.flags |= value_word::constant | value_flag::declared | field_flag::instance_variable;
}

value_record* ob_get_field_init_value(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                      std::uint16_t entry) {
    ob_lookup_entry* field = entry_of(session, group, class_id, entry);
    return field ? &field->value : nullptr;
}

ob_flag ob_convert_fields_to_const(COB_THIS* session, ob_group* group, ob_class_id class_id) {
    class_place place{group, class_id};
    if (resolve(session, place) != 1) return 0;
    constant_scope scope(session, place.group);
    return move_to_constants(session, place.group, place.record()->fields);
}

std::uint32_t ob_field_decl_indattr_funcs(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                          std::uint16_t entry, const ob_indattr_item* functions,
                                          std::uint32_t count) {
    ob_looksym* fields = ob_get_field_symtab(session, group, class_id);
    ob_lookup_entry* field = fields ? fields->entry(entry) : nullptr;
    if (!field) return no_offset;
    // Readers of the constant expect at least as many functions as there usually are.
    std::vector<ob_indattr_item> all(functions, functions + count);
    while (all.size() < usual_functions) all.push_back({no_offset, 0, 0, 0, 0});
    auto size = static_cast<std::uint32_t>(all.size() * sizeof(ob_indattr_item));
    std::uint32_t offset = ob_add_const_data(session, fields->pool, all.data(), conpool_attribute_functions,
                                             static_cast<std::uint32_t>(all.size()), size);
    if (offset != no_offset) field->value.bits = offset;
    return offset;
}

ob_flag ob_field_requires_update_notification(COB_THIS* session, ob_group* group, ob_class_id class_id,
                                              std::uint32_t field) {
    constexpr ob_class_id shown_classes[] = {system_type::application::id, system_type::graphicobject::id,
                                             system_type::graxis::id, system_type::grdispattr::id,
                                             system_type::transaction::id};
    if (class_id == no_class) return 0;
    bool is_system = is_system_class(class_id);
    class_place place{group, class_id};
    place.id = ob_get_ancestor_system_class(session, &place.group, class_id);
    const ob_class_entry* record = place.record();
    if (!record || !record->ext || field >= record->ext->image_length) return 0;
    auto is_shown = [&shown_classes](const class_place& each) {
        return std::find(std::begin(shown_classes), std::end(shown_classes), each.id) !=
               std::end(shown_classes);
    };
    return is_system || is_shown(place) || find_ancestor(session, place, is_shown);
}

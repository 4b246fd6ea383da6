// Builds the instance image of a class: the initial value of every field that its instances have, own and
// inherited.
//
// All sessions share the image, so it owns nothing in any session's heap. What does not fit in a value record
// is a constant of the class's own group. An array without initial items is a constant with its bounds alone:
// each instance gets items of its own. Constants of the last image, or of the stored group, are used again,
// so a group grows only when its ancestors have changed since it was compiled.
#include <cstring>
#include <ctime>

#include "fieldlist.h"
#include "objmgr/objects.h"
#include "objmgr/tracecategories.h"
#include "tables/constantscope.h"
#include "tables/create.h"
#include "values/arrays.h"
#include "values/convert.h"

using namespace objmgr;

namespace {

enum build_result : std::uint32_t { built = 0, constant_refused = 1, not_built = 2 };

const value_record no_value{};

bool is_statement(const value_record& value) {
    return value.type == type_cursor || value.type == type_dbproc;
}

class image_builder {
  public:
    image_builder(COB_THIS* session, ob_group* group) : session_(session), group_(group) {}

    // Makes the initial value of a field, whose value in the last image was `old`. Returns false, with an
    // empty value, when a constant could not be stored.
    bool make(const class_field& field, const value_record& old, value_record& value) {
        value = field.initial();
        bool is_constant = value.kind() == storage_kind::constant;
        if (is_constant && field.last_group == group_) return true;
        bool stored = true;
        if (value.is_array())
            stored = make_array(field, old, value);
        else if (is_constant && is_statement(value))
            stored = make_statement(field.last_group, old, value);
        else if (value.bits)
            stored = make_scalar(field.last_group, old, value);
        if (!stored) clear(value);
        return stored;
    }

  private:
    static void clear(value_record& value) {
        value.bits = 0;
        value.flags = (value.flags & ~value_flag::storage) | (value_word::heap & value_flag::storage);
    }
    static void refer(value_record& value, std::uint64_t reference) {
        value.bits = reference;
        value.flags = (value.flags & ~value_flag::storage) | value_word::constant;
    }
    static bool was_constant(const value_record& old, const value_record& value) {
        return old.kind() == storage_kind::constant && old.type == value.type &&
               old.is_array() == value.is_array();
    }

    bool make_scalar(ob_group* source, const value_record& old, value_record& value) {
        if (value.kind() == storage_kind::constant) ot_resolve_const_ptr(session_, source, &value);
        if (value.kind() != storage_kind::heap || !value.bits) return true;
        if (is_class_type(value.type)) {
            value.bits = 0;
            return true;
        }
        std::uint32_t size = ot_value_cell_size(session_, &value, source);
        if (was_constant(old, value) && group_->pool->holds(old.as_ulong(), size) &&
            std::memcmp(group_->pool->item(old.as_ulong()), value.pointer<void>(), size) == 0) {
            refer(value, old.bits);
            return true;
        }
        std::uint32_t stored;
        ot_set_value_const_ref(session_, &value, &stored);
        return stored;
    }

    // A cursor's data stays in the group that declares it. The constant here names a global symbol, which
    // leads to that group, and the constant there.
    bool make_statement(ob_group* source, const value_record& old, value_record& value) {
        struct {
            std::uint32_t symbol, reference;
        } foreign;
        if (was_constant(old, value) && group_->pool->holds(old.as_ulong(), sizeof foreign)) {
            std::memcpy(&foreign, group_->pool->item(old.as_ulong()), sizeof foreign);
            if (foreign.reference == value.as_ulong() &&
                objmgr::group_of_symbol(session_, group_, foreign.symbol) == source) {
                value = old;
                return true;
            }
        }
        std::uint32_t stored;
        ot_store_class_ref_as_const(session_, &value, source->id, &stored);
        return stored;
    }

    bool make_array(const class_field& field, const value_record& old, value_record& value) {
        if (value.kind() == storage_kind::heap && value.bits) {
            ob_array* copy = ot_copy_array(session_, value.pointer<ob_array>());
            if (!copy) return false;
            value.set_pointer(copy);
            if (ob_store_array_as_const(session_, group_, &value) == 1) return true;
            ob_free_array(session_, copy);
            return false;
        }
        const ob_array_constant* last =
            was_constant(old, value) ? group_->pool->array(old.as_ulong()) : nullptr;
        std::vector<std::byte> constant;
        bool whole = value.kind() == storage_kind::constant ? copy_array(field, last, value, constant)
                                                            : describe_array(field, value.type, constant);
        if (!whole) return false;
        // The pool may have moved.
        last = last ? group_->pool->array(old.as_ulong()) : nullptr;
        if (last && last->size() == constant.size() &&
            std::memcmp(last, constant.data(), constant.size()) == 0) {
            refer(value, old.bits);
            return true;
        }
        std::uint32_t place = ob_add_const_data(session_, group_->pool, constant.data(), conpool_array, 1,
                                                static_cast<std::uint32_t>(constant.size()));
        refer(value, place | group_pool_reference);
        return place != no_offset;
    }

    // Describes an array by its bounds, without items. The constant names no group, since group ids differ
    // between sessions.
    static bool describe_array(const class_field& field, std::uint16_t type,
                               std::vector<std::byte>& constant) {
        const ob_arraydef unbounded{};
        const ob_arraydef* definition =
            field.entry->data_offset == no_offset
                ? &unbounded
                : reinterpret_cast<const ob_arraydef*>(field.table->pool->item(field.entry->data_offset));
        bool is_bounded = definition->kind() != 0;
        ob_array_constant head{};
        head.item_group = no_index;
        head.item_type = type;
        head.shape = !is_bounded;
        head.item_flags = definition->item_flags;
        head.item_size = sizeof(value_record);
        head.dimensions = is_bounded ? static_cast<std::uint16_t>(definition->dimensions()) : 1;
        constant.resize(head.size());
        std::memcpy(constant.data(), &head, sizeof head);
        if (is_bounded)
            std::memcpy(constant.data() + sizeof head, definition->bounds,
                        head.dimensions * sizeof(ob_array_bound));
        return true;
    }

    // Copies the constant of an array with items, which may be constants themselves.
    bool copy_array(const class_field& field, const ob_array_constant* last, const value_record& value,
                    std::vector<std::byte>& constant) {
        const ob_array_constant* source = field.last_group->pool->array(value.as_ulong());
        if (!source) return false;
        auto* bytes = reinterpret_cast<const std::byte*>(source);
        constant.assign(bytes, bytes + source->size());
        auto* head = reinterpret_cast<ob_array_constant*>(constant.data());
        head->item_type = value.type;
        head->item_group = no_index;
        std::vector<value_record> old_items;
        if (last && last->count == head->count && last->dimensions == head->dimensions)
            old_items.assign(last->items(), last->items() + last->count);
        auto* items = const_cast<value_record*>(head->items());
        for (std::uint32_t i = 0; i < head->count; ++i) {
            if (is_class_type(items[i].type)) items[i].type = value.type;
            if (items[i].kind() == storage_kind::constant &&
                !make_scalar(field.last_group, old_items.empty() ? no_value : old_items[i], items[i]))
                return false;
        }
        return true;
    }

    COB_THIS* session_;
    ob_group* group_;
};

void trace_field(COB_THIS* session, const class_place& place, std::uint32_t number,
                 const class_field& field) {
    if (!trace_active(session)) return;
    trace_line(session, trace::image_fields, "0x%x: %s, class: %s (0x%x)\n", number, field.name(),
               ot_get_class_name(session, place.group, field.type), std::uint32_t{field.type});
}

// Sets the image of the class and of its future instances.
void enter_image(COB_THIS* session, ob_class_entry* record, value_record* image, std::uint32_t count) {
    value_record* old = record->instance_image;
    std::uint32_t old_count = record->ext->image_length;
    bool same = old && image && count == old_count && std::memcmp(old, image, count * sizeof *old) == 0;
    if (same) std::swap(image, old);
    record->instance_image = image;
    record->ext->image_length = static_cast<std::uint16_t>(count);
    if (OB_RUNTIME_CLASS* runtime_class = record->runtime_class.load()) {
        runtime_class->set_image(image, count);
        std::atomic_ref(runtime_class->image_time).store(std::time(nullptr), std::memory_order_relaxed);
    }
    free_block(session, old);
}

}  // namespace

std::uint32_t ob_build_instance_image(COB_THIS* session, ob_group* group, ob_class_id class_id) {
    class_place place{group, class_id};
    if (resolve(session, place) != 1) return not_built;
    ob_class_entry* record = place.record();
    field_list list = collect_fields(session, place, fields_wanted::numbered);
    if (list.status != field_ok) return list.status;
    trace_line(session, trace::images, "In ob_build_instance_image, Group: %s (%d), Class: %s (0x%x)\n",
               place.group->name(), std::uint32_t{place.group->id}, place.name(), std::uint32_t{place.id});

    auto count = static_cast<std::uint32_t>(list.fields.size());
    if (count >= no_index) return not_built;
    value_record* image = count ? create_array<value_record>(session, count, place.group->subpool) : nullptr;
    if (count && !image) return not_built;
    trace_line(session, trace::images, "    #fields: %d, parentgroupId: 0x%x, parentClass: 0x%x \n", count,
               std::uint32_t{no_index}, std::uint32_t{record->ext->ancestor});
    constant_scope scope(session, place.group);
    image_builder builder(session, place.group);
    std::uint32_t result = built;
    for (std::uint32_t i = 0; i < count; ++i) {
        bool was_there = record->instance_image && i < record->ext->image_length;
        if (!builder.make(list.fields[i], was_there ? record->instance_image[i] : no_value, image[i]))
            result = constant_refused;
        trace_field(session, place, i, list.fields[i]);
    }
    enter_image(session, record, image, count);
    record->ext->first_user_field = static_cast<std::uint16_t>(list.from_system_classes);
    return result;
}

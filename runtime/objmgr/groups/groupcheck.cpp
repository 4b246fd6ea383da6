#include <vector>

#include "groupformat.h"
#include "objmgr/fields.h"
#include "objmgr/prototypes.h"
#include "objmgr/variables.h"
#include "types/typeslots.h"

namespace objmgr {

namespace {

bool is_name(const ob_conpool* pool, std::uint32_t offset) {
    return offset == no_offset || pool->holds_text(offset);
}

bool is_known_type(std::uint16_t type) { return is_class_type(type) || type < simple_type_count; }

// Whether no chain of indexes runs in a circle. Each step is the next index; one beyond the last ends the
// chain.
bool all_ways_end(const std::vector<std::uint32_t>& steps) {
    std::vector<std::uint32_t> walked(steps.size());  // for each index the walk that came through it, from 1
    for (std::uint32_t start = 0; start < steps.size(); ++start) {
        std::uint32_t place = start;
        for (; place < steps.size() && !walked[place]; place = steps[place]) walked[place] = start + 1;
        if (place < steps.size() && walked[place] == start + 1) return false;
    }
    return true;
}

class group_check {
  public:
    explicit group_check(ob_group* group) : group_(group), types_(group->types) {}

    bool is_sound() {
        if (!check_global_symbols(group_) ||
            !constants_fit(group_->shared_variables, group_->pool, nullptr) || !has_sound_type_names())
            return false;
        for (ob_class_entry* record : *types_->descriptors) {
            if (!record->header->is_in_use()) continue;
            if (!types_->type_names.entry(class_index(record->header->class_id))) return false;
            if (record->ext && !is_sound_class(record)) return false;
            if (record->enum_items && !is_sound_enumeration(record)) return false;
        }
        return has_rooted_types();
    }

  private:
    bool has_sound_type_names() const {
        for (std::uint32_t i = 0; const ob_lookup_entry* entry = types_->type_names.entry(i); ++i) {
            bool is_indirect = entry->reference_kind() == 1;
            std::uint32_t count = is_indirect ? group_->symbols->count : types_->descriptors->used;
            if (entry->is_declared() && entry->value.as_uint() >= count) return false;
        }
        return true;
    }

    bool is_sound_enumeration(const ob_class_entry* record) const {
        const ob_enum_item* items = record->enum_items;
        return std::all_of(items, items + record->header->item_count, [&](const ob_enum_item& item) {
            return types_->enum_item_names.pool->holds_text(item.name_offset);
        });
    }

    bool is_sound_class(ob_class_entry* record) const {
        const ob_class_ext& ext = *record->ext;
        auto names_slot = [&](const auto& item) { return item.slot < ext.vtable_count; };
        auto names_prototype = [&](const ob_vtable_override& own) {
            return names_slot(own) && own.prototype < ext.prototype_count;
        };
        for (std::uint32_t i = 0; i < ext.prototype_count; ++i)
            if (!is_sound_prototype(record, record->prototypes[i])) return false;
        if (!std::all_of(record->event_table, record->event_table + ext.event_table_count, names_slot) ||
            !std::all_of(record->vtable_overrides, record->vtable_overrides + ext.override_count,
                         names_prototype) ||
            !has_sound_values(record) || !constants_fit(*record->routines, group_->pool))
            return false;
        drop_idle_links(record);
        count_prototypes(record);
        return true;
    }

    bool is_sound_prototype(const ob_class_entry* record, ob_prototype& prototype) const {
        const ob_conpool* names = types_->name_pool;
        if (!names->holds_text(prototype.name) || !is_name(names, prototype.alias) ||
            !types_->prototype_pool->holds_text(prototype.signature) || !is_known_type(prototype.return_type))
            return false;
        bool is_external = prototype.kind() == routine_external || prototype.kind() == routine_system ||
                           prototype.kind() == routine_extension;
        if (is_external && !is_name(names, prototype.external_name)) return false;
        if (prototype.throws_count() &&
            !names->holds(prototype.throws, prototype.throws_count() * sizeof(std::uint16_t)))
            return false;
        unset_unless(prototype.slot, prototype.slot < record->ext->vtable_count);
        unset_unless(prototype.module_index, record->prototype_names.entry(prototype.module_index));
        unset_unless(prototype.routine_id,
                     (prototype.routine_id & ~inherited_routine) < record->routines->count);
        return has_sound_arguments(prototype);
    }

    bool has_sound_arguments(const ob_prototype& prototype) const {
        std::uint32_t count = prototype.argument_count();
        if (count == 0) return true;
        if (!types_->prototype_pool->holds(prototype.arguments, count * sizeof(ob_prototype_argument)))
            return false;
        auto* arguments =
            reinterpret_cast<const ob_prototype_argument*>(types_->prototype_pool->item(prototype.arguments));
        return std::all_of(arguments, arguments + count, [&](const ob_prototype_argument& argument) {
            return is_name(types_->name_pool, argument.name) && is_known_type(argument.type);
        });
    }

    static void unset_unless(std::uint16_t& index, bool leads_somewhere) {
        if (!leads_somewhere) index = no_index;
    }

    bool has_sound_values(const ob_class_entry* record) const {
        const value_record* image = record->instance_image;
        for (std::uint32_t i = 0; const ob_lookup_entry* field = record->fields.entry(i); ++i)
            if (field->attributes & field_attribute::indirect && !has_sound_functions(record->fields, *field))
                return false;
        return constants_fit(record->fields, group_->pool, nullptr) &&
               std::all_of(image, image + record->ext->image_length, [&](const value_record& value) {
                   return constant_fits(value, group_->pool, nullptr);
               });
    }

    // Checks an indirect field: five records of 16 bytes, each beginning with the name of a function.
    bool has_sound_functions(const ob_looksym& fields, const ob_lookup_entry& field) const {
        constexpr std::uint32_t functions = 5;
        if (!field.is_declared()) return true;
        if (!fields.pool->holds(field.value.as_ulong(), functions * sizeof(ob_indattr_item))) return false;
        auto* items = reinterpret_cast<const ob_indattr_item*>(fields.pool->item(field.value.as_ulong()));
        return std::all_of(items, items + functions, [&](const ob_indattr_item& item) {
            return is_name(types_->name_pool, item.first);
        });
    }

    // Unsets routine keys and names whose prototype is gone, as deleted prototypes leave them behind.
    void drop_idle_links(const ob_class_entry* record) const {
        for (std::uint32_t i = 0; i < record->routines->count; ++i) {
            ob_routine_header* header = record->routines->routines[i].header;
            unset_unless(header->key, header->key < record->ext->prototype_count);
        }
        for (std::uint32_t i = 0; ob_lookup_entry* entry = record->prototype_names.entry(i); ++i) {
            std::uint32_t count = kind_of_routine(*entry) == routine_global_reference
                                      ? group_->symbols->count
                                      : record->ext->prototype_count;
            if (entry->value.as_uint() >= count) ob_lookup_undeclare(record->prototype_names.names, i);
        }
    }

    // Whether no chain of ancestors or enclosing classes leads back to its beginning. Chains through other
    // groups can't be checked here.
    bool has_rooted_types() const {
        std::uint32_t count = types_->type_names.names ? types_->type_names.names->count : 0;
        std::vector<std::uint32_t> ancestors(count, count), enclosing(count, count);
        for (std::uint32_t i = 0; i < count; ++i) {
            const ob_class_entry* record = record_of(types_, *types_->type_names.entry(i));
            if (!record) continue;
            auto step = [&](ob_class_id to) {
                bool is_here = to != no_class && to >> 14 == record->header->class_id >> 14;
                return is_here ? class_index(to) : count;
            };
            if (record->header->kind() == kind_inherited) {
                ancestors[i] = step(record->header->inherited_through);
            } else if (record->ext) {
                ancestors[i] = step(record->ext->ancestor);
                enclosing[i] = step(record->ext->outer_class);
            }
        }
        return all_ways_end(ancestors) && all_ways_end(enclosing);
    }

    ob_group* group_;
    ob_typedef* types_;
};

}  // namespace

bool check_global_symbols(const ob_group* group) {
    return group->pool->holds_text(group->name_offset) && group->symbols->names_lie_in(*group->pool);
}

bool check_group(ob_group* group) { return group_check(group).is_sound(); }

}  // namespace objmgr

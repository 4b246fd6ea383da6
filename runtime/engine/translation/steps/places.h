// The kinds of places that steps read and write (placesteps.h), a structure for each.
//
// find() returns the record at the place, or null when it isn't found at once. The step then ends with
// missing() if it reads, or with lacking() if it writes. These may make the place available and run the step
// again, or leave the instruction to the exact loop. group() returns the group that names the value's class.
#pragma once

#include "objmgr/plainvalues.h"
#include "placesteps.h"
#include "steps.h"

namespace engine::places {

struct any_place {
    static constexpr std::uint16_t lvalue_flags = expr_stack_slot::holds_address;
    // Whether operands of calling routines may share the data at the place.
    static constexpr bool is_public = true;

    static std::uint16_t group(const rt_instruction* ip, frame*) { return static_cast<std::uint16_t>(ip->b); }
    static void take_null(const rt_instruction*, frame*, value_record& record, std::uint16_t flags) {
        if ((record.flags ^ flags) & value_flag::null) [[unlikely]]
            engine::take_null(record, flags);
    }
    static position lacking(COB_THIS* session, const rt_instruction* ip, frame* at) {
        return bail_out(session, ip, at);
    }
    static position missing(COB_THIS* session, const rt_instruction* ip, frame* at) {
        return bail_out(session, ip, at);
    }
};

struct variable : any_place {
    static constexpr bool is_public = false;
    static value_record* find(const rt_instruction* ip, frame* at) { return &slot(at, ip->a).value; }
};

struct fixed : any_place {
    static value_record* find(const rt_instruction* ip, frame*) {
        return static_cast<value_record*>(ip->data);
    }
};

struct address : any_place {
    static value_record* find(const rt_instruction* ip, frame* at) {
        const expr_stack_slot& lvalue = slot(at, ip->a);
        return lvalue.flags & expr_stack_slot::holds_address ? lvalue.value.pointer<value_record>() : nullptr;
    }
};

// Returns null when the object belongs to another session or has no such field.
inline value_record* field_of(const OB_OBJECT* object, std::uint32_t distance) {
    if (!object || !object->runtime_class) return nullptr;
    std::uint32_t end = static_cast<const OB_OBJECT_WITH_FIELDS*>(object)->field_count * sizeof(value_record);
    auto* first = reinterpret_cast<std::byte*>(object->fields);
    return distance < end ? reinterpret_cast<value_record*>(first + distance) : nullptr;
}

// Returns the field or item that the packet refers to. Null when it is not there. If it `changes`, also null
// when that must be passed on, such as to a window, and for a field that is declared as any.
value_record* in_object(const ot_refpak& packet, bool changes);

template <bool changes>
struct referent : any_place {
    [[gnu::always_inline]] static value_record* find(const rt_instruction* ip, frame* at) {
        const value_record& carrier = slot(at, ip->a).value;
        if (!carrier.is_packet() || !carrier.bits) return nullptr;
        const auto* packet = carrier.pointer<ot_refpak>();
        return packet->kind == refpak_variable ? static_cast<value_record*>(packet->target)
                                               : in_object(*packet, changes);
    }
    static std::uint16_t group(const rt_instruction* ip, frame* at) {
        return slot(at, ip->a).value.pointer<ot_refpak>()->class_group;
    }
};

struct field : any_place {
    static OB_OBJECT* object(const rt_instruction* ip, frame* at) {
        return slot(at, ip->a).value.pointer<OB_OBJECT>();
    }
    static value_record* find(const rt_instruction* ip, frame* at) { return field_of(object(ip, at), ip->b); }
    static std::uint16_t group(const rt_instruction* ip, frame* at) {
        return object(ip, at)->runtime_class->group->id;
    }
};

struct own_field : any_place {
    static value_record* find(const rt_instruction* ip, frame* at) {
        if (!at->object) return nullptr;
        return reinterpret_cast<value_record*>(reinterpret_cast<std::byte*>(at->object->fields) + ip->b);
    }
    static std::uint16_t group(const rt_instruction*, frame* at) {
        return at->object->runtime_class->group->id;
    }
};

// Notes the object's class in the instruction. False when the object has no such field, or when changes of
// the field must be passed on, such as to a window. `takes_any`: whether it has to be a field of type any.
bool learn_class(const rt_instruction* ip, const OB_OBJECT* object, bool takes_any);

// A field of an object whose class the instruction has noted, and whose changes need not be passed on.
template <typename Holder, bool takes_any = false>
struct plain_field_of : Holder {
    static value_record* find(const rt_instruction* ip, frame* at) {
        const OB_OBJECT* its = Holder::object(ip, at);
        return its && its->runtime_class == ip->data ? field_of(its, ip->b) : nullptr;
    }
    // Notes the class, and runs the step again.
    static position lacking(COB_THIS* session, const rt_instruction* ip, frame* at) {
        if (!learn_class(ip, Holder::object(ip, at), takes_any)) return bail_out(session, ip, at);
        NEXT(ip, at);
    }
    static position missing(COB_THIS* session, const rt_instruction* ip, frame* at) {
        return lacking(session, ip, at);
    }
};
using plain_field = plain_field_of<field>;

// A field that was an operand when other code ran, which made a packet of it. The packet has the object.
struct packed_field : field {
    static OB_OBJECT* object(const rt_instruction* ip, frame* at) {
        const auto* packet = slot(at, ip->a).value.pointer<ot_refpak>();
        return packet ? static_cast<OB_OBJECT*>(packet->target) : nullptr;
    }
    static std::uint16_t group(const rt_instruction* ip, frame* at) {
        return object(ip, at)->runtime_class->group->id;
    }
};

template <item_kind kind, null_form subscript, array_source source = array_source::slot>
struct item : any_place {
    static constexpr std::uint16_t lvalue_flags = expr_stack_slot::holds_address | expr_stack_slot::item;

    [[gnu::always_inline]] static const value_record* holder(const rt_instruction* ip, frame* at) {
        if constexpr (source == array_source::slot)
            return &slot(at, ip->a).value;
        else if constexpr (source == array_source::referent)
            return referent<false>::find(ip, at);
        else if constexpr (source == array_source::field)
            return field_of(slot(at, ip->a).value.pointer<OB_OBJECT>(), static_cast<std::uint32_t>(ip->bits));
        else
            return at->object ? reinterpret_cast<const value_record*>(
                                    reinterpret_cast<const std::byte*>(at->object->fields) + ip->a)
                              : nullptr;
    }
    [[gnu::always_inline]] static ob_array* array(const rt_instruction* ip, frame* at) {
        const value_record* held = holder(ip, at);
        if (source != array_source::slot && !held) return nullptr;
        std::uint16_t flags = held->flags;
        if constexpr (subscript == nullable) flags |= slot(at, ip->b).value.flags;
        return flags & value_flag::null ? nullptr : held->pointer<ob_array>();
    }
    static std::uint32_t index(const rt_instruction* ip, frame* at) {
        return slot(at, ip->b).value.as_ulong() - (kind != item_kind::positioned);
    }
    [[gnu::always_inline]] static value_record* find(const rt_instruction* ip, frame* at) {
        const ob_array* items = array(ip, at);
        if (!items || (kind == item_kind::unbounded && items->shape != ob_array::unbounded)) return nullptr;
        const ob_dynarray* elements = items->elements();
        std::uint32_t i = index(ip, at);
        if (i >= (kind == item_kind::unbounded ? elements->used : items->count)) return nullptr;
        value_record* found = kind == item_kind::unbounded ? elements->at(i) : items->items + i;
        if (!found) __builtin_unreachable();
        return found;
    }
    static std::uint16_t group(const rt_instruction* ip, frame* at) {
        return holder(ip, at)->template pointer<ob_array>()->item_group;
    }
    // Takes the flags from the array: all its items have the same but for the null bit, and reading the
    // item's own would mean to wait for memory.
    static void take_null(const rt_instruction* ip, frame* at, value_record& record, std::uint16_t flags) {
        constexpr std::uint32_t varying = value_flag::null | value_flag::declared;
        std::uint32_t word;
        std::memcpy(&word, &holder(ip, at)->template pointer<ob_array>()->item_flags, sizeof word);
        word = (word & ~varying) | (flags & value_flag::null);
        std::memcpy(&record.flags, &word, sizeof word);
    }
    // Makes the next item of an array as a copy of `given`. False when the subscript is not that of the next
    // item.
    [[gnu::noinline]] static bool append(const rt_instruction* ip, frame* at, const value_record& given) {
        ob_array* items = array(ip, at);
        return kind == item_kind::unbounded && items && items->is_unbounded() &&
               values::append_copy(*items, index(ip, at), given);
    }
    // Makes the next item of an array. Null when the subscript is not that of the next item.
    template <auto* append>
    [[gnu::noinline]] static value_record* next(const rt_instruction* ip, frame* at) {
        ob_array* items = array(ip, at);
        const bool may_grow = kind == item_kind::unbounded && items && items->is_unbounded();
        return may_grow ? append(*items, index(ip, at)) : nullptr;
    }
    // An array that lends its items to a called routine has none. Takes them back, and runs the step again.
    [[gnu::noinline]] static position missing(COB_THIS* session, const rt_instruction* ip, frame* at) {
        ob_array* items = array(ip, at);
        if (!items || !items->is_lending() || !values::end_lending(*items)) return bail_out(session, ip, at);
        NEXT(ip, at);
    }
    // Makes all items up to the subscript, and runs the step again.
    [[gnu::noinline]] static position lacking(COB_THIS* session, const rt_instruction* ip, frame* at) {
        ob_array* items = array(ip, at);
        const bool may_grow = kind == item_kind::unbounded && items && items->is_unbounded();
        if (!may_grow || !objmgr::reach_item_quietly(items, index(ip, at))) return bail_out(session, ip, at);
        NEXT(ip, at);
    }
};

}  // namespace engine::places

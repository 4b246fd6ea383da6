// Storing values whose type is only known at run time, in variables of type any, and in others, converted.
#include "objmgr/objects.h"
#include "values/any.h"
#include "values/assign.h"
#include "values/convert.h"

namespace {

// Picks the values whose data has to be moved or copied when stored. Numbers and objects are left
// out: numbers are written anew into a cell of the target, and objects are shared through
// reference entries.
bool is_text_or_data(const value_record& value) {
    switch (value.type) {
        case type_string:
        case type_blob:
        case type_date:
        case type_time:
        case type_datetime: return true;
        default: return value.is_array();
    }
}

bool is_time(std::uint16_t type) { return type == type_date || type == type_time || type == type_datetime; }

// Returns the value with data of its own: the source's if the source owns it, else a copy.
value_record take(COB_THIS* session, value_record* source) {
    value_record taken = *source;
    // Such values are returned as they are and may still point to the source's data. A null array
    // isn't among them, as it can still have an array behind it.
    if (!is_text_or_data(*source) || (source->is_null() && !source->is_array())) return taken;
    // Data on the heap that isn't a reference is moved: the source's bits become 0, so freeing the
    // source later can't free what the target now has. Constants and references are duplicated
    // instead.
    if (source->kind() == storage_kind::heap && !source->reference_mode())
        source->bits = 0;
    else
        ot_duplicate_any(session, &taken);
    return taken;
}

std::uint16_t flags_in_any(const value_record& target, const value_record& value) {
    constexpr std::uint16_t own =
        value_flag::null | value_flag::detail | value_flag::storage | value_flag::array;
    // The target keeps the flags that belong to the variable, while null, detail, storage and
    // array come from the value.
    std::uint16_t flags = (target.flags & values::kept_flags) | (value.flags & own);
    if (value.is_array()) return flags;
    // A single decimal gets all detail bits set and a single blob gets none, whatever the source
    // had. Arrays returned above keep the value's detail.
    if (value.type == type_decimal) flags |= value_flag::detail;
    if (value.type == type_blob) flags &= ~value_flag::detail;
    return flags;
}

template <typename Store>
void store_number_of(const value_record& source, Store store) {
    // Turns the type number known at run time into a type tag, so that the store function can use
    // it as a template argument.
    numbers::visit(source.type, [&](auto type) {
        store(type);
        return 0;
    });
}

// Frees what the source still owns, except for its hold of an object.
void used_up(COB_THIS* session, value_record* source) {
    // Data already moved by take left the source with bits of 0. An object hold is skipped because
    // it is tied to the source's own reference entry.
    if (!holds_object(*source) && source->kind() == storage_kind::heap) ot_free_out_node(session, source);
}

std::uint32_t take_packet(COB_THIS* session, value_record* target, const value_record& source) {
    constexpr std::uint16_t how = value_flag::reference_mode | value_flag::storage;
    // The old value is copied first and let go last, once the target holds the packet. The target
    // keeps its type and its other flags; only null, storage and reference mode change.
    value_record old = *target;
    target->bits = source.bits;
    target->flags = (old.flags & ~(how | value_flag::null)) | (source.flags & how);
    values::let_go(session, target, old);
    return 1;
}

// Stores a text in an array of chars, which keeps its bounds if it has any.
bool store_text_in_chars(COB_THIS* session, value_record* target, value_record* source) {
    if (target->type != type_char || (source->type != type_string && source->type != type_char)) return false;
    // A single char is made into a text of one unit with a closing zero, so both kinds of source
    // take the same path below.
    const char16_t one_char[] = {source->as_uint(), 0};
    const char16_t* text = source->type == type_char ? one_char : ot_get_string_value(session, source);
    const ob_array* old = target->kind() == storage_kind::heap ? target->pointer<ob_array>() : nullptr;
    value_record array{};
    // Only a one-dimensional bounded array passes on its bounds; several dimensions or no array at
    // all lead to the other call.
    if (old && !old->is_unbounded() && old->dimensions == 1)
        ot_create_bounded_chararray_from_string(session, text, old->bounds(), &array);
    else
        ot_create_chararray_from_string(session, text, &array);
    // Without a result the target is left untouched and the store counts as failed.
    if (!array.bits) return false;
    ot_assign_lvalue_array(session, target, array.pointer<ob_array>(), 0);
    return true;
}

bool store_in_array(COB_THIS* session, value_record* target, value_record* source) {
    if (!source->is_array() && !source->is_null()) return store_text_in_chars(session, target, source);
    // A null that isn't an array becomes a made-up null record without data, so the call below
    // clears the target's array. A real array is moved or copied by take.
    value_record taken = source->is_array() ? take(session, source) : value_record{0, value_flag::null, 0};
    ot_assign_lvalue_array(session, target, taken.pointer<ob_array>(), taken.is_null());
    return true;
}

bool store_object(COB_THIS* session, value_record* target, const value_record& source,
                  std::uint16_t class_group, bool checks) {
    auto* object = source.pointer<OB_OBJECT>();
    // A null object passes unchecked, as it has no class to compare.
    if (checks && object && !values::check_class(session, *target, object, class_group)) return false;
    ot_assign_lvalue_obinst(session, target, object, 0);
    return true;
}

// The source is not null. Neither value is an array, and the target is no number.
bool store_other(COB_THIS* session, value_record* target, value_record* source) {
    // Tries the pairs of types that need no number conversion. New texts, times and blobs are made
    // or taken first and then handed to the target, which owns them from then on.
    if (target->type == type_string && (source->type == type_string || source->type == type_char)) {
        // A char becomes a new text, while a string's text is moved or copied. If either yields
        // nothing, the target is stored as null.
        void* text = source->type == type_char ? ot_get_string_from_char(session, source->as_uint())
                                               : take(session, source).pointer<void>();
        values::store_cell(session, target, text, !text);
    } else if (target->type == type_char && source->type == type_string) {
        *target = {ot_get_char_value(session, source), target->flags, type_char};
    } else if (is_time(target->type) && is_time(source->type)) {
        void* time = take(session, source).pointer<void>();
        // Dates, times and datetimes are exchanged without conversion: the data moves over and the
        // target keeps its own type.
        values::store_cell(session, target, time, !time);
    } else if (target->type == type_blob && source->type == type_blob) {
        ot_assign_lvalue_blob(session, target, take(session, source).pointer<ob_blob>(), 0);
    } else if (target->kind() == storage_kind::inline16 && source->kind() == storage_kind::inline16) {
        target->bits = source->as_uint();
    } else if (target->type == source->type && source->kind() == storage_kind::constant) {
        // Constant data isn't copied; the target simply points to the same constant.
        target->bits = source->bits;
        target->set_kind(storage_kind::constant);
    } else {
        return false;
    }
    return true;
}

bool store_converted(COB_THIS* session, std::uint16_t class_group, value_record* target, value_record* source,
                     bool checks) {
    // The order matters: an array target handles null sources itself, and the number test further
    // down looks at the type alone, which for an array is that of its items.
    if (target->is_array()) return store_in_array(session, target, source);
    if (source->is_null()) {
        values::store_null(session, target);
        return true;
    }
    if (source->is_array()) {
        // The record of a new array may have its item type, but not yet the array flag.
        if (target->type != source->type || target->bits) return false;
        // The flag must be set first, since storing and clearing treat the record as an array only
        // by it.
        target->flags |= value_flag::array;
        return store_in_array(session, target, source);
    }
    if (ot_type_attr(target->type) == 1) {
        // The target's type is visited, not the source's, so the source is read as the declared
        // type: a long stored in a double variable is read as a double.
        store_number_of(*target, [&](auto type) {
            values::store_as_declared<type>(session, target, numbers::read_as<type>(session, *source), false);
        });
        return true;
    }
    bool stored = holds_object(*target) && holds_object(*source)
                      ? store_object(session, target, *source, class_group, checks)
                      : store_other(session, target, source);
    // Heap targets had their null flag settled by their own store, which may have ended in null
    // after a failure. Inline and constant targets still carry the old flag here.
    if (stored && target->kind() != storage_kind::heap) target->flags &= ~value_flag::null;
    return stored;
}

}  // namespace

void ot_assign_lvalue_any(COB_THIS* session, value_record* target, value_record* source,
                          std::uint16_t declared) {
    // This copy is what let_go releases at the end, as the target's type, flags and bits are all
    // overwritten before that.
    value_record old = *target;
    if (declared == type_any && values::is_number_in_cell(*source) && old.type == source->type &&
        old.flags & value_flag::takes_any && !old.is_array())
        return store_number_of(*source, [&](auto type) {
            // An any variable that already holds a number of the same type only gets a new value,
            // null included; its type and flags need no rebuilding.
            values::store_number<type>(session, target, numbers::get<type>(session, *source),
                                       source->is_null());
        });

    value_record value = take(session, source);
    target->flags = flags_in_any(*target, value) | (declared == type_any ? value_flag::takes_any : 0);
    target->type = declared == type_any ? value.type : declared;
    // A null that isn't an array must not keep a pointer to the source's data, but a null array
    // keeps its array.
    target->bits = value.is_null() && !value.is_array() ? 0 : value.bits;
    if (values::is_number_in_cell(value) && !value.is_null()) {
        // The bits copied above point to the source's cell. They are cleared so that the number
        // goes into a cell of the target's own and isn't written over the source's.
        target->bits = 0;
        store_number_of(value, [&](auto type) {
            values::store_number<type>(session, target, numbers::get<type>(session, value), false);
        });
    } else if (holds_object(value) && target->bits) {
        // The target holds this object already.
        if (holds_object(old) && old.bits == value.bits) return;
        // The new object gets its entry before the old value is let go. For the same object both
        // steps are skipped, since letting go would remove the one entry that the target needs.
        ob_add_reference_entry(value.pointer<OB_OBJECT>(), target, 1);
    }
    values::let_go(session, target, old);
}

std::uint32_t ot_set_lvalue(COB_THIS* session, std::uint16_t class_group, value_record* target,
                            value_record* source, std::uint32_t check_class) {
    // Packets are handed over as they are, ahead of any look at the declared type.
    if (source->is_packet()) return take_packet(session, target, *source);
    if (values::takes_any(*target))
        ot_assign_lvalue_any(session, target, source, type_any);
    else if (!store_converted(session, class_group, target, source, check_class))
        return 0;
    // The source is released only after a successful store. When 0 is returned, this step is
    // skipped and the caller still has the source to deal with.
    used_up(session, source);
    return 1;
}

/*
 * Reads and writes one value for an extension, whether it lies in its record or behind a
 * reference. Reads go through target(), which follows a reference; null from it means that there
 * is no value, so reads give null or zero and writes fail. Small values lie in the bits of the
 * record, while texts, decimals, objects and arrays are pointed to. The setters for cells and
 * arrays ask admit() about type and guard, copy what they were given and hand the copy to store(),
 * so the caller keeps its own data. set() copies from another place by choosing the setter that
 * suits the source.
 */
#include "place.h"

#include "objmgr/classes.h"
#include "objmgr/loader.h"
#include "objmgr/objects.h"
#include "objmgr/variables.h"
#include "shr/decimalparts.h"
#include "values/any.h"
#include "values/arrays.h"
#include "values/assign.h"
#include "values/convert.h"

namespace extension {

namespace {

bool is_reference(const value_record& value) { return value.is_packet(); }

std::uint16_t flags_of_inline(OVType type) {
    switch (type) {
        case type_long:
        case type_ulong: return value_word::inline32;
        case type_real: return value_word::real;
        // Types without a case count as 16-bit values, so only inline types may be passed.
        default: return value_word::inline16;
    }
}

void* copy_of(COB_THIS* session, OVType type, const void* data) {
    switch (type) {
        case type_double: return ob_dup_double(session, static_cast<const double*>(data));
        case type_longlong: return ob_dup_longlong(session, static_cast<const std::int64_t*>(data));
        case type_decimal: return ob_dup_dec(session, static_cast<const shr_dec*>(data));
        case type_string: return ob_dup_string(session, static_cast<const char16_t*>(data));
        case type_blob: return ob_dup_blob(session, static_cast<const ob_blob*>(data));
        // Every type without a case is read as a date or time, so callers may pass only types that
        // lie in cells.
        default: return ob_dup_time(session, static_cast<const shr_datetime*>(data));
    }
}

}  // namespace

value_record* place::target() const {
    return is_reference(*record_) ? objmgr::packet_target(session_, *record_->pointer<ot_refpak>()) : record_;
}

// A class id has a meaning only together with a group. A reference brings the group of its target
// along, which can differ from that of the record.
std::uint16_t place::class_group() const {
    return is_reference(*record_) ? record_->pointer<ot_refpak>()->class_group : group_id_;
}

bool place::is_null() const {
    const value_record* value = target();
    return !value || value->is_null();
}

bool place::is_read_only() const { return is_guarded_ || record_->reference_mode() == value_flag::read_only; }

std::uint64_t place::inline_bits() const {
    const value_record* value = target();
    // Zero also stands for null, so callers need is_null() to tell the two apart.
    if (!value || value->is_null() || value->is_array()) return 0;
    switch (value->kind()) {
        case storage_kind::inline16:
        case storage_kind::inline32:
        case storage_kind::inline64:
        case storage_kind::inline_real: return value->bits;
        default: return 0;
    }
}

void* place::cell(OVType type) const {
    value_record* value = target();
    // The type must match exactly, as the caller reads the memory as that type without a
    // conversion.
    if (!value || value->is_null() || value->is_array() || value->type != type) return nullptr;
    if (value->kind() == storage_kind::heap) return value->pointer<void>();
    if (value->kind() != storage_kind::constant) return nullptr;
    // A constant is copied into the record, unless the record is borrowed and can't own the copy.
    return value->reference_mode() ? ot_resolve_const_ptr(session_, find_group(session_, group_id_), value)
                                   : ot_copy_group_const_to_heap(session_, value, group_id_);
}

OB_OBJECT* place::object() const {
    const value_record* value = target();
    return value && !value->is_null() && holds_object(*value) ? value->pointer<OB_OBJECT>() : nullptr;
}

ob_array* place::array() const {
    const value_record* value = target();
    return value && value->is_array() ? value->pointer<ob_array>() : nullptr;
}

// The type is checked before the guard, so a wrong type for a guarded place gives ov_wrong_type,
// not ov_read_only. A place of type any takes every type, arrays included.
OVStatus place::admit(OVType type, bool is_array) const {
    const value_record* value = target();
    if (!value) return ov_failed;
    if (!values::takes_any(*value) && (value->type != type || value->is_array() != is_array))
        return ov_wrong_type;
    return is_guarded_ ? ov_read_only : ov_ok;
}

// Stores the value, and frees what the place doesn't take over.
OVStatus place::store(value_record given) {
    if (is_reference(*record_)) {
        values::assign_value(session_, record_->pointer<ot_refpak>(), given);
    } else if (!ot_set_lvalue(session_, group_id_, record_, &given, 0)) {
        // A refused object isn't freed, because set_object() may have passed the caller's own
        // object instead of a copy.
        if (!holds_object(given)) ot_free_out_node(session_, &given);
        return ov_wrong_type;
    }
    return ov_ok;
}

OVStatus place::set_inline(OVType type, std::uint64_t bits) {
    value_record* value = target();
    // An enumerated value is written as a long, and only its number changes: bits 0x500000001 set
    // to 3 become 0x500000003.
    if (type == type_long && value && values::is_enumerated(*value)) {
        // The upper half names the enumeration.
        value->bits = (value->bits & ~std::uint64_t{0xFFFFFFFF}) | static_cast<std::uint16_t>(bits);
        value->flags &= ~value_flag::null;
        return ov_ok;
    }
    OVStatus status = admit(type, false);
    if (status != ov_ok) return status;
    constexpr std::uint16_t special = value_flag::takes_any | value_flag::reference_mode;
    // Writing the bits directly is enough only if the record itself holds the value, has this type
    // already, and is neither of type any nor borrowed. Otherwise type and flags may have to
    // change too, which store() takes care of.
    if (value != record_ || value->type != type || value->flags & special)
        return store({bits, flags_of_inline(type), type});
    value->bits = bits;
    value->flags &= ~value_flag::null;
    return ov_ok;
}

OVStatus place::set_cell(OVType type, const void* data) {
    if (!data) return ov_null_argument;
    OVStatus status = admit(type, false);
    if (status != ov_ok) return status;
    if (type == type_decimal && !shr::is_decimal(*static_cast<const shr_dec*>(data))) return ov_wrong_type;
    // The extension may give back the pointer that it got from this very cell; then there is
    // nothing to copy.
    if (data == cell(type)) return ov_ok;
    void* copy = copy_of(session_, type, data);
    return copy ? store({reinterpret_cast<std::uint64_t>(copy), value_word::heap, type}) : ov_no_memory;
}

// Whether the class is that of the place, or descends from it.
bool place::takes_class(const value_record& value, std::uint16_t its_group, OVType its_class) const {
    auto group_naming = [&](OVType type, std::uint16_t group_id) {
        // System classes are looked up in the system group, whatever group the value comes from.
        return find_group(session_, is_system_class(type) ? session_->system_typedef_group_id : group_id);
    };
    ob_group *wanted = group_naming(value.type, class_group()), *group = group_naming(its_class, its_group);
    return (wanted == group && value.type == its_class) ||
           ob_compare_class_relation(session_, wanted, value.type, group, its_class) == 1;
}

OVStatus place::set_object(OB_OBJECT* object) {
    value_record* value = target();
    if (!value) return ov_failed;
    bool any = values::takes_any(*value);
    if (!any && !holds_object(*value)) return ov_wrong_type;
    ob_group* group = nullptr;
    OVType its_class = 0;
    if (object) {
        its_class = static_cast<OVType>(ob_get_obinst_class_id(session_, object, &group));
        if (!group || (!any && !takes_class(*value, group->id, its_class))) return ov_wrong_type;
    }
    // Comes after the type checks, so errors have the same precedence as in admit().
    if (is_guarded_) return ov_read_only;
    if (!object) return set_null();
    if (object == this->object()) return ov_ok;
    // An autoinstantiated object is copied into a place of type any, so that the two don't share
    // one instance. Elsewhere copy_if_structure() decides by the declared type. Null from either
    // copy is reported as ov_no_memory.
    if (any && ob_is_rtinst_autoinstantiate(session_, object))
        object = ob_copy_rtinst(session_, object);
    else if (!any)
        object = values::copy_if_structure(session_, value->type, object, class_group());
    return object ? store({reinterpret_cast<std::uint64_t>(object), value_word::heap, its_class})
                  : ov_no_memory;
}

OVStatus place::set_array(ob_array* array) {
    if (!array) return ov_null_argument;
    const value_record* value = target();
    // admit() wants equal types, but an array of a descendant class may go into an array of its
    // ancestor, such as one of w_main into one of window. Then admit() is asked about the place's
    // own type, which matches.
    bool fits = value && value->is_array() && is_class_type(value->type) && is_class_type(array->item_type) &&
                takes_class(*value, array->group_of_items(class_group()), array->item_type);
    OVStatus status = admit(fits ? value->type : array->item_type, true);
    if (status != ov_ok || array == this->array()) return status;
    ob_array* copy = ot_copy_array(session_, array);
    if (!copy) return ov_no_memory;
    // The copy's null state lies in the record's flags, so it is carried over from the array that
    // was given.
    std::uint16_t null = ob_array_varinfo_nullval(session_, array) ? value_flag::null : 0;
    return store({reinterpret_cast<std::uint64_t>(copy), static_cast<std::uint16_t>(value_word::array | null),
                  array->item_type});
}

OVStatus place::set_null() {
    const value_record* value = target();
    if (!value) return ov_failed;
    if (is_guarded_) return ov_read_only;
    // Otherwise the flags kept below could leave the place an array; it becomes a plain null of
    // type any.
    if (values::takes_any(*value) && value->is_array())
        return store({0, value_word::inline32 | value_flag::null, type_any});
    constexpr std::uint16_t kept = value_flag::detail | value_flag::storage;
    // Type and storage stay, so a string set to null is still a string and takes only strings
    // afterwards.
    return store({0, static_cast<std::uint16_t>((value->flags & kept) | value_flag::null), value->type});
}

OVStatus place::set(const place& source) {
    const value_record *value = source.target(), *own = target();
    if (!value || value->is_null()) return set_null();
    if (value->is_array()) return set_array(source.array());
    if (holds_object(*value)) return set_object(source.object());
    // Between typed places both sides must be of the same enumeration, each looked up in its own
    // group. A place of type any takes each enumeration and goes on to the end of the function.
    if (values::is_enumerated(*value) && own && !values::takes_any(*own)) {
        const bool fits =
            values::is_enumerated(*own) && values::class_in_any(session_, *value, source.class_group()) ==
                                               values::class_in_any(session_, *own, class_group());
        return fits ? set_inline(type_long, value->bits) : OVStatus{ov_wrong_type};
    }
    // For a constant, cell() first provides memory to copy from.
    if (value->kind() == storage_kind::heap || value->kind() == storage_kind::constant)
        return set_cell(value->type, source.cell(value->type));
    const OVStatus status = admit(value->type, false);
    if (status != ov_ok) return status;
    value_record copy{value->bits, flags_of_inline(value->type), value->type};
    // The number alone doesn't tell its enumeration, so the copy is given the name before it is
    // stored in a place of type any.
    values::name_enumeration(session_, copy, source.class_group());
    return store(copy);
}

}  // namespace extension

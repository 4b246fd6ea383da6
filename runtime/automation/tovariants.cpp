// Values on their way to components.
#include <algorithm>
#include <cstring>

#include "automation/values.h"
#include "automation/valuetypes.h"
#include "com/declaredtype.h"
#include "objmgr/classes.h"
#include "objmgr/crossing.h"
#include "sysfunc/arguments.h"
#include "values/moments.h"

namespace automation {

namespace {

// The value that a variable holds; any other value as it is.
value_record value_behind(COB_THIS* session, value_record value) {
    return value.is_packet() ? sysfunc::variable(session, &value).look() : value;
}

// VT_I1 to VT_UINT is an unbroken run of whole-number types, 16 to 23, while VT_I2 and VT_I4 (2
// and 3) lie below it and are named apart.
bool is_whole(VARTYPE type) { return (type >= VT_I1 && type <= VT_UINT) || type == VT_I2 || type == VT_I4; }

// How decimals are given to components that declare this type.
decimals decimals_for(VARTYPE type) {
    if (type == VT_BSTR) return decimals::as_texts;
    // Whole-number, VT_CY and VT_DECIMAL targets get the decimal itself, because a double would
    // lose digits before the final change of type: 9007199254740993 for a VT_I8 would arrive as
    // 9007199254740992. Other types, such as VT_R8, get a double.
    return type == VT_DECIMAL || type == VT_CY || is_whole(type) ? decimals::kept : decimals::as_doubles;
}

// A null text goes out as an empty one, so a null bstrVal afterwards is taken as a failed
// allocation.
outcome put_text(const char16_t* text, com::variant& result) {
    result = com::variant(text ? text : u"");
    return result.bstrVal ? outcome::ok : outcome::no_memory;
}

outcome put_decimal(const shr_dec& number, decimals how, com::variant& result) {
    if (how == decimals::as_texts) {
        char16_t text[shr_dec_text_size];
        shr_dec_to_string(text, &number);
        return put_text(text, result);
    }
    if (how == decimals::as_doubles) {
        result = com::variant(shr_dec_to_double(&number));
        return outcome::ok;
    }
    const std::optional<DECIMAL> converted = com::to_automation(number);
    if (!converted) return outcome::value_unsupported;
    result = com::variant();
    result.decVal = *converted;
    // The type must be set after decVal. A DECIMAL covers the whole VARIANT, the place of vt
    // included, so copying it overwrites whatever type stood there.
    result.vt = VT_DECIMAL;
    return outcome::ok;
}

// A null blob becomes an array of no bytes, not an error. The array belongs to the local owner
// until release() hands it to the result.
outcome put_blob(const void* data, com::variant& result) {
    const auto* const blob = static_cast<const ob_blob*>(data);
    com::owned_array array = com::array_of_bytes({blob ? blob->data : nullptr, blob ? blob->length : 0});
    if (!array) return outcome::component_array_not_made;
    result = com::variant::taken(array.release());
    return outcome::ok;
}

// The unused half of a date or a time may hold anything.
outcome put_date(const void* data, std::uint16_t type, com::variant& result) {
    // A missing moment counts as first_day, so the component still receives a date.
    const shr_datetime moment = data ? *static_cast<const shr_datetime*>(data) : moments::first_day;
    result = com::variant::of_date(com::date_of(type == type_date   ? moments::date_of(moment)
                                                : type == type_time ? moments::time_of(moment)
                                                                    : moment));
    return outcome::ok;
}

// The value must not be null, a reference or an array.
outcome put_simple(COB_THIS* session, object_gate& objects, const value_record& value, decimals how,
                   com::variant& result) {
    switch (value.type) {
        case type_decimal: return put_decimal(numbers::get<type_decimal>(session, value), how, result);
        case type_string:
            return put_text(static_cast<const char16_t*>(ot_get_valptr(session, &value)), result);
        case type_blob: return put_blob(ot_get_valptr(session, &value), result);
        case type_date:
        case type_time:
        case type_datetime: return put_date(ot_get_valptr(session, &value), value.type, result);
        case type_boolean: result = com::variant(value.as_int() != 0); return outcome::ok;
        case type_char: result = com::variant(value.as_uint()); return outcome::ok;
        case type_any: result = com::variant(); return outcome::ok;  // holds nothing yet
        default: break;
    }
    if (holds_object(value)) {
        auto* const object = value.pointer<OB_OBJECT>();
        // An empty reference goes out as a null object. A live object for which to_component gives
        // nothing is a failure, so that the component does not mistake it for an empty reference.
        const auto called = object ? objects.to_component(session, object) : nullptr;
        if (object && !called) return outcome::value_unsupported;
        result = com::variant(called.get());
        return outcome::ok;
    }
    // This must stay below the test for objects: a value of a class type that gets here holds a
    // number, such as an item of an enumeration, and not a pointer.
    if (is_class_type(value.type)) {
        result = com::variant(value.as_int());
        return outcome::ok;
    }
    const bool is_number = numbers::visit(value.type, [&](auto type) {
        // Decimals have already left through the switch; the compile-time test leaves them out of
        // this line, which would bypass the chosen way for decimals.
        if constexpr (type != type_decimal) result = com::variant(numbers::get<type>(session, value));
        return true;
    });
    return is_number ? outcome::ok : outcome::value_unsupported;
}

// Indices begin at 0, whatever those of the Quillon array.
com::owned_array make_array(const ob_array& array, VARTYPE item_type) {
    if (array.is_unbounded()) return com::owned_array(SafeArrayCreateVector(item_type, 0, array.size()));
    std::vector<SAFEARRAYBOUND> bounds;
    // Widening to 64 bits before the subtraction keeps far-apart bounds from overflowing. Bounds
    // of -2 to 3 give 3 + 2 + 1 = 6 places, which the component sees as 0 to 5.
    for (const ob_array_bound& each : std::span(array.bounds(), array.dimensions))
        bounds.push_back({static_cast<std::uint32_t>(std::int64_t{each.upper} - each.lower + 1), 0});
    return com::owned_array(
        SafeArrayCreate(item_type, static_cast<std::uint32_t>(bounds.size()), bounds.data()));
}

// Copies items, none of them null, if their type has the same form in components' arrays; else false.
bool copy_numbers(COB_THIS* session, const ob_array& array, SAFEARRAY& to) {
    // Writes straight into the memory of the array, without a VARIANT for each item. The pointer
    // steps by the size of the number, so the array must have been made with the natural type of
    // the items. Decimals are declined, and put_array then sends them through fill.
    return numbers::visit(array.item_type, [&](auto type) {
        if constexpr (type == type_decimal) {
            return false;
        } else {
            auto* item = static_cast<numbers::number<type>*>(to.pvData);
            // Items come in runs, so the index moves on by the length of each run and not by one.
            for (std::uint32_t i = 0; i < array.size();) {
                const std::span<value_record> run = array.run(i);
                for (const value_record& each : run) *item++ = numbers::get<type>(session, each);
                i += static_cast<std::uint32_t>(run.size());
            }
            return true;
        }
    });
}

// The type for items without a declared one. Blobs become variants; `convert` tells what decimals become.
VARTYPE natural_item_type(const ob_array& array, const conversion& convert) {
    const VARTYPE type = component_type({0, array.item_flags, array.item_type});
    const decimals how = convert.how_decimals_go();
    // put_decimal will deliver the items as texts or doubles, so the places must be of that type
    // too; otherwise fill would report the very first item as a mix.
    if (type == VT_DECIMAL && how != decimals::kept) return how == decimals::as_texts ? VT_BSTR : VT_R8;
    if (array.item_type == type_char && convert.how_letters_go() == letters::as_texts) return VT_BSTR;
    // The item type of a SAFEARRAY cannot itself be an array, so items that become arrays are each
    // wrapped in a VARIANT.
    return type & VT_ARRAY ? VARTYPE{VT_VARIANT} : type;
}

bool has_null_among(const ob_array& array) {
    for (std::uint32_t i = 0; i < array.size();) {
        const std::span<value_record> run = array.run(i);
        if (std::ranges::any_of(run, &value_record::is_null)) return true;
        i += static_cast<std::uint32_t>(run.size());
    }
    return false;
}

// Converts each item as if it came alone. Stops with `is_mixed` when one has another type than the array.
outcome fill(const conversion& convert, const ob_array& array, VARTYPE item_type, misfit otherwise,
             SAFEARRAY& made, bool& is_mixed) {
    // The places can be wider than item_type: put_array makes VARIANT places for an array with
    // nulls but still asks for items of the declared type.
    const VARTYPE place_type = com::item_type(made);
    for (std::uint32_t i = 0; i < array.size(); ++i) {
        com::variant one;
        const outcome done =
            convert.to_variant(*array_item(const_cast<ob_array*>(&array), i), item_type, otherwise, one);
        if (is_failure(done)) return done;
        // A VARIANT place takes any item, a typed one just its own type. The first item that
        // differs ends the loop and leaves a half-filled array, which put_array throws away.
        is_mixed = place_type != VT_VARIANT && one.vt != place_type;
        if (is_mixed) return outcome::ok;
        com::put_item(made, i, std::move(one));
    }
    return outcome::ok;
}

// VT_EMPTY as the item type means the one that fits best.
outcome put_array(const conversion& convert, const value_record& value, VARTYPE item_type, misfit otherwise,
                  com::variant& result) {
    const auto* const array = value.pointer<ob_array>();
    // Items that are arrays come back here through fill and to_variant, so the question about
    // depth is what stops the recursion.
    if (!array || !objmgr::may_send_deeper()) return outcome::value_unsupported;
    const VARTYPE natural = natural_item_type(*array, convert);
    if (item_type == VT_EMPTY) item_type = natural;
    if (natural == VT_EMPTY) return outcome::value_unsupported;
    // A null among objects is an empty reference.
    const bool has_null = item_type != VT_VARIANT && item_type != VT_DISPATCH && has_null_among(*array);
    if (has_null && otherwise == misfit::refused) return outcome::argument_unfit;
    // A typed place cannot hold VT_NULL, so one null is enough to make all places VARIANTs.
    const VARTYPE place_type = has_null ? VARTYPE{VT_VARIANT} : item_type;
    com::owned_array made = make_array(*array, place_type);
    if (!made) return outcome::component_array_not_made;
    // The direct copy runs when the places have the natural type of the items, and numbers with a
    // null among them never get there, because their places are VARIANTs. Integers with the
    // natural type VT_I2 and VT_BSTR as the declared one also go through fill, where 1 and 2
    // become "1" and "2".
    if (place_type != natural || !copy_numbers(convert.session(), *array, *made)) {
        bool is_mixed = false;
        outcome done = fill(convert, *array, item_type, otherwise, *made, is_mixed);
        if (is_mixed) {
            // The second pass starts again from the first item. It cannot end as a mix, since
            // VARIANT places take any type, so no third pass is needed.
            made = make_array(*array, VT_VARIANT);
            if (!made) return outcome::component_array_not_made;
            done = fill(convert, *array, item_type, otherwise, *made, is_mixed);
        }
        if (is_failure(done)) return done;
    }
    result = com::variant::taken(made.release());
    return outcome::ok;
}

// Changes a status as a number, since no other value becomes a status.
HRESULT change_type(com::variant& value, VARTYPE declared) {
    // VARIANT_ALPHABOOL turns a boolean into "True" or "False"; without it the text would be "-1"
    // or "0".
    const HRESULT changed = VariantChangeType(&value, &value, VARIANT_ALPHABOOL,
                                              declared == VT_ERROR ? VARTYPE{VT_I4} : declared);
    // For VT_ERROR this relabels the VT_I4, whose 32 bits stay the same. For other types vt
    // already has this value.
    if (SUCCEEDED(changed)) value.vt = declared;
    return changed;
}

// Converts a letter for a component that wants a text, and the other way round. False for other values.
bool put_letter(COB_THIS* session, const value_record& value, VARTYPE declared, com::variant& result) {
    // When this returns false, the result is untouched and the caller goes on with the general
    // conversion.
    if (value.is_null() || value.is_array()) return false;
    if (value.type == type_char && declared == VT_BSTR) {
        const char16_t letter = value.as_uint();
        // Letter 0 becomes an empty text, not a text of one zero character.
        result = com::variant(std::u16string_view(&letter, letter ? 1 : 0));
        return true;
    }
    if (value.type == type_char && declared == VT_I1) {
        // The caller then changes this number to VT_I1. Letter 65535 is -1 here and fits; as an
        // unsigned number it would be refused as too large.
        result = com::variant(static_cast<std::int16_t>(value.as_uint()));  // a VT_I1 may be below 0
        return true;
    }
    if (value.type != type_string || declared != VT_I1) return false;
    const auto* const text = static_cast<const char16_t*>(ot_get_valptr(session, &value));
    // A longer text is no letter and goes on as a text, so that "12" is read as the number 12 by
    // change_type.
    if (text && *text && text[1]) return false;
    result = com::variant(std::uint16_t{ot_get_char_value(session, &value)});
    return true;
}

// The type's name for values of which a VARIANT can't tell it: dates, times and items of enumerations, alone
// or in an array, and arrays of bytes or blobs.
const char16_t* name_of_untold(COB_THIS* session, const value_record& value) {
    const auto* const array = value.is_array() ? value.pointer<ob_array>() : nullptr;
    // An array is judged by an empty record that has the type of its items, so the tests below
    // serve single values and arrays alike.
    const value_record one = array ? value_record{0, array->item_flags, array->item_type} : value;
    const bool is_moment = one.type == type_date || one.type == type_time || one.type == type_datetime;
    // A blob alone also goes out as an array of bytes, by way of put_blob. The name is what tells
    // a real array of bytes from it.
    const bool is_bytes = array && (one.type == type_byte || one.type == type_blob);
    if (is_moment || is_bytes) return ot_get_class_name(session, nullptr, one.type);
    if (!values::is_enumerated(one)) return nullptr;
    return array ? ob_class_name(session, class_handle(array->item_group, array->item_type))
                 : values::type_name(session, value);
}

}  // namespace

// Sends a value in the form natural to it. A variable is opened first and a null is answered
// before any look at the type, because put_simple must not be given a null.
outcome conversion::to_variant(const value_record& value, com::variant& result) const {
    const value_record held = value_behind(session_, value);
    if (held.is_null()) {
        result = com::variant::null();
        return outcome::ok;
    }
    if (letters_ == letters::as_texts && held.type == type_char &&
        put_letter(session_, held, VT_BSTR, result))
        return outcome::ok;
    const outcome done = held.is_array() ? put_array(*this, held, VT_EMPTY, misfit::passed_on, result)
                                         : put_simple(session_, objects_, held, decimals_, result);
    // The name is added just where letters go as texts, and not to a result that failed.
    if (letters_ == letters::as_texts && !is_failure(done))
        if (const char16_t* const name = name_of_untold(session_, held))
            com::tell_declared_type(result, name);
    return done;
}

outcome conversion::to_variant(const value_record& value, VARTYPE declared, misfit otherwise,
                               com::variant& result) const {
    const value_record held = value_behind(session_, value);
    if (declared == VT_VARIANT) return to_variant(held, result);
    // A null object becomes an empty reference of the declared interface type. Further down it
    // would become VT_NULL, which is no object to a component.
    if (held.is_null() && is_class_type(held.type) && (declared == VT_DISPATCH || declared == VT_UNKNOWN)) {
        result = com::variant(static_cast<IDispatch*>(nullptr));
        result.vt = declared;
        return outcome::ok;
    }
    const VARTYPE one = declared & VT_TYPEMASK;
    // An array of VARIANTs says nothing about decimals, so the way chosen for this conversion
    // stays in force.
    const decimals how = one == VT_VARIANT ? decimals_ : decimals_for(one);
    if (otherwise == misfit::passed_on)
        return conversion(session_, objects_, how, letters_).to_variant(held, result);
    // A null array does not go this way; it becomes VT_NULL below and is then treated like other
    // nulls.
    if (held.is_array() && !held.is_null() && declared & VT_ARRAY)
        return put_array(*this, held, declared & VT_TYPEMASK, otherwise, result);
    // The value is built apart from the result, which therefore keeps its former content when a
    // step below fails.
    com::variant sent;
    if (!put_letter(session_, held, declared, sent)) {
        const outcome done = held.is_null() || held.is_array()
                                 ? to_variant(held, sent)
                                 : put_simple(session_, objects_, held, how, sent);
        if (is_failure(done)) return done;
    }
    // With refused_but_null, a null goes out as VT_NULL whatever type is declared. With refused,
    // it has to pass change_type like any other value.
    const bool stays_null = sent.vt == VT_NULL && otherwise == misfit::refused_but_null;
    if (sent.vt != declared && !stays_null && FAILED(change_type(sent, declared)))
        return outcome::argument_unfit;
    result = std::move(sent);
    return outcome::ok;
}

}  // namespace automation

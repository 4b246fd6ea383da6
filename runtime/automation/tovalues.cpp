// Values of components on their way to scripts.
//
// A value that comes alone gets the Quillon type that holds it. A variable or an item keeps its type:
// the value is changed to what components have for that type, which refuses any loss, and then read.
#include <cmath>
#include <cstring>

#include "automation/values.h"
#include "automation/valuetypes.h"
#include "com/declaredtype.h"
#include "objmgr/carriedtypes.h"
#include "objmgr/classes.h"
#include "objmgr/crossing.h"
#include "objmgr/linker.h"
#include "objmgr/loader.h"
#include "objmgr/plainvalues.h"
#include "places.h"
#include "sysfunc/arguments.h"
#include "systemtypes/ole.h"
#include "values/arrays.h"

namespace automation {

namespace {

using system_type::kernobject, system_type::oleobject;

// The same number under the usual name of its type.
VARIANT plainly_named(VARIANT value) {
    if (value.vt == VT_ERROR || value.vt == VT_INT) value.vt = VT_I4;
    if (value.vt == VT_UINT) value.vt = VT_UI4;
    if (value.vt == VT_I1) {  // a letter
        const std::int16_t letter = value.cVal;
        value.vt = VT_UI2;
        value.iVal = letter;
    }
    return value;
}

// The type that a script sees. type_void for what Quillon can't hold.
std::uint16_t natural_type(const VARIANT& value) {
    switch (value.vt) {
        case VT_I1: return type_char;
        case VT_I2: return type_int;
        case VT_UI2: return value.uiVal <= INT16_MAX ? type_int : type_uint;
        case VT_I4:
        case VT_INT:
        case VT_ERROR: return type_long;
        case VT_UI4:
        case VT_UINT: return value.ulVal <= INT32_MAX ? type_long : type_ulong;
        case VT_I8: return type_longlong;
        case VT_UI8: return value.ullVal <= INT64_MAX ? type_longlong : type_decimal;
        case VT_UI1: return type_byte;
        case VT_R4: return type_real;
        case VT_R8:
        case VT_CY: return type_double;
        case VT_DECIMAL: return type_decimal;
        case VT_DATE: return type_datetime;
        case VT_BSTR: return type_string;
        case VT_BOOL: return type_boolean;
        default: return type_void;
    }
}

}  // namespace

// Independent of the present value: a variable or an item may get any other value of its type.
std::uint16_t type_of_variable(VARTYPE type) {
    switch (type) {
        case VT_VARIANT: return type_any;
        case VT_DISPATCH:
        case VT_UNKNOWN: return oleobject::id;
        case VT_UI2: return type_uint;
        case VT_UI4:
        case VT_UINT: return type_ulong;
        case VT_UI8: return type_decimal;
        default: {
            VARIANT zero{};
            zero.vt = type;
            return natural_type(zero);
        }
    }
}

namespace {

std::uint16_t type_of_items(SAFEARRAY& array) {
    const VARTYPE type = com::item_type(array);
    if (type != VT_UI8) return type_of_variable(type);
    return std::ranges::all_of(com::array_items<std::uint64_t>(array),
                               [](std::uint64_t each) { return each <= INT64_MAX; })
               ? type_longlong
               : type_decimal;
}

outcome put_blob(COB_THIS* session, SAFEARRAY* array, value_record& place) {
    if (!array) return put_cell(sysfunc::copy_blob(session, {}), type_blob, place);
    const com::array_items<std::byte> bytes(*array);
    if (bytes.size() > values::longest_blob) return outcome::array_not_read;
    return put_cell(sysfunc::copy_blob(session, {bytes.begin(), bytes.size()}), type_blob, place);
}

// `value` has the VARTYPE for this type (component_type).
outcome put_simple(COB_THIS* session, const VARIANT& value, std::uint16_t type, value_record& place) {
    switch (type) {
        case type_string: return put_cell(sysfunc::copy_text(session, com::view(value.bstrVal)), type, place);
        case type_blob: return put_blob(session, value.parray, place);
        case type_boolean: place = {value.boolVal != 0, value_word::inline16, type}; return outcome::ok;
        case type_char: place = {value.uiVal, value_word::inline16, type}; return outcome::ok;
        case type_date:
        case type_time:
        case type_datetime: {
            const std::optional<shr_datetime> moment = com::datetime_of(value.date);
            return moment ? put_cell(ob_dup_time(session, &*moment), type, place) : outcome::type_unsupported;
        }
        case type_decimal: {
            const std::optional<shr_dec> number = com::to_decimal(value.decVal);
            return number ? put_number<type_decimal>(session, *number, place) : outcome::type_unsupported;
        }
        default: break;
    }
    outcome done = outcome::type_unsupported;
    numbers::visit(type, [&](auto known) {
        numbers::number<known> number;
        std::memcpy(&number, &value.byref, sizeof number);
        done = put_number<known>(session, number, place);
        return true;
    });
    return done;
}

outcome put_letter(BSTR text, value_record& place) {
    const std::u16string_view letters = com::view(text);
    if (letters.size() > 1) return outcome::not_for_variable;
    place = {letters.empty() ? u'\0' : letters[0], value_word::inline16, type_char};
    return outcome::ok;
}

// Whether the moment fits the type: a date has no time, and a time no date.
bool is_whole_moment(DATE moment, std::uint16_t type) {
    return type == type_date ? std::trunc(moment) == moment : type != type_time || std::abs(moment) < 1;
}

// Whether the enumeration has an item with this number: any other is a value that no script can have.
bool is_item(COB_THIS* session, std::uint16_t group_id, std::uint16_t type, std::uint16_t number) {
    const ob_class_hndl declared = objmgr::class_declared(session, find_group(session, group_id), type);
    return ob_get_enum_item_name(session, find_group(session, group_of(declared)), class_of(declared),
                                 static_cast<std::int16_t>(number));
}

// `group_id` is the group in whose terms the class of an enumeration is named.
outcome change_and_put(COB_THIS* session, const VARIANT& given, const value_record& declared,
                       std::uint16_t group_id, value_record& place, losses may_lose = losses::as_components) {
    const VARIANT value = plainly_named(given);
    const bool is_exact = may_lose == losses::none;
    // Other programs send a letter as a text, or as the number of its code.
    const bool is_letter =
        declared.type == type_char && (value.vt == VT_BSTR || (is_exact && value.vt != VT_UI2));
    const VARTYPE wanted = is_letter ? VARTYPE{VT_BSTR} : component_type(declared);
    com::variant changed;
    if (value.vt != wanted && FAILED(is_exact ? com::change_exactly(value, wanted, changed)
                                              : VariantChangeType(&changed, &value, 0, wanted)))
        return outcome::not_for_variable;
    const VARIANT& read = value.vt == wanted ? value : changed;
    if (is_letter) return put_letter(read.bstrVal, place);
    if (is_exact && wanted == VT_DATE && !is_whole_moment(read.date, declared.type))
        return outcome::not_for_variable;
    if (!is_class_type(declared.type)) return put_simple(session, read, declared.type, place);
    if (!is_item(session, group_id, declared.type, read.uiVal)) return outcome::not_for_variable;
    place = {read.uiVal, value_word::inline16 | value_flag::enumerated, declared.type};
    return outcome::ok;
}

// The type that a script in another program has declared for the value, or for the items of an array: a
// simple type, or an enumeration that this session has, too. No class when the VARIANT's own type is enough.
ob_class_hndl class_told(COB_THIS* session, const VARIANT& value) {
    const std::u16string name(com::declared_type(value));
    if (name.empty()) return no_class_handle;
    if (const std::uint16_t type = ot_type_srch(name.c_str()); type != no_index) {
        const VARTYPE sent = component_type({0, 0, type});
        return sent == VT_EMPTY || sent == VT_VARIANT ? no_class_handle : class_handle(no_index, type);
    }
    std::uint16_t group_id;
    const ob_class_hndl found = ob_global_reference(session, name.c_str(), &group_id);
    return class_of(found) != no_class && ob_is_class_enum(session, found) ? found : no_class_handle;
}

// The bus has an empty text where a date is null.
bool is_null_for(const VARIANT& value, std::uint16_t type) {
    const bool is_moment = type == type_date || type == type_time || type == type_datetime;
    return value.vt == VT_EMPTY || value.vt == VT_NULL ||
           (is_moment && value.vt == VT_BSTR && com::view(value.bstrVal).empty());
}

// ---- whatever comes, for a place that holds and owns it

class reader {
  public:
    reader(COB_THIS* session, object_gate& objects, rows with = rows::bounded)
        : session_(session), objects_(objects), rows_(with) {}

    outcome read(const VARIANT& given, value_record& place, bool is_item, OB_OBJECT* present = nullptr) {
        const VARIANT value = com::value_in(given);
        const ob_class_hndl told = class_told(session_, value);
        if (value.vt & VT_ARRAY) return read_array(value, told, place);
        if (is_null_for(value, class_of(told))) {
            place = told == no_class_handle
                        ? value_record{0, value_word::inline32 | value_flag::null, type_any}
                        : null_of(told);
            return outcome::ok;
        }
        const bool is_variable = given.vt & VT_BYREF && given.vt != (VT_BYREF | VT_VARIANT);
        if (value.vt == VT_DISPATCH || value.vt == VT_UNKNOWN) {
            const outcome done = put_object(session_, objects_, value.punkVal, place, is_item, present);
            if (is_variable && !value.punkVal) place.type = type_of_variable(value.vt);
            return done;
        }
        if (told != no_class_handle) {
            const outcome done = put_as(told, value, place);
            if (!is_failure(done) || is_class_type(class_of(told))) return done;
        }
        const std::uint16_t type = is_variable ? type_of_variable(value.vt) : natural_type(value);
        if (type == type_void) return outcome::type_unsupported;
        return change_and_put(session_, value, {0, value_word::inline16, type}, no_index, place);
    }

  private:
    value_record null_of(ob_class_hndl told) const {
        const std::uint16_t flags = ot_flags_for_type(session_, told) | value_flag::null;
        return {0, flags, class_of(told)};
    }

    outcome put_as(ob_class_hndl told, const VARIANT& value, value_record& place) const {
        const value_record declared{0, objmgr::flags_of_received(session_, told), class_of(told)};
        const outcome done = change_and_put(session_, value, declared, group_of(told), place, losses::none);
        if (!is_failure(done)) values::name_enumeration(session_, place, group_of(told));
        return done;
    }

    outcome read_array(const VARIANT& value, ob_class_hndl told, value_record& place) {
        if (!value.parray || !objmgr::may_receive_deeper()) return outcome::array_not_read;
        SAFEARRAY& given = *value.parray;
        if (given.cDims == 1 && com::item_type(given) == VT_UI1 && class_of(told) != type_byte)
            return put_blob(session_, &given, place);
        const std::uint16_t type = told == no_class_handle ? type_of_items(given) : class_of(told);
        const std::uint16_t group_id = told != no_class_handle ? group_of(told)
                                       : is_class_type(type)   ? session_->system_typedef_group_id
                                                               : no_index;
        ob_array* const array =
            type == type_void ? nullptr : make_array(given, class_handle(group_id, type), place);
        if (!array) return outcome::array_not_made;
        const objmgr::no_collection pause(session_);
        for (std::uint32_t i = 0; i < array->size(); ++i)
            if (const outcome done = read_item(com::item_at(given, i), *array, i); is_failure(done))
                return done;
        if (told == no_class_handle && is_class_type(type)) name_class_of_items(*array, place);
        return outcome::ok;
    }

    outcome read_item(const VARIANT& given, ob_array& array, std::uint32_t place) {
        value_record& item = *array_item(&array, place);
        const value_record declared{0, array.item_flags, array.item_type};
        const bool is_simple = array.item_type != type_any && !holds_object(declared);
        if (is_simple && is_null_for(given, array.item_type)) {
            item = null_of(class_handle(array.item_group, array.item_type));
            return outcome::ok;
        }
        const outcome done = is_simple ? change_and_put(session_, given, declared, array.item_group, item)
                                       : read(given, item, true);
        if (array.item_type == type_any) item.flags |= value_flag::takes_any;
        return done;
    }

    // Among automation objects there may be others, which the session itself had handed out.
    static void name_class_of_items(ob_array& array, value_record& place) {
        for (std::uint32_t i = 0; i < array.size(); ++i) {
            const value_record& item = *array_item(&array, i);
            if (item.bits && item.type != array.item_type) array.item_type = kernobject::id;
        }
        for (std::uint32_t i = 0; i < array.size(); ++i) array_item(&array, i)->type = array.item_type;
        place.type = array.item_type;
    }

    // Makes an array with the bounds of the given one; without items it has none.
    ob_array* make_array(const SAFEARRAY& given, ob_class_hndl items, value_record& place) {
        const std::size_t count = com::item_count(given);
        if (count > largest_item_count) return nullptr;
        const bool has_bounds = count && (given.cDims > 1 || rows_ == rows::bounded);
        std::vector<ob_array_bound> bounds(has_bounds ? given.cDims : 0);
        for (std::uint32_t i = 0; i < bounds.size(); ++i)
            if (FAILED(SafeArrayGetLBound(&given, i + 1, &bounds[i].lower)) ||
                FAILED(SafeArrayGetUBound(&given, i + 1, &bounds[i].upper)))
                return nullptr;
        place = {0, value_word::array, class_of(items)};
        return objmgr::make_received_array(session_, &place, items,
                                           objmgr::flags_of_received(session_, items), bounds,
                                           static_cast<std::uint32_t>(count));
    }

    COB_THIS* session_;
    object_gate& objects_;
    const rows rows_;
};

// ---- a variable or an item, which keeps its type

// What is to get a value, and the group in whose terms its class is named.
struct declared_value {
    value_record now;
    std::uint16_t class_group;
    losses may_lose;
};

outcome read_for(COB_THIS* session, object_gate& objects, const VARIANT& given, const declared_value& wanted,
                 own_value& result) {
    const value_record& now = wanted.now;
    const VARIANT value = com::value_in(given);
    reader reads(session, objects);
    if (values::takes_any(now) || value.vt == VT_EMPTY || value.vt == VT_NULL) {
        auto* const present = holds_object(now) ? now.pointer<OB_OBJECT>() : nullptr;
        // A null may come with a type that another program has declared. That is dropped, since the variable
        // keeps its own type.
        const VARIANT& read = values::takes_any(now) || value.vt != VT_NULL ? value : com::variant::null();
        return reads.read(read, result.record(), false, present);
    }
    if (!is_class_type(now.type) || now.kind() != storage_kind::heap)
        return change_and_put(session, value, now, wanted.class_group, result.record(), wanted.may_lose);
    if (now.flags & value_flag::autoinstantiated || (value.vt != VT_DISPATCH && value.vt != VT_UNKNOWN))
        return outcome::not_for_variable;
    const outcome done = reads.read(value, result.record(), false, now.pointer<OB_OBJECT>());
    if (is_failure(done)) return done;
    const std::uint16_t group_id =
        is_system_class(now.type) ? session->system_typedef_group_id : wanted.class_group;
    const objmgr::declared_place place{find_group(session, group_id), now.type};
    return objmgr::fits_place(session, place, result.record()) ? outcome::ok : outcome::not_for_variable;
}

// The index in the variable's array for this item of the given one; nothing when there is no room for it.
// Each dimension begins at its first item.
std::optional<std::uint32_t> place_in(const ob_array& array, const SAFEARRAY& given, std::uint32_t item) {
    if (array.is_unbounded()) return item;
    std::uint32_t place = 0, step = 1;
    for (std::uint32_t i = 0; i < given.cDims; ++i) {
        const ob_array_bound& bound = array.bounds()[i];
        const auto room = static_cast<std::uint32_t>(bound.upper - bound.lower + 1);
        const std::uint32_t extent = given.rgsabound[given.cDims - 1 - i].cElements;
        if (item % extent >= room) return std::nullopt;
        place += item % extent * step;
        item /= extent;
        step *= room;
    }
    return place;
}

bool has_its_dimensions(const ob_array& array, const SAFEARRAY& given) {
    if (array.is_unbounded()) return given.cDims == 1 && com::item_count(given) <= largest_item_count;
    return given.cDims == array.dimensions;
}

// Makes an array like the variable's, with the given items. A bounded one keeps its other items.
outcome read_array_for(COB_THIS* session, object_gate& objects, const VARIANT& value,
                       const declared_value& wanted, surplus items, own_value& result) {
    auto* const old = wanted.now.pointer<ob_array>();
    if (!(value.vt & VT_ARRAY) || !value.parray || !old) return outcome::not_for_variable;
    const SAFEARRAY& given = *value.parray;
    if (!has_its_dimensions(*old, given)) return outcome::wrong_dimensions;
    const objmgr::no_collection pause(session);
    ob_array* const array =
        old->is_unbounded() ? values::make_empty_twin(session, *old) : ot_copy_array(session, old);
    if (!array) return outcome::array_not_made;
    result.record() = {reinterpret_cast<std::uint64_t>(array), value_word::array, old->item_type};
    const auto count = static_cast<std::uint32_t>(com::item_count(given));
    if (!count) ob_reset_array_elements(session, array, 0);
    for (std::uint32_t i = 0; i < count; ++i) {
        const auto place = place_in(*array, given, i);
        if (!place && items == surplus::left_out) continue;
        if (!place) return outcome::wrong_dimensions;
        value_record* const item = array_item(array, *place);
        if (!item) return outcome::array_not_made;
        const std::uint16_t group_id = array->group_of_items(wanted.class_group);
        own_value one(session);
        const outcome done =
            read_for(session, objects, com::item_at(given, i), {*item, group_id, wanted.may_lose}, one);
        if (is_failure(done)) return done;
        if (!ot_set_lvalue(session, group_id, item, &one.record(), 0)) return outcome::not_for_variable;
    }
    return outcome::ok;
}

}  // namespace

// ---- the functions that the headers declare

outcome put_object(COB_THIS* session, object_gate& objects, IUnknown* given, value_record& place,
                   bool is_item, OB_OBJECT* present) {
    place = {0, value_word::heap, kernobject::id};
    if (!given) {
        place.flags |= value_flag::null;
        return outcome::ok;
    }
    OB_OBJECT* const object = objects.to_script(session, *given, present);
    if (!object) return outcome::type_unsupported;
    objmgr::hold_received(&place, object, is_item);
    const OB_RUNTIME_CLASS* const its_class = ob_get_obinst_record(object);
    place.type = its_class->descends_from(oleobject::id) ? oleobject::id : kernobject::id;
    return outcome::ok;
}

void own_value::clear() {
    ot_free_out_node(session_, &record_);
    record_ = nothing;
}

void own_value::give_as_result() {
    record_.flags &= ~value_flag::takes_any;
    ot_set_return_val(session_, &record_);
    clear();
}

outcome conversion::to_value(const VARIANT& given, own_value& result, rows with) const {
    result.clear();
    const outcome done = reader(session_, objects_, with).read(given, result.record(), false);
    if (is_failure(done)) result.clear();
    return done;
}

outcome conversion::to_result(const VARIANT& given) const {
    own_value result(session_);
    const outcome done = to_value(given, result);
    if (!is_failure(done)) result.give_as_result();
    return done;
}

outcome conversion::to_variable(const VARIANT& given, ot_refpak* variable, surplus items,
                                losses may_lose) const {
    value_record packet{};
    objmgr::carry_packet(&packet, variable, variable->flags, variable->type);
    declared_value wanted{sysfunc::variable(session_, &packet).look(), variable->class_group, may_lose};
    if (wanted.now.type == type_void) return outcome::not_for_variable;
    wanted.now.flags |= variable->flags & value_flag::takes_any;
    const VARIANT value = com::value_in(given);
    const bool is_null = value.vt == VT_EMPTY || value.vt == VT_NULL;
    const bool takes_any = values::takes_any(wanted.now);
    own_value result(session_);
    const outcome done = wanted.now.is_array() && !takes_any && !is_null
                             ? read_array_for(session_, objects_, value, wanted, items, result)
                             : read_for(session_, objects_, value, wanted, result);
    if (is_failure(done)) return done;
    if (is_null && !takes_any) {
        values::assign_value(session_, variable, result.record());
        return outcome::ok;
    }
    if (takes_any) result.record().flags |= value_flag::takes_any;
    objmgr::write_back(session_, variable, result.record());
    return outcome::ok;
}

}  // namespace automation

/*
 * Turns an automation call into a request to a bus object, and the answer into results. prepare
 * makes the request for a method, a property read or a plain assignment; take fills the result and
 * the caller's variables. To assign one item of an array property, the answer to the request from
 * reading goes to prepare_item, which changes the item and puts the whole array into a new
 * request. All work on the same arguments, which automation stores last first: rgvarg[0] is the
 * last one, or the assigned value.
 */
#include "combus/invocation.h"

#include <algorithm>

#include "com/array.h"
#include "com/dates.h"
#include "com/declaredtype.h"
#include "com/signature.h"
#include "combus/types.h"
#include "win/utf8.h"

namespace combus {

namespace {

using com::variant;

// Converts a received value to its declared type, where the bus has no such type: a date arrives as a text.
void give_declared_type(variant& given, VARTYPE declared, const std::string& signature) {
    if (declared == com::type_of(signature) || declared == VT_VARIANT) return;
    // A value that can't be converted stays as it is.
    if (declared & VT_ARRAY)
        (void)change_items(given, declared & VT_TYPEMASK);
    else
        (void)given.change_type(declared);
}

// Converts a value that is assigned to an item of a list of texts: it becomes the same text as a value that
// is sent alone.
HRESULT text_on_bus(const VARIANT& given, variant& text) {
    value sent;
    const HRESULT converted = to_bus(given, "s", sent);
    if (SUCCEEDED(converted)) text = variant(win::from_utf8(std::get<std::string>(sent.held)));
    return converted;
}

// The value of list items that are not assigned yet, where the list's owner would refuse an empty one.
variant beginning_of(std::u16string_view declared) {
    // Days count from 1899-12-30, so this is 2.
    constexpr DATE first_day = 2;  // 1900-01-01
    if (declared == u"blob") return variant::taken(com::array_of_bytes({}).release());
    if (declared == u"time") return variant(*com::text_of_moment(0, declared));
    if (declared == u"date" || declared == u"datetime")
        return variant(*com::text_of_moment(first_day, declared));
    return {};
}

// Assigns a value to the variable that a variant with VT_BYREF leads to. False when it does not fit.
bool assign(const VARIANT& reference, variant value) {
    // The caller gave a plain value where an answer could go: the answer is dropped, which is no
    // failure.
    if (!(reference.vt & VT_BYREF)) return true;
    if (reference.vt == (VT_BYREF | VT_VARIANT)) {
        // A VARIANT behind VT_BYREF may be a reference itself.
        const VARIANT& held = *reference.pvarVal;
        // A typed reference is followed, so that its variable changes and not the VARIANT that
        // leads to it. A second reference to a VARIANT is not, so the recursion goes one level at
        // most.
        if (held.vt & VT_BYREF && held.vt != reference.vt) return assign(held, std::move(value));
    } else {
        const VARTYPE type = reference.vt & static_cast<VARTYPE>(~VT_BYREF);
        // An array must have the exact type; other values are converted. For a VT_I4 variable the
        // text 12 becomes 12, while abc gives false and leaves the variable as it was.
        if (value.vt != type && (type & VT_ARRAY || FAILED(value.change_type(type)))) return false;
    }
    com::replace(reference, std::move(value));
    return true;
}

}  // namespace

std::uint32_t invocation::count(const DISPPARAMS& given) {
    const auto is_missing = [](const VARIANT& each) {
        return each.vt == VT_ERROR && each.scode == DISP_E_PARAMNOTFOUND;
    };
    VARIANT* const end = given.rgvarg + given.cArgs;
    // Arguments omitted at the end stand first in rgvarg: f(1, , ) is stored as missing, missing,
    // 1 and counts 1. One omitted in the middle, as in f(1, , 3), still counts, which gives 3.
    return static_cast<std::uint32_t>(end - std::find_if_not(given.rgvarg, end, is_missing));
}

request invocation::reading() const {
    return {"org.freedesktop.DBus.Properties", "Get", {{"s", member_.interface}, {"s", member_.called}}};
}

HRESULT invocation::prepare_assignment(const VARIANT& given, request& sent) const {
    sent = reading();
    sent.member = "Set";
    // Set takes the two arguments of Get and then a variant, whose one inner value to_bus fills in
    // place.
    value& assigned = sent.arguments.emplace_back(value{"v", std::vector<value>(1)});
    return to_bus(given, member_.signature, std::get<std::vector<value>>(assigned.held)[0]);
}

// Lengthens a list when an item behind its end is assigned. If the array has a fixed length, the object that
// owns it refuses the longer one.
bool invocation::make_room(const VARIANT& property) const {
    constexpr std::int64_t most_bytes = 1 << 26;  // in an array on the bus
    SAFEARRAY& items = *property.parray;
    variant place;
    if (items.cDims != 1 || FAILED(VariantChangeType(&place, &given_.rgvarg[place_of(0)], 0, VT_I4)))
        return false;
    // 64 bits, since the difference may overflow 32. With the lower bound 0 and 3 items, subscript
    // 5 needs 6 items. A subscript below the lower bound gives 0 or less, and is refused like one
    // inside the array. With 4-byte items the limit is 16777216 of them.
    const std::int64_t count = std::int64_t{place.lVal} - items.rgsabound[0].lLbound + 1;
    if (count <= items.rgsabound[0].cElements || count > most_bytes / items.cbElements) return false;
    const std::uint32_t before = items.rgsabound[0].cElements;
    const SAFEARRAYBOUND wanted{static_cast<std::uint32_t>(count), items.rgsabound[0].lLbound};
    if (FAILED(SafeArrayRedim(&items, &wanted))) return false;
    const variant beginning = beginning_of(member_.declared);
    const VARTYPE type = com::item_type(items);
    // Without a beginning that fits the array's type, new items stay as SafeArrayRedim made them.
    // With 3 items grown to 6, positions 3 to 5 are filled, and the assignment then replaces the
    // last.
    if (beginning.vt == VT_EMPTY || (type != VT_VARIANT && type != beginning.vt)) return true;
    for (std::uint32_t i = before; i < wanted.cElements; ++i) com::put_item(items, i, beginning);
    return true;
}

HRESULT invocation::prepare_item(answer& present, request& sent) const {
    VARIANT item;
    if (present.values.empty()) return DISP_E_BADPARAMCOUNT;
    HRESULT found = find_item(present.values[0], item);
    // Only DISP_E_BADINDEX leads to make_room, as find_item has then made sure of an array. The
    // item is looked up again, since growing may move the array's data.
    if (found == DISP_E_BADINDEX && make_room(present.values[0])) found = find_item(present.values[0], item);
    if (FAILED(found)) return found;
    variant given;
    const VARIANT value = com::value_in(given_.rgvarg[0]);
    const auto type = static_cast<VARTYPE>(item.vt & ~VT_BYREF);
    const HRESULT changed = type == VT_VARIANT ? VariantCopy(&given, &value)
                            : type == VT_BSTR  ? text_on_bus(value, given)
                                               : com::change_exactly(value, type, given);
    if (FAILED(changed)) return changed;
    // item leads into the array in present, so assign changes that array, which is then sent
    // whole.
    return assign(item, std::move(given)) ? prepare_assignment(present.values[0], sent) : DISP_E_TYPEMISMATCH;
}

HRESULT invocation::prepare(request& sent, std::uint32_t& wrong_argument) const {
    const std::uint32_t arguments = count(given_);
    if (!is_method()) {
        wrong_argument = 0;
        // An assignment with subscripts fails here, and has to go through reading and
        // prepare_item. For a read, choose applies the subscripts to the answer.
        if (is_assignment())
            return arguments == 1 ? prepare_assignment(given_.rgvarg[0], sent) : DISP_E_BADPARAMCOUNT;
        sent = reading();
        return S_OK;
    }
    sent = {member_.interface, member_.called};
    if (arguments > member_.parameters.size()) return DISP_E_BADPARAMCOUNT;
    for (std::uint32_t i = 0; i < member_.parameters.size(); ++i) {
        const com::parameter& told = member_.parameters[i];
        // Parameters that only give something back are not sent; take fills them from the answer.
        if (!(told.flags & PARAMFLAG_FIN)) continue;
        if (i >= arguments) return DISP_E_BADPARAMCOUNT;
        // Set before the conversion, so that after a failure it names the argument by its place in
        // rgvarg.
        wrong_argument = place_of(i);
        const HRESULT result =
            to_bus(given_.rgvarg[wrong_argument], told.signature, sent.arguments.emplace_back());
        if (FAILED(result)) return result;
    }
    return S_OK;
}

HRESULT invocation::find_item(const VARIANT& property, VARIANT& item) const {
    std::vector<std::int32_t> indices;
    for (std::uint32_t i = 0; i < given_.cArgs - (is_assignment() ? 1 : 0); ++i) {
        variant index;
        const HRESULT result = VariantChangeType(&index, &given_.rgvarg[place_of(i)], 0, VT_I4);
        if (FAILED(result)) return result;
        indices.push_back(index.lVal);
    }
    if (!(property.vt & VT_ARRAY) || indices.size() != property.parray->cDims) return DISP_E_BADPARAMCOUNT;
    void* place;
    const HRESULT found = SafeArrayPtrOfIndex(property.parray, indices.data(), &place);
    // This is a reference into the array, no copy: it holds until the array is resized or freed.
    if (SUCCEEDED(found)) item = com::variant_to(com::item_type(*property.parray), place);
    return found;
}

// Replaces a property's array or dictionary by the item that the subscripts name.
HRESULT invocation::choose(variant& property) const {
    if (given_.cArgs == 0) return S_OK;
    variant chosen;
    HRESULT result;
    if (property.vt == VT_DISPATCH && property.pdispVal) {
        DISPPARAMS arguments = given_;
        result = property.pdispVal->Invoke(DISPID_VALUE, GUID_NULL, LOCALE_SYSTEM_DEFAULT,
                                           DISPATCH_PROPERTYGET, &arguments, &chosen, nullptr, nullptr);
        // The property exists but takes no such subscripts, so the error must not say that the
        // member is missing.
        if (result == DISP_E_MEMBERNOTFOUND) result = DISP_E_BADPARAMCOUNT;
    } else {
        VARIANT item;
        result = find_item(property, item);
        // Makes a copy of the item, since its array goes away when property is replaced below.
        if (SUCCEEDED(result)) result = VariantCopyInd(&chosen, &item);
    }
    if (SUCCEEDED(result)) property = std::move(chosen);
    return result;
}

HRESULT invocation::take(answer& received, variant& result) const {
    std::vector<variant>& values = received.values;
    if (!is_method()) {
        if (is_assignment() || values.empty()) return S_OK;
        result = std::move(values[0]);
        give_declared_type(result, member_.type, member_.signature);
        const HRESULT chosen = choose(result);
        com::tell_declared_type(result, member_.declared);
        return chosen;
    }
    // For each value, answers holds the position of its parameter, or -1 for the result. Without a
    // -1, the first value serves twice unless the type is VT_VOID: with 0 and 1, the first value
    // goes to the result and the first argument, the second to the second argument.
    const bool has_own_result = std::ranges::find(member_.answers, -1) != member_.answers.end();
    bool do_fit = true;
    for (std::size_t i = 0; i < std::min(values.size(), member_.answers.size()); ++i) {
        const int place = member_.answers[i];
        if (place < 0 || (i == 0 && !has_own_result && member_.type != VT_VOID)) {
            result = values[i];
            give_declared_type(result, member_.type, member_.signature);
            com::tell_declared_type(result, member_.declared);
        }
        if (place < 0 || static_cast<std::uint32_t>(place) >= given_.cArgs) continue;
        const com::parameter& told = member_.parameters[static_cast<std::size_t>(place)];
        give_declared_type(values[i], told.type, told.signature);
        com::tell_declared_type(values[i], told.declared);
        // Goes on after a value that doesn't fit, so that the others still reach their variables.
        // The error comes at the end, when the method has already run.
        do_fit &= assign(given_.rgvarg[place_of(static_cast<std::uint32_t>(place))], std::move(values[i]));
    }
    return do_fit ? S_OK : DISP_E_EXCEPTION;
}

}  // namespace combus

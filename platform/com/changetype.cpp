// A value becomes a number first, which is a decimal as long as its digits are exact, so that whole numbers
// of 64 bits and amounts of money lose nothing. From there it takes its new type, or turns out not to fit.
#include <charconv>
#include <cmath>
#include <cstring>

#include "com/array.h"
#include "com/dates.h"
#include "com/decimals.h"
#include "com/declaredtype.h"
#include "com/dispatch.h"
#include "com/rounding.h"
#include "shr/number.h"
#include "shr/textview.h"

namespace {

using com::i128, com::rounded;

// Converts values between types in two steps: read_number turns the source into a `number`, and
// store_number turns that into the type set in the result's vt. A `number` is `digits` divided by
// ten to the power of `scale`, or `real` when `is_real` is set; a text that fits a decimal carries
// both. `change` picks the route, since equal types, objects, texts to be written and words such
// as dates don't take these two steps. VariantChangeType wraps it and replaces the target after
// success. change_exactly stands before that, and refuses conversions that would round or change
// the kind of value.
struct number {
    i128 digits = 0;
    unsigned scale = 0;
    double real = 0;  // the value of a float; of a text, too, since `digits` as a double may be less exact
    bool is_real = false;
    bool is_truth = false;
};

// 128 bits hold both the signed and the unsigned 64-bit range, so no source type needs care with
// its sign.
number whole(i128 digits) { return {digits}; }
number real(double value) { return {.real = value, .is_real = true}; }

// VT_CY counts ten-thousandths: an int64 of 12345 is 1.2345.
constexpr unsigned money_scale = 4;

// ---- values as numbers

HRESULT read_text(BSTR text, number& result) {
    // A null BSTR is an empty text. Reading goes up to the first zero character, so `change` turns
    // away texts with one inside.
    const char16_t* const units = text ? text : u"";
    if (!shr_is_number(units)) return DISP_E_TYPEMISMATCH;
    shr_dec decimal;
    // A text that doesn't fit a decimal goes on as a double alone.
    if (!shr_dec_from_string(&decimal, units)) {
        result = real(shr_text_to_double(units));
        return S_OK;
    }
    const auto parts = shr::exact_decimal::take_apart(decimal);
    // "0.1" becomes digits 1, scale 1 and real 0.1: whole numbers, money and decimals use the
    // digits, floats the double.
    result = {parts.digits, parts.scale, shr_text_to_double(units)};
    return S_OK;
}

// An empty value counts as 0, and a date as its plain double. Types without a case, such as
// VT_NULL, are a mismatch.
HRESULT read_number(const VARIANT& value, number& result) {
    switch (value.vt) {
        case VT_EMPTY: result = {}; return S_OK;
        case VT_I1: result = whole(value.cVal); return S_OK;
        case VT_UI1: result = whole(value.bVal); return S_OK;
        case VT_I2: result = whole(value.iVal); return S_OK;
        case VT_UI2: result = whole(value.uiVal); return S_OK;
        case VT_I4:
        case VT_INT: result = whole(value.lVal); return S_OK;
        case VT_UI4:
        case VT_UINT: result = whole(value.ulVal); return S_OK;
        case VT_I8: result = whole(value.llVal); return S_OK;
        case VT_UI8: result = whole(value.ullVal); return S_OK;
        case VT_BOOL:
            // True is -1, as its 16 bits are all set. The mark lets store_whole tell it from a
            // true -1, which no unsigned type can take.
            result = whole(value.boolVal ? -1 : 0);
            result.is_truth = true;
            return S_OK;
        case VT_R4: result = real(value.fltVal); return S_OK;
        case VT_R8: result = real(value.dblVal); return S_OK;
        case VT_DATE: result = real(value.date); return S_OK;
        case VT_CY: result = {value.cyVal.int64, money_scale}; return S_OK;
        case VT_DECIMAL: {
            const auto decimal = com::to_decimal(value.decVal);
            if (!decimal) return E_INVALIDARG;
            const auto parts = shr::exact_decimal::take_apart(*decimal);
            result = {parts.digits, parts.scale};
            return S_OK;
        }
        case VT_BSTR: return read_text(value.bstrVal, result);
        default: return DISP_E_TYPEMISMATCH;
    }
}

// ---- numbers in their new type

double to_double(const number& value) {
    // A `real` other than 0 without `is_real` comes from a text and is used as read. If it is 0,
    // the digits below decide, as they do for decimals and money.
    if (value.is_real || value.real != 0) return value.real;
    if (value.scale == 0) return static_cast<double>(value.digits);
    shr_dec decimal;
    return shr::exact_decimal::put_together(decimal, {value.digits, value.scale})
               ? shr_dec_to_double(&decimal)
               : 0;
}

// The digits with so many places; nothing when there are more than a decimal can have.
std::optional<i128> with_scale(const number& value, unsigned scale) {
    if (!value.is_real) {
        // Cuts places first, then adds missing ones: 1.5 keeps its digits 15 and scale 1 here, and
        // `raise` makes 15000 of them for a scale of 4.
        shr::exact_decimal::parts parts{rounded(value.digits, value.scale, scale),
                                        std::min(value.scale, scale)};
        return shr::exact_decimal::raise(parts, scale) ? std::optional(parts.digits) : std::nullopt;
    }
    // nearbyint follows the rounding mode, by default to the even neighbour: 2.5 becomes 2 and 3.5
    // becomes 4.
    const double scaled = std::nearbyint(value.real * std::pow(10.0, scale));
    // The limit also keeps the cast to i128 defined. Infinity and NaN fail the comparison and give
    // nothing.
    return std::abs(scaled) < 0x1p96 ? std::optional(static_cast<i128>(scaled)) : std::nullopt;
}

template <class Whole>
HRESULT store_whole(const number& value, Whole& result) {
    // True fills an unsigned type with ones, 255 for VT_UI1, where -1 would overflow.
    if (std::is_unsigned_v<Whole> && value.is_truth) {
        result = value.digits ? static_cast<Whole>(-1) : Whole{0};
        return S_OK;
    }
    const auto digits = with_scale(value, 0);
    // Compared after rounding and in 128 bits, so -0.4 still fits an unsigned type as 0, and 255.6
    // doesn't fit VT_UI1.
    if (!digits || *digits < std::numeric_limits<Whole>::min() || *digits > std::numeric_limits<Whole>::max())
        return DISP_E_OVERFLOW;
    result = static_cast<Whole>(*digits);
    return S_OK;
}

HRESULT store_float(const number& value, float& result) {
    const double wide = to_double(value);
    result = static_cast<float>(wide);
    // 1e300 turns infinite as a float and is an overflow; a value that was infinite before passes.
    return std::isinf(result) && !std::isinf(wide) ? DISP_E_OVERFLOW : S_OK;
}

HRESULT store_date(const number& value, DATE& result) {
    result = to_double(value);
    // The conversion to a calendar date serves as the range check. `result` is already written by
    // then, which does no harm as callers drop it on failure.
    return com::datetime_of(result) ? S_OK : DISP_E_OVERFLOW;
}

HRESULT store_decimal(const number& value, DECIMAL& result) {
    shr_dec decimal;
    const bool is_decimal = value.is_real
                                ? shr_dec_from_double(&decimal, value.real)
                                : shr::exact_decimal::put_together(decimal, {value.digits, value.scale});
    // Two limits apply: the number must fit shr_dec and then DECIMAL. `decimal` is not read when
    // the first step has failed.
    const auto converted = is_decimal ? com::to_automation(decimal) : std::nullopt;
    if (converted) result = *converted;
    return converted ? S_OK : DISP_E_OVERFLOW;
}

// `result.vt` must hold the wanted type before the call, and picks the member that is written.
HRESULT store_number(const number& value, VARIANT& result) {
    switch (result.vt) {
        case VT_I1: return store_whole(value, result.cVal);
        case VT_UI1: return store_whole(value, result.bVal);
        case VT_I2: return store_whole(value, result.iVal);
        case VT_UI2: return store_whole(value, result.uiVal);
        case VT_I4:
        case VT_INT: return store_whole(value, result.lVal);
        case VT_UI4:
        case VT_UINT: return store_whole(value, result.ulVal);
        case VT_I8: return store_whole(value, result.llVal);
        case VT_UI8: return store_whole(value, result.ullVal);
        case VT_BOOL:
            // Looks at both, as floats leave `digits` at 0 and exact numbers leave `real` at 0.
            // Nothing is rounded, so 0.5 is true.
            result.boolVal = value.digits != 0 || value.real != 0 ? VARIANT_TRUE : VARIANT_FALSE;
            return S_OK;
        case VT_R4: return store_float(value, result.fltVal);
        case VT_R8: result.dblVal = to_double(value); return S_OK;
        case VT_DATE: return store_date(value, result.date);
        case VT_CY: {
            const auto digits = with_scale(value, money_scale);
            // Digits that change on the way through 64 bits are too many for VT_CY.
            if (!digits || *digits != static_cast<std::int64_t>(*digits)) return DISP_E_OVERFLOW;
            result.cyVal.int64 = static_cast<std::int64_t>(*digits);
            return S_OK;
        }
        case VT_DECIMAL: {
            const HRESULT stored = store_decimal(value, result.decVal);
            // decVal shares its first bytes with vt, so the type has to be set again after the
            // store.
            result.vt = VT_DECIMAL;
            return stored;
        }
        default: return DISP_E_TYPEMISMATCH;
    }
}

// ---- texts

std::u16string text_of_double(double value) {
    char16_t text[shr_number_text_size];
    return {text, shr_format_double(text, shr_number_text_size, nullptr, value, shr_format_value)};
}

// Writes only the digits that a number of 32 bits has: 0.1 and not 0.10000000149.
std::u16string text_of_float(float value) {
    char digits[32];
    // Without a precision, to_chars writes the fewest digits that lead back to the same float.
    // Read as a double, they go through the same formatting as all other floats.
    const char* const end = std::to_chars(digits, std::end(digits), value).ptr;
    double shortest = value;
    std::from_chars(digits, end, shortest);
    return text_of_double(shortest);
}

std::u16string text_of_decimal(const number& value) {
    shr_dec decimal;
    char16_t text[shr_dec_text_size];
    // Digits that can't form a decimal give an empty text.
    if (!shr::exact_decimal::put_together(decimal, {value.digits, value.scale})) return {};
    return {text, shr_dec_to_string(text, &decimal)};
}

std::u16string text_of_money(const number& value) {
    std::u16string text = text_of_decimal(value);
    // Needs a text with its four places: 100.0000 loses its zeros to become "100." and then its
    // point. Without the places, the zeros of 100 itself would go.
    text.erase(text.find_last_not_of(u'0') + 1);
    if (text.ends_with(u'.')) text.pop_back();
    return text;
}

HRESULT text_of_date(DATE date, std::u16string& text) {
    auto record = com::datetime_of(date);
    if (!record) return E_INVALIDARG;
    // Values between -1 and 1 lie on day zero and are written as a time: 0.5 is noon. 2.0 has no
    // time of day and gives a date, 2.25 a date with 06:00.
    const bool is_time = std::abs(date) < 1;
    char16_t written[shr_datetime_text_size];
    const bool has_time = record->hour || record->minute || record->second;
    const int kind = is_time ? shr_kind_time : has_time ? shr_kind_datetime : shr_kind_date;
    text.assign(written, shr_datetime_format(written, &*record, kind));
    return S_OK;
}

HRESULT write_text(const VARIANT& value, std::uint16_t flags, std::u16string& text) {
    // Handled before read_number, which would widen the float and lose how few digits it needs.
    if (value.vt == VT_R4) {
        text = text_of_float(value.fltVal);
        return S_OK;
    }
    if (value.vt == VT_DATE) return text_of_date(value.date, text);
    // Without the flag a truth value goes on as a number and is written as -1 or 0.
    if (value.vt == VT_BOOL && flags & VARIANT_ALPHABOOL) {
        text = value.boolVal ? u"True" : u"False";
        return S_OK;
    }
    number read;
    if (const HRESULT result = read_number(value, read); FAILED(result)) return result;
    // An empty value was read as 0, but its text is empty and not "0".
    if (value.vt == VT_EMPTY) return S_OK;
    text = read.is_real        ? text_of_double(read.real)
           : value.vt == VT_CY ? text_of_money(read)
                               : text_of_decimal(read);
    return S_OK;
}

// Reads a date, `true` or `false`: texts that are no numbers.
bool read_word(BSTR text, VARIANT& result) {
    if (!text) return false;
    // Tries a date, with or without a time as the parser allows, and then a time alone; the parser
    // returns 0 for success.
    if (result.vt == VT_DATE) {
        shr_datetime record;
        if (shr_datetime_parse(&record, text, shr_kind_datetime) != 0 &&
            shr_datetime_parse(&record, text, shr_kind_time) != 0)
            return false;
        result.date = com::date_of(record);
        return true;
    }
    const bool is_true = shr::same_name(com::view(text), u"true");
    // The words count for VT_BOOL alone. For any other type the text goes on to be read as a
    // number.
    if (result.vt != VT_BOOL || (!is_true && !shr::same_name(com::view(text), u"false"))) return false;
    result.boolVal = is_true ? VARIANT_TRUE : VARIANT_FALSE;
    return true;
}

// ---- objects

HRESULT change_object(const VARIANT& value, std::uint16_t flags, VARTYPE type, com::variant& result) {
    if (type == VT_DISPATCH || type == VT_UNKNOWN) {
        // The result becomes a null pointer of the new type first. A null object thus stays null,
        // and QueryInterface stores its pointer, with the reference it adds, where `result` will
        // release it.
        result = type == VT_DISPATCH ? com::variant(static_cast<IDispatch*>(nullptr))
                                     : com::variant(static_cast<IUnknown*>(nullptr));
        if (!value.punkVal) return S_OK;
        const IID& wanted = type == VT_DISPATCH ? IDispatch::id : IUnknown::id;
        return SUCCEEDED(value.punkVal->QueryInterface(wanted, &result.byref)) ? S_OK : DISP_E_TYPEMISMATCH;
    }
    // Set by a caller who wants no default property read, and by the call at the end of this
    // function.
    if (flags & VARIANT_NOVALUEPROP) return DISP_E_TYPEMISMATCH;
    const auto object = com::reference<IUnknown>(value.punkVal).as<IDispatch>();
    if (!object) return DISP_E_TYPEMISMATCH;
    DISPPARAMS none{};
    com::variant content;
    com::exception ignored;
    // Asks for the default property without arguments. Whatever error the object reports is
    // dropped and becomes a type mismatch.
    const HRESULT asked = object->Invoke(DISPID_VALUE, GUID_NULL, LOCALE_SYSTEM_DEFAULT, DISPATCH_PROPERTYGET,
                                         &none, &content, &ignored, nullptr);
    if (FAILED(asked)) return DISP_E_TYPEMISMATCH;
    // Doesn't ask a second object, which might lead to a third one, and so on for ever.
    return VariantChangeType(&result, &content, flags | VARIANT_NOVALUEPROP, type);
}

HRESULT change(const VARIANT& value, std::uint16_t flags, VARTYPE type, com::variant& result) {
    // Comes first, so arrays and objects of the wanted type are copied without any conversion.
    if (value.vt == type) return VariantCopy(&result, &value);
    // An array can be copied as its own type but not converted, nor can a single value become an
    // array.
    if ((value.vt | type) & VT_ARRAY) return DISP_E_TYPEMISMATCH;
    if (value.vt == VT_DISPATCH || value.vt == VT_UNKNOWN) return change_object(value, flags, type, result);
    if (type == VT_BSTR) {
        std::u16string text;
        if (const HRESULT written = write_text(value, flags, text); FAILED(written)) return written;
        result = com::variant(text);
        // A null text here means that there was no memory for it, even when the text is empty.
        return result.bstrVal ? S_OK : E_OUTOFMEMORY;
    }
    // The readers below stop at a zero character, and would take "12", a zero and "34" for 12.
    if (value.vt == VT_BSTR && com::view(value.bstrVal).find(u'\0') != std::u16string_view::npos)
        return DISP_E_TYPEMISMATCH;
    result = com::variant();
    // Tells read_word and store_number which type to make.
    result.vt = type;
    if (value.vt == VT_BSTR && read_word(value.bstrVal, result)) return S_OK;
    // A text that is no date isn't tried as a number, which would otherwise be taken for a count
    // of days.
    if (value.vt == VT_BSTR && type == VT_DATE) return DISP_E_TYPEMISMATCH;
    number read;
    HRESULT changed = read_number(value, read);
    if (SUCCEEDED(changed)) changed = store_number(read, result);
    return changed;
}

}  // namespace

HRESULT VariantChangeType(VARIANT* target, const VARIANT* source, std::uint16_t flags, VARTYPE type) {
    // Array types pass, since `change` can copy an array to its own type. References can't be a
    // target.
    if (type & VT_BYREF || (!(type & VT_ARRAY) && type > VT_UINT)) return DISP_E_BADVARTYPE;
    com::variant result;
    // A source that refers to a value elsewhere is read through its reference first.
    if (const HRESULT changed = change(com::value_in(*source), flags, type, result); FAILED(changed))
        return changed;
    // The target is cleared after the new value is complete. So source and target may be the same
    // VARIANT, and a failed conversion leaves the target as it was.
    const HRESULT cleared = VariantClear(target);
    if (SUCCEEDED(cleared)) *target = result.release();
    return cleared;
}

namespace com {

static bool is_number(VARTYPE type) {
    // VT_DATE follows VT_CY directly and is left out on purpose of the range: here dates are no
    // numbers.
    return (type >= VT_I2 && type <= VT_CY) || type == VT_BOOL || type == VT_DECIMAL ||
           (type >= VT_I1 && type <= VT_UINT);
}
static bool is_whole_number(VARTYPE type) {
    // Leaves out VT_BOOL, money and decimals, so has_fraction isn't asked for those targets.
    return type == VT_I2 || type == VT_I4 || (type >= VT_I1 && type <= VT_UINT);
}

static bool has_fraction(const VARIANT& value) {
    number read;
    // What can't be read has no fraction here, and the conversion afterwards reports the real
    // error.
    if (FAILED(read_number(value, read))) return false;
    // NaN differs from itself and so counts as having a fraction. Infinity doesn't, and overflows
    // later.
    if (read.is_real) return std::trunc(read.real) != read.real;
    // Drops places that are 0: 2.00 runs down to scale 0 and is whole, while 1.50 stops at its 5.
    for (; read.scale; --read.scale, read.digits /= 10)
        if (read.digits % 10 != 0) return true;
    return false;
}

HRESULT change_exactly(const VARIANT& given, VARTYPE type, variant& result) {
    const bool is_text = given.vt == VT_BSTR;
    // Looks at the bare vt, so an empty value, a date, an object or a reference to a number is no
    // number here.
    if (is_number(type) && !is_number(given.vt) && !is_text) return DISP_E_TYPEMISMATCH;
    if (type == VT_DATE && given.vt != VT_DATE && !is_text) return DISP_E_TYPEMISMATCH;
    // VariantChangeType alone would round 2.5 to a whole number. Here it is refused, also as a
    // text, while 2.0 passes.
    if (is_whole_number(type) && has_fraction(given)) return DISP_E_TYPEMISMATCH;
    if (given.vt == VT_DATE && type == VT_BSTR) {
        const auto text = text_of_moment(given.date, declared_type(given));
        if (text) result = variant(*text);
        return text ? S_OK : E_INVALIDARG;
    }
    // True counts as 1 in a number here, where VariantChangeType would give -1, or 255 for VT_UI1.
    // For VT_BOOL and texts the given value itself is passed on, and VARIANT_ALPHABOOL writes it
    // as a word.
    const variant truth(std::int32_t{given.vt == VT_BOOL && given.boolVal != VARIANT_FALSE});
    const bool counts = given.vt == VT_BOOL && is_number(type) && type != VT_BOOL;
    return VariantChangeType(&result, counts ? &truth : &given, VARIANT_ALPHABOOL, type);
}

}  // namespace com

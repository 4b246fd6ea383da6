// Values as text: in their usual form, which programs read, or through a display mask (shr/mask.h), which
// uses the signs of the user's country.
//
// The usual form is what the masks [GENERAL], [SHORTDATE] and [TIME] give in the plain country
// (shr/country.h). It is written without them.
#include "formatting.h"

#include <charconv>

#include "blobs.h"
#include "calendar.h"
#include "objmgr/backing.h"
#include "shr/mask.h"
#include "shr/number.h"
#include "shr/text.h"
#include "systemtypes/ole.h"
#include "win/guard.h"

using namespace sysfunc;

namespace {

// A buffer whose size counts the ending 0. The functions that write to one cut the text and give its length.
struct room {
    char16_t* text;
    std::uint32_t size;
};

std::uint32_t write_text(room to, std::u16string_view from) {
    if (!to.size) return 0;
    std::size_t length = from.copy(to.text, to.size - 1);
    to.text[length] = 0;
    return static_cast<std::uint32_t>(length);
}

// Returns the double with the same digits: the real 0.1 is written as 0.1, not as 0.10000000149.
double widen(float number) {
    char digits[32];
    double wide = number;
    std::from_chars(digits, std::to_chars(digits, std::end(digits), number).ptr, wide);
    return wide;
}

// The mask is a compiled one, or null for the usual form.
std::uint32_t write_number(COB_THIS* session, room to, const value_record& value, const char16_t* mask) {
    int mode = value.is_null() ? shr_format_null : shr_format_value;
    return numbers::visit(value.type, [&](auto type) {
        auto number = numbers::get<type>(session, value);
        if constexpr (type == type_decimal)
            return shr_format_decimal(to.text, to.size, mask, &number, mode);
        else if constexpr (type == type_double)
            return shr_format_double(to.text, to.size, mask, number, mode);
        else if constexpr (type == type_real)
            return shr_format_double(to.text, to.size, mask, widen(number), mode);
        else
            return shr_format_longlong(to.text, to.size, mask, number, mode);
    });
}

std::uint32_t write_moment(COB_THIS* session, room to, const value_record& value, const char16_t* mask) {
    const shr_datetime* held = moment_in(session, value);
    shr_datetime moment = held ? joined(*held, *held) : first_day;
    if (mask || value.is_null()) return shr_format_datetime(to.text, to.size, mask, &moment, value.is_null());
    int kind = value.type == type_date   ? shr_kind_date
               : value.type == type_time ? shr_kind_time
                                         : shr_kind_datetime;
    char16_t usual[shr_datetime_text_size];
    return write_text(to, {usual, shr_datetime_format(usual, &moment, kind)});
}

// Text of a string or a boolean; it ends with 0.
std::u16string_view text_in(COB_THIS* session, const value_record& value) {
    if (value.is_null()) return u"";
    if (value.type == type_boolean) return value.as_uint() ? u"true" : u"false";
    auto* text = static_cast<const char16_t*>(ot_get_valptr(session, &value));
    return {text ? text : u"", shr_text_length(text)};
}

bool is_general(const char16_t* mask) { return *mask == u'[' && shr_text_same_name(mask, u"[GENERAL]"); }

// Compiles the mask. Returns null where the usual form will do. A wrong mask writes nothing.
const char16_t* compile(const char16_t* mask, std::uint16_t type, char16_t* compiled) {
    if (!*mask) return nullptr;
    const shr::country& its = shr::user_country();
    const bool is_number = type != type_date && type != type_time && type != type_datetime;
    if (is_general(mask)) {
        if (its.is_plain) return nullptr;
        mask = type == type_date       ? u"[SHORTDATE]"
               : type == type_time     ? u"[TIME]"
               : type == type_datetime ? u"[SHORTDATE] [TIME]"
                                       : mask;
    }
    if (is_number)
        shr_format_compile_number(compiled, mask, shr_mask_size, 0, its);
    else
        shr_format_compile_datetime(compiled, mask, shr_mask_size, its);
    return compiled;
}

// Gives the text at an address that a native function has returned. Empty when it can't be read to its end.
std::uint32_t give_text_at(COB_THIS* session, std::int64_t address) {
    constexpr std::size_t longest = 32767;
    std::u16string text;
    auto read = [&] {
        auto* place = reinterpret_cast<const char*>(address);
        for (char16_t unit; text.size() < longest; place += sizeof unit) {
            std::memcpy(&unit, place, sizeof unit);
            if (!unit) break;
            text += unit;
        }
    };
    return give_text(session, address && !win::guard(read) ? std::u16string_view(text) : u"");
}

std::uint32_t give_number_text(COB_THIS* session, const value_record& value, const char16_t* mask) {
    if (shr_fold_case(*mask) == u'a' && shr_text_same_name(mask, u"address"))
        return give_text_at(session, value.is_null() ? 0 : ot_get_longlong_value(session, &value));
    char16_t compiled[shr_mask_size], text[shr_mask_size];
    mask = compile(mask, value.type, compiled);
    return give_text(session, {text, write_number(session, {text, shr_mask_size}, value, mask)});
}

std::uint32_t give_moment_text(COB_THIS* session, const value_record& value, const char16_t* mask) {
    char16_t compiled[shr_mask_size], text[shr_mask_size];
    mask = compile(mask, value.type, compiled);
    return give_text(session, {text, write_moment(session, {text, shr_mask_size}, value, mask)});
}

std::uint32_t give_masked_text(COB_THIS* session, std::u16string_view value, bool null,
                               const char16_t* mask) {
    if (!*mask || is_general(mask)) return give_text(session, value);
    char16_t compiled[shr_mask_size];
    if (shr_format_compile_string(compiled, mask, shr_mask_size) != 0) return give_text(session, u"");
    std::size_t longest = std::min<std::size_t>(shr_text_length(mask) + value.size(), values::longest_text);
    char16_t* text = make_text(session, longest);
    if (text) shr_format_string(text, static_cast<std::uint32_t>(longest) + 1, compiled, value.data(), null);
    return give_cell(session, type_string, text);
}

// Only an object of automation has a text: that of its default property.
std::uint32_t give_object_text(COB_THIS* session, const value_record& value, const char16_t* mask) {
    OB_OBJECT* object = holds_object(value) && !value.is_null() ? value.pointer<OB_OBJECT>() : nullptr;
    if (!object)
        return give_masked_text(session, u"", true, value.type == system_type::oleobject::id ? mask : u"");
    char16_t* const text = objmgr::text_behind(session, object);
    return text ? give_cell(session, type_string, text) : give_text(session, u"");
}

std::uint32_t give_blob_text(COB_THIS* session, const value_record& value, arguments& given) {
    const value_record* second = given.has_more() ? given.value() : nullptr;
    if (given.has_null()) return give_null(session, type_string);
    auto* blob = static_cast<const ob_blob*>(ot_get_valptr(session, &value));
    // A second argument must be an encoding, and not a mask.
    if (!blob || value.is_array() || (second && second->type == type_string)) return give_text(session, u"");
    std::uint32_t encoding = second ? second->as_uint() : std::uint32_t{encoding_utf16le};
    return give_text(session, read_text({blob->data, blob->length}, encoding));
}

}  // namespace

std::uint32_t FN_FormatData(COB_THIS* session, const value_record* value, char16_t* text,
                            std::uint32_t size) {
    room to{text, size};
    write_text(to, value->is_null() ? u"null" : u"");
    if (value->is_null()) return 1;
    if (value->is_array()) return 0;
    char16_t unit = value->as_uint(), compiled[shr_mask_size];
    if (is_number(*value))
        write_number(session, to, *value, compile(u"[GENERAL]", value->type, compiled));
    else if (is_moment(*value))
        write_moment(session, to, *value, compile(u"[GENERAL]", value->type, compiled));
    else if (value->type == type_string || value->type == type_boolean)
        write_text(to, text_in(session, *value));
    else if (value->type == type_char)
        write_text(to, {&unit, 1});
    else
        return 0;
    return 1;
}

// With a mask, even a null value has a text.
OV_EXPORT std::uint32_t fnString(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const value_record& value = *given.value();
    if (value.type == type_blob) return give_blob_text(session, value, given);
    const value_record& last = given.has_more() ? *given.value() : value;
    if (last.is_null()) return give_null(session, type_string);
    const char16_t* mask = count > 1 && last.type == type_string ? text_in(session, last).data() : u"";
    if (is_number(value)) return give_number_text(session, value, mask);
    if (is_moment(value)) return give_moment_text(session, value, mask);
    if (value.is_array()) return give_text(session, u"");
    if (is_class_type(value.type)) return give_object_text(session, value, mask);
    // A char that is not null has become a string.
    bool is_text = value.type == type_string || value.type == type_boolean || value.type == type_char;
    if (!is_text) return give_text(session, u"");
    return give_masked_text(session, text_in(session, value), value.is_null(), mask);
}

OV_EXPORT std::uint32_t fnFromUnicode(COB_THIS* session, std::uint32_t count) {
    return fnString(session, count);
}

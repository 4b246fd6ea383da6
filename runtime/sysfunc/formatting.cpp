#include "formatting.h"

#include <charconv>

#include "calls.h"
#include "convert.h"
#include "engine.h"
#include "shr/datetime.h"
#include "shr/number.h"
#include "shr/text.h"

namespace {

constexpr std::uint32_t function_missing = 20515;

void write_text(char16_t* text, std::uint32_t size, std::u16string_view from) {
    if (size) text[from.copy(text, size - 1)] = 0;
}

// A real's digits end where it is told from its neighbours, not where the double is.
double widen(float number) {
    char digits[32];
    double wide = number;
    std::from_chars(digits, std::to_chars(digits, std::end(digits), number).ptr, wide);
    return wide;
}

void write_datetime(char16_t* text, std::uint32_t size, const shr_datetime* value, int kind) {
    char16_t written[shr_datetime_text_size];
    write_text(text, size, {written, shr_datetime_format(written, value, kind)});
}

// False for what has no usual form. The value is not null.
bool write_value(COB_THIS* session, const value_record& value, char16_t* text, std::uint32_t size) {
    if (value.is_array()) return false;
    switch (value.type) {
        case type_int:
        case type_long:
        case type_uint:
        case type_ulong:
        case type_byte:
        case type_longptr:
        case type_longlong:
            shr_format_longlong(text, size, nullptr, ot_get_longlong_value(session, &value),
                                shr_format_value);
            return true;
        case type_real:
            shr_format_double(text, size, nullptr, widen(ot_get_float_value(session, &value)),
                              shr_format_value);
            return true;
        case type_double:
            shr_format_double(text, size, nullptr, ot_get_double_value(session, &value), shr_format_value);
            return true;
        case type_decimal:
            shr_format_decimal(text, size, nullptr, static_cast<shr_dec*>(ot_get_valptr(session, &value)),
                               shr_format_value);
            return true;
        case type_string: {
            auto* from = static_cast<const char16_t*>(ot_get_valptr(session, &value));
            write_text(text, size, from ? from : u"");
            return true;
        }
        case type_boolean: write_text(text, size, value.as_uint() ? u"true" : u"false"); return true;
        case type_date:
        case type_time:
        case type_datetime: {
            int kind = value.type == type_date   ? shr_kind_date
                       : value.type == type_time ? shr_kind_time
                                                 : shr_kind_datetime;
            write_datetime(text, size, static_cast<shr_datetime*>(ot_get_valptr(session, &value)), kind);
            return true;
        }
        default: return false;
    }
}

}  // namespace

std::uint32_t FN_FormatData(COB_THIS* session, const value_record* value, char16_t* text,
                            std::uint32_t size) {
    write_text(text, size, value->is_null() ? u"null" : u"");
    return value->is_null() || write_value(session, *value, text, size);
}

// Display masks and the encodings of blobs are not known yet.
OV_EXPORT std::uint32_t fnString(COB_THIS* session, std::uint32_t count) {
    value_record* value = ot_get_next_evaled_arg(session);
    std::uint32_t no_mask = 0;
    const char16_t* mask = count > 1 && value->type != type_blob ? values::next_text(session, &no_mask) : u"";
    if (no_mask || (count == 1 && value->is_null())) {
        ot_set_null_return_val(session, type_string);
        return 1;
    }
    if (*mask || value->type == type_blob) return rt_formatted_error(session, function_missing, u"string"), 1;
    if (value->type == type_string && !value->is_null()) {
        ot_set_return_val(session, value);
        return 1;
    }
    char16_t text[512];
    write_text(text, std::size(text), u"");
    if (!value->is_null()) write_value(session, *value, text, std::size(text));
    value_record result{0, value_word::heap, type_string};
    result.set_pointer(ob_dup_string(session, text));
    ot_set_return_val(session, &result);
    return 1;
}

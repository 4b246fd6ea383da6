#include "valuetrace.h"

#include "objmgr/arrays.h"
#include "objmgr/classes.h"
#include "objmgr/objects.h"
#include "shr/format.h"
#include "shr/number.h"
#include "valueforms.h"
#include "values/numbers.h"

namespace distrib {

static std::u16string text_of(COB_THIS* session, const value_record& value) {
    const void* const data = ot_get_valptr(session, &value);
    switch (value.type) {
        case type_void:
        case type_any: return u"";
        case type_string: {
            const std::u16string_view text = data ? static_cast<const char16_t*>(data) : u"";
            return std::u16string(text.substr(0, 30));
        }
        case type_char: return std::u16string(1, value.as_uint());
        case type_boolean: return value.bits ? u"true" : u"false";
        case type_blob:
            return shr::format(u"of %u bytes", data ? static_cast<const ob_blob*>(data)->length : 0);
        case type_date:
        case type_time:
        case type_datetime: {
            char16_t text[shr_datetime_text_size];
            if (data)
                shr_datetime_format(text, static_cast<const shr_datetime*>(data), datetime_kind(value.type));
            return data ? text : u"";
        }
    }
    char16_t text[shr_number_text_size];
    const shr_dec number = numbers::read<shr_dec>(session, value);
    shr_format_decimal(text, shr_number_text_size, nullptr, &number, shr_format_value);
    return text;
}

static std::u16string describe(COB_THIS* session, const value_record& value) {
    const char16_t* const type = ob_get_type_name(session, &value);
    std::u16string line = type ? type : u"";
    if (value.is_null()) return line + u" null";
    if (value.is_array())
        return line + shr::format(u" array of %u items", value.bits ? value.pointer<ob_array>()->size() : 0);
    if (holds_object(value)) return line + (value.bits ? u" object" : u" without an object");
    if (is_class_type(value.type)) return line + shr::format(u" %d", std::int32_t(value.as_int()));
    return line + u" " + text_of(session, value);
}

void trace_value(connection_trace& trace, COB_THIS* session, std::u16string_view verb,
                 const value_record& value) {
    if (trace.is_on(trace_arguments))
        trace.line(trace_arguments, std::u16string(verb) + u" " + describe(session, value));
}

}  // namespace distrib

#include "membertext.h"

#include <charconv>
#include <cstring>

#include "objmgr/arrays.h"
#include "objmgr/carriedtypes.h"
#include "objmgr/linker.h"
#include "objmgr/prototypes.h"
#include "shr/datetime.h"
#include "shr/decimal.h"
#include "shr/format.h"
#include "values/convert.h"
#include "varinfo.h"

namespace {

std::u16string wide(std::string_view text) { return {text.begin(), text.end()}; }

// Writes as many digits as are needed to read the same number again.
template <typename Number>
std::u16string number_text(Number number) {
    char digits[64];
    return wide({digits, std::to_chars(digits, std::end(digits), number).ptr});
}

std::u16string in_quotes(std::u16string_view text) {
    constexpr std::u16string_view special = u"\b\t\n\v\f\r\"~", written = u"btnvfr\"~";
    std::u16string quoted = u"\"";
    for (const char16_t unit : text) {
        const std::size_t place = special.find(unit);
        if (place != special.npos) quoted += u'~';
        quoted += place == special.npos ? unit : written[place];
    }
    return quoted + u'"';
}

std::u16string date_text(const shr_datetime& date) {
    return shr::format("Date(\"%d-%d-%d\")", date.year + 1900, date.month + 1, int{date.day});
}
std::u16string time_text(const shr_datetime& time) {
    return shr::format("Time(\"%d:%d:%d.%06d\")", int{time.hour}, int{time.minute}, int{time.second},
                       time.microsecond);
}

template <typename T>
T stored(const value_record& value) {
    T read{};
    if (value.kind() == storage_kind::heap && value.bits)
        std::memcpy(&read, value.pointer<void>(), sizeof read);
    return read;
}

// Returns the value as a literal; empty for a type that has none.
std::u16string literal(const value_record& value) {
    switch (value.type) {
        case type_int: return number_text(value.as_int());
        case type_long: return number_text(value.as_long());
        case type_uint: return number_text(value.as_uint());
        case type_ulong: return number_text(value.as_ulong());
        case type_byte: return number_text(std::uint32_t{value.as_byte()});
        case type_longlong:
            return number_text(value.kind() == storage_kind::heap ? stored<std::int64_t>(value)
                                                                  : value.as_longptr());
        case type_real: return number_text(value.as_real());
        case type_double: return number_text(stored<double>(value));
        case type_decimal: {
            char16_t text[shr_dec_text_size];
            const shr_dec number = stored<shr_dec>(value);
            return {text, shr_dec_to_string(text, &number)};
        }
        case type_boolean: return value.as_int() ? u"TRUE" : u"FALSE";
        case type_string: return in_quotes(value.bits ? value.pointer<const char16_t>() : u"");
        case type_char: return in_quotes(std::u16string(1, static_cast<char16_t>(value.bits)));
        case type_date: return date_text(stored<shr_datetime>(value));
        case type_time: return time_text(stored<shr_datetime>(value));
        case type_datetime: {
            const auto both = stored<shr_datetime>(value);
            return u"DateTime(" + date_text(both) + u"," + time_text(both) + u")";
        }
    }
    return {};
}

std::u16string bounds_text(COB_THIS* session, const ob_arraydef* bounds) {
    const shr::heap_owner text(session->heap, devtools::format_bounds(session, bounds));
    return text ? text.get() : u"";
}

std::u16string access_word(std::uint32_t access, std::u16string_view what) {
    constexpr std::u16string_view words[] = {u"", u"Private", u"Protected", u"System"};
    return access == access_public ? u"" : std::u16string(words[access & 3]).append(what).append(u" ");
}

bool is_known_to_others(COB_THIS* session, ob_group* group, std::uint16_t type) {
    if (!is_class_type(type) || is_system_class(type)) return true;
    std::uint16_t group_id;
    return ob_global_reference(session, ot_get_class_name(session, group, type), &group_id) ==
           objmgr::class_declared(session, group, type);
}

// Empty for a type that only its own entry knows.
std::u16string type_text(COB_THIS* session, ob_group* group, const value_record& place,
                         const devtools::renamed_class& renamed) {
    const std::u16string_view name = ot_get_class_name(session, group, place.type);
    if (name == renamed.name) return std::u16string(renamed.written);
    if (!is_known_to_others(session, group, place.type)) return {};
    const std::size_t room = objmgr::room_of(place);
    return std::u16string(name) + (room == objmgr::unlimited_room ? u"" : u"{" + number_text(room) + u"}");
}

std::u16string argument_text(COB_THIS* session, ob_group* group, const ob_prototype_argument& argument,
                             const devtools::renamed_class& renamed) {
    if (argument.mode() == pass_variable) return u"...";
    const std::u16string type = type_text(session, group, objmgr::as_place(argument), renamed);
    if (type.empty()) return {};
    std::u16string text = argument.mode() == pass_reference  ? u"Ref "
                          : argument.mode() == pass_readonly ? u"ReadOnly "
                                                             : u"";
    text.append(type).append(u" ");
    if (argument.name != no_offset) text += group->types->name_pool->text(argument.name);
    if (argument.is_array()) text += bounds_text(session, objmgr::bounds_of(group, argument));
    return text;
}

}  // namespace

std::u16string devtools::field_line(COB_THIS* session, ob_group* group, const ob_field_info& field,
                                    const renamed_class& renamed) {
    const bool is_constant = field.flags & field_is_constant;
    const std::u16string type = type_text(session, group, field.initial, renamed);
    std::u16string value = is_constant ? literal(field.initial) : u"";
    if (const char16_t* const item = name_of_item(session, group->id, field.initial.type, field.initial))
        value = type + u"." + item;
    if (type.empty() || (is_constant && value.empty())) return {};
    std::u16string line = is_constant ? u"   Constant " : u"   ";
    line += access_word(field.read_access, u"Read") + access_word(field.write_access, u"Write");
    line.append(type).append(u" ").append(field.name);
    if (field.initial.is_array()) line += bounds_text(session, field.bounds);
    if (is_constant) line.append(u" = ").append(value);
    return line + u"\r\n";
}

std::u16string devtools::routine_line(COB_THIS* session, ob_group* group, const ob_prototype& prototype,
                                      const renamed_class& renamed) {
    std::u16string result;
    if (prototype.return_type != type_void) {
        // The decimal places of a result are only known to the script.
        result = type_text(session, group, {0, no_places << 1, prototype.return_type}, renamed);
        if (result.empty()) return {};
        result += prototype.flags & ob_prototype::returns_array ? u"[] " : u" ";
    }
    std::u16string line = u"   ";
    if (prototype.is_event())
        line += result.empty() ? u"event " : u"event type " + result;
    else
        line += result.empty() ? u"subroutine " : u"function " + result;
    line.append(objmgr::without_mark(objmgr::name_of(group, prototype))).append(u" (");
    const ob_prototype_argument* arguments = objmgr::arguments_of(group, prototype);
    for (unsigned i = 0; i < prototype.argument_count(); ++i) {
        const std::u16string argument = argument_text(session, group, arguments[i], renamed);
        if (argument.empty()) return {};
        line.append(i ? u", " : u"").append(argument);
    }
    return line + u")\r\n";
}

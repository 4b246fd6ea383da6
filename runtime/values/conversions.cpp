// Conversions between the simple types. One table has a routine for each pair that can be converted;
// functions such as ot_get_int_value convert a number alike, but leave the record as it is.
#include "objmgr/arrays.h"
#include "values/convert.h"
#include "values/numbers.h"

namespace numbers {

std::int64_t low_bits(double value) {
    if (!std::isfinite(value)) return 0;
    const double rest = std::fmod(value, 0x1p64);
    const auto size = static_cast<std::uint64_t>(std::fabs(rest));
    return static_cast<std::int64_t>(rest < 0 ? 0 - size : size);
}

template <typename To>
To read(COB_THIS* session, const value_record& record) {
    return visit(record.type, [&](auto type) { return convert<To>(get<type>(session, record)); });
}

template std::int16_t read(COB_THIS*, const value_record&);
template std::uint16_t read(COB_THIS*, const value_record&);
template std::uint8_t read(COB_THIS*, const value_record&);
template std::int32_t read(COB_THIS*, const value_record&);
template std::uint32_t read(COB_THIS*, const value_record&);
template std::int64_t read(COB_THIS*, const value_record&);
template float read(COB_THIS*, const value_record&);
template double read(COB_THIS*, const value_record&);
template shr_dec read(COB_THIS*, const value_record&);

}  // namespace numbers

namespace {

using numbers::number;
using numbers::storage_of;

constexpr std::uint16_t null_of(const value_record& record) { return record.flags & value_flag::null; }

void become(value_record& record, std::uint16_t type, std::uint16_t word) {
    record.flags = word | null_of(record);
    record.type = type;
}

double* copy_to_cell(COB_THIS* session, const double& value) { return ob_dup_double(session, &value); }
std::int64_t* copy_to_cell(COB_THIS* session, const std::int64_t& value) {
    return ob_dup_longlong(session, &value);
}
shr_dec* copy_to_cell(COB_THIS* session, const shr_dec& value) { return ob_dup_dec(session, &value); }

// Returns 0, and changes nothing, when there is no memory for the new cell. Null needs no cell.
template <std::uint16_t source, std::uint16_t target>
std::uint32_t convert_number(COB_THIS* session, value_record* record) {
    using from = storage_of<source>;
    using to = storage_of<target>;
    constexpr bool low_bits_suffice = std::integral<number<source>> && std::integral<number<target>> &&
                                      !from::in_cell && sizeof(number<target>) <= sizeof(number<source>);
    if constexpr (to::in_cell) {
        void* cell = nullptr;
        if (!record->is_null()) {
            cell = copy_to_cell(session,
                                numbers::convert<number<target>>(numbers::get<source>(session, *record)));
            if (!cell) return 0;
        }
        record->set_pointer(cell);
    } else if constexpr (!low_bits_suffice) {
        numbers::put_inline<target>(*record,
                                    numbers::convert<number<target>>(numbers::get<source>(session, *record)));
    }
    become(*record, target, to::flags);
    return 1;
}

std::uint32_t keep(COB_THIS*, value_record*) { return 1; }

// The record stays a longptr whose low half reads as the long.
std::uint32_t longptr_to_long(COB_THIS*, value_record* record) {
    record->bits = static_cast<std::uint64_t>(std::int64_t{record->as_long()});
    become(*record, type_longptr, value_word::inline64);
    return 1;
}

std::uint32_t become_string(value_record* record, char16_t* text) {
    if (!text && !record->is_null()) return 0;
    record->set_pointer(text);
    become(*record, type_string, value_word::heap);
    return 1;
}

std::uint32_t char_to_string(COB_THIS* session, value_record* record) {
    return become_string(record,
                         record->is_null() ? nullptr : ot_get_string_from_char(session, record->as_uint()));
}

std::uint32_t string_to_char(COB_THIS* session, value_record* record) {
    record->bits = record->is_null() ? u'\0' : ot_get_char_value(session, record);
    become(*record, type_char, value_word::inline16);
    return 1;
}

using conversion_row = std::array<ot_conversion, simple_type_count>;
using conversion_table = std::array<conversion_row, simple_type_count>;

template <std::uint16_t source, std::uint16_t target>
constexpr ot_conversion between_numbers() {
    if constexpr (source == target)
        return nullptr;
    else
        return convert_number<source, target>;
}
template <std::uint16_t source, std::uint16_t... targets>
constexpr conversion_row from_number() {
    conversion_row row{};
    ((row[targets] = between_numbers<source, targets>()), ...);
    return row;
}
// The conversions from each of these types to each other.
template <std::uint16_t... types>
constexpr conversion_table among_numbers() {
    conversion_table table{};
    ((table[types] = from_number<types, types...>()), ...);
    return table;
}

constexpr conversion_table conversions = [] {
    conversion_table table = among_numbers<type_int, type_long, type_real, type_double, type_decimal,
                                           type_uint, type_ulong, type_longlong, type_byte>();
    for (std::uint16_t type : {type_blob, type_date, type_time, type_datetime, type_cursor, type_dbproc,
                               type_basictype, type_longptr})
        table[type][type] = keep;
    table[type_longptr][type_long] = longptr_to_long;
    table[type_char][type_string] = char_to_string;
    table[type_string][type_char] = string_to_char;
    return table;
}();

template <typename To>
To take(COB_THIS* session, value_record* record, To (*reader)(COB_THIS*, const value_record*)) {
    To value = reader(session, record);
    ot_free_val_ptr(session, record);
    return value;
}

}  // namespace

ot_conversion values::find_conversion(std::uint16_t source, std::uint16_t target) {
    return source < simple_type_count && target < simple_type_count ? conversions[source][target] : nullptr;
}

std::uint32_t ot_cnv_string_to_chararray(COB_THIS* session, value_record* record) {
    auto* text = static_cast<const char16_t*>(ot_get_valptr(session, record));
    value_record array;
    ot_create_chararray_from_string(session, record->is_null() ? nullptr : text, &array);
    if (!array.bits) return 0;
    *record = array;
    return 1;
}

std::uint32_t ot_cnv_chararray_to_string(COB_THIS* session, value_record* record) {
    return become_string(record, record->is_null()
                                     ? nullptr
                                     : ot_get_string_from_chararray(session, record->pointer<ob_array>()));
}

std::int16_t ot_get_int_value(COB_THIS* session, const value_record* record) {
    return record->type == type_boolean ? record->as_int() : numbers::read<std::int16_t>(session, *record);
}
std::uint16_t ot_get_uint_value(COB_THIS* session, const value_record* record) {
    return numbers::read<std::uint16_t>(session, *record);
}
std::uint8_t ot_get_byte_value(COB_THIS* session, const value_record* record) {
    return numbers::read<std::uint8_t>(session, *record);
}
std::int32_t ot_get_long_value(COB_THIS* session, const value_record* record) {
    return numbers::read<std::int32_t>(session, *record);
}
std::uint32_t ot_get_ulong_value(COB_THIS* session, const value_record* record) {
    return numbers::read<std::uint32_t>(session, *record);
}
std::int64_t ot_get_longptr_value(COB_THIS* session, const value_record* record) {
    return numbers::read<std::int64_t>(session, *record);
}
std::int64_t ot_get_longlong_value(COB_THIS* session, const value_record* record) {
    return numbers::read<std::int64_t>(session, *record);
}
float ot_get_float_value(COB_THIS* session, const value_record* record) {
    return numbers::read<float>(session, *record);
}
double ot_get_double_value(COB_THIS* session, const value_record* record) {
    return numbers::read<double>(session, *record);
}
shr_dec* ot_get_dec_value(COB_THIS* session, const value_record* record) {
    return record->is_null() ? nullptr : copy_to_cell(session, numbers::read<shr_dec>(session, *record));
}

std::int16_t ot_convert_to_int(COB_THIS* session, value_record* record) {
    return take(session, record, ot_get_int_value);
}
std::uint16_t ot_convert_to_uint(COB_THIS* session, value_record* record) {
    return take(session, record, ot_get_uint_value);
}
std::uint8_t ot_convert_to_byte(COB_THIS* session, value_record* record) {
    return take(session, record, ot_get_byte_value);
}
std::int32_t ot_convert_to_long(COB_THIS* session, value_record* record) {
    return take(session, record, ot_get_long_value);
}
std::uint32_t ot_convert_to_ulong(COB_THIS* session, value_record* record) {
    return take(session, record, ot_get_ulong_value);
}
std::int64_t ot_convert_to_longptr(COB_THIS* session, value_record* record) {
    return take(session, record, ot_get_longptr_value);
}
std::int64_t ot_convert_to_longlong(COB_THIS* session, value_record* record) {
    return take(session, record, ot_get_longlong_value);
}
float ot_convert_to_float(COB_THIS* session, value_record* record) {
    return take(session, record, ot_get_float_value);
}
double ot_convert_to_double(COB_THIS* session, value_record* record) {
    return take(session, record, ot_get_double_value);
}
shr_dec* ot_convert_to_dec(COB_THIS* session, value_record* record) {
    return take(session, record, ot_get_dec_value);
}

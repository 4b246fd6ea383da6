// Converts values of any type to numbers, dates and times.
//
// None of these functions fails: for what can't be converted they give 0, 1900-01-01 or 00:00:00, and null as
// a datetime. A text is read by the grammars of shr/number.h and shr/datetime.h; a blob holds a value as
// BlobEdit has put it there.
#include "blobs.h"
#include "calendar.h"
#include "shr/decimalparts.h"
#include "values/textnumbers.h"

using namespace sysfunc;

namespace {

// Null when the value is not of that type.
template <typename Data>
const Data* data_in(COB_THIS* session, const value_record& value, std::uint16_t type) {
    if (value.type != type || value.is_array()) return nullptr;
    return static_cast<const Data*>(ot_get_valptr(session, &value));
}

template <std::uint16_t type>
numbers::number<type> number_of(COB_THIS* session, const value_record& value) {
    numbers::number<type> number = numbers::zero<numbers::number<type>>;
    if (auto* text = data_in<char16_t>(session, value, type_string)) {
        number = text_numbers::read<type>(text, values::argument_length(session, value));
    } else if (auto* blob = data_in<ob_blob>(session, value, type_blob)) {
        if (blob->length >= sizeof number) std::memcpy(&number, blob->data, sizeof number);
        if constexpr (type == type_decimal)
            if (!shr::is_decimal(number)) return shr_dec_zero;
    } else if (is_number(value)) {
        number = numbers::read_as<type>(session, value);
    }
    return number;
}

template <std::uint16_t type>
std::uint32_t give_converted(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const value_record* value = given.value();
    if (given.has_null()) return give_null(session, type);
    return give_number<type>(session, number_of<type>(session, *value));
}

// Reads a date or a time, also from a text that has both.
std::optional<shr_datetime> moment_of_text(const char16_t* text, int kind) {
    shr_datetime moment;
    return read_moment(moment, text, kind) ? std::optional(moment) : std::nullopt;
}

// Reads a date or time from bytes: as UTF-16 text, or else as a shr_datetime. Fewer bytes than that has give
// nothing.
std::optional<shr_datetime> moment_of_blob(const ob_blob& blob, int kind) {
    shr_datetime stored;
    if (blob.length < sizeof stored) return std::nullopt;
    std::u16string text = read_text({blob.data, blob.length}, encoding_utf16le);
    for (int each : {shr_kind_datetime, kind})
        if (std::optional<shr_datetime> read = moment_of_text(text.c_str(), each)) return read;
    std::memcpy(&stored, blob.data, sizeof stored);
    return stored;
}

std::optional<shr_datetime> moment_of(COB_THIS* session, const value_record& value, int kind) {
    if (auto* text = data_in<char16_t>(session, value, type_string)) return moment_of_text(text, kind);
    if (auto* blob = data_in<ob_blob>(session, value, type_blob)) return moment_of_blob(*blob, kind);
    if (const shr_datetime* moment = moment_in(session, value)) return *moment;
    return std::nullopt;
}

// Returns a year or an hour. A number that is too large stays so, and is refused later.
int field_of(COB_THIS* session, const value_record& value) {
    std::int64_t number = is_number(value) ? ot_get_longlong_value(session, &value) : 0;
    return static_cast<int>(std::clamp<std::int64_t>(number, -1, INT32_MAX));
}

}  // namespace

OV_SYSTEM_FUNCTION(fnByte, give_converted<type_byte>)
OV_SYSTEM_FUNCTION(fnInteger, give_converted<type_int>)
OV_SYSTEM_FUNCTION(fnLong, give_converted<type_long>)
OV_SYSTEM_FUNCTION(fnLonglong, give_converted<type_longlong>)
OV_SYSTEM_FUNCTION(fnReal, give_converted<type_real>)
OV_SYSTEM_FUNCTION(fnDouble, give_converted<type_double>)
OV_SYSTEM_FUNCTION(fnDec, give_converted<type_decimal>)

OV_EXPORT std::uint32_t fnLong2(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    std::uint32_t low = given.uint_number(), high = given.uint_number();
    if (given.has_null()) return give_null(session, type_long);
    return give_long(session, static_cast<std::int32_t>(high << 16 | low));
}

OV_EXPORT std::uint32_t fnLonglong2(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    std::uint64_t low = given.ulong_number(), high = given.ulong_number();
    if (given.has_null()) return give_null(session, type_longlong);
    return give_longlong(session, static_cast<std::int64_t>(high << 32 | low));
}

// Date(value) or Date(year, month, day). The result is null only when the first argument is.
OV_EXPORT std::uint32_t fnDate(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const value_record* first = given.value();
    if (given.has_null()) return give_null(session, type_date);
    shr_datetime date = first_day;
    if (given.has_more()) {
        int month = given.int_number(), day = given.int_number();
        if (!given.has_null()) shr_datetime_set(&date, field_of(session, *first), month, day, 0, 0, 0, 0);
    } else {
        date = moment_of(session, *first, shr_kind_date).value_or(date);
    }
    return give_datetime(session, type_date, date_of(date));
}

// Time(value) or Time(hour, minute, second, microsecond). The result is null only when the first argument is.
OV_EXPORT std::uint32_t fnTime(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const value_record* first = given.value();
    if (given.has_null()) return give_null(session, type_time);
    shr_datetime time{};
    if (given.has_more()) {
        int minute = given.int_number(), second = given.int_number();
        std::uint32_t microsecond = given.has_more() ? given.ulong_number() : 0;
        if (!given.has_null())
            shr_datetime_set(&time, 0, 0, 0, field_of(session, *first), minute, second, microsecond);
    } else {
        time = moment_of(session, *first, shr_kind_time).value_or(time);
    }
    return give_datetime(session, type_time, time_of(time));
}

// DateTime(value) or DateTime(date, time).
OV_EXPORT std::uint32_t fnDateTime(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const value_record* first = given.value();
    std::optional<shr_datetime> date;
    if (!given.has_null()) date = moment_of(session, *first, shr_kind_datetime);
    if (!date) return give_null(session, type_datetime);
    shr_datetime time = given.has_more() ? given.datetime() : first->type == type_date ? first_day : *date;
    if (given.has_null()) return give_null(session, type_datetime);
    return give_datetime(session, type_datetime, joined(first->type == type_time ? first_day : *date, time));
}

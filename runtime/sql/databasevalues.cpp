// Converts values of scripts to those of the database layer, and back.
#include "objmgr/arrays.h"
#include "sql/transactions.h"
#include "values/convert.h"
#include "values/numbers.h"

namespace sql {

namespace {

using shr::db::type;

bool has_database_type(std::uint16_t simple_type) {
    return simple_type == type_string || simple_type == type_char || database_type(simple_type) != type::text;
}

std::int64_t integer_of(COB_THIS* session, const value_record& given) {
    return given.type == type_boolean ? given.as_int() != 0 : ot_get_longlong_value(session, &given);
}

bool take_characters(const ob_array* characters, std::u16string& room) {
    if (characters && characters->item_type != type_char) return false;
    for (std::uint32_t i = 0; characters && i < characters->size(); ++i) {
        const value_record& item = characters->run(i)[0];
        if (item.is_null() || !item.as_uint()) break;
        room += item.as_uint();
    }
    return true;
}

bool put_cell(COB_THIS* session, value_record& made, const void* data, std::size_t size,
              std::size_t before = 0, std::size_t zeros = 0) {
    const std::size_t whole = before + size + zeros;
    auto* cell = static_cast<std::byte*>(
        whole <= UINT32_MAX ? shr_heap_alloc(session->heap, whole, session->value_subpool) : nullptr);
    made.flags = value_word::heap | (cell ? 0 : value_flag::null);
    made.set_pointer(cell);
    if (!cell) return false;
    if (size) std::memcpy(cell + before, data, size);
    std::memset(cell + before + size, 0, zeros);
    return true;
}

}  // namespace

type database_type(std::uint16_t simple_type) {
    switch (simple_type) {
        case type_boolean: return type::boolean;
        case type_byte: return type::byte;
        case type_int: return type::int16;
        case type_uint: return type::uint16;
        case type_long: return type::int32;
        case type_ulong: return type::uint32;
        case type_longptr:
        case type_longlong: return type::int64;
        case type_real: return type::real;
        case type_double: return type::double_;
        case type_decimal: return type::decimal;
        case type_blob: return type::blob;
        case type_date: return type::date;
        case type_time: return type::time;
        case type_datetime: return type::datetime;
        default: return type::text;
    }
}

bool to_database(COB_THIS* session, const value_record& given, shr::db::value& parameter,
                 std::u16string& room) {
    parameter = {database_type(given.type), given.is_null()};
    room.clear();
    if (given.is_array()) {
        const bool is_text = given.type == type_char && take_characters(given.pointer<ob_array>(), room);
        parameter.text = room;
        return is_text;
    }
    if (!has_database_type(given.type)) {
        // An any that has no value yet is null; an enumerated value is its number.
        if (is_class_type(given.type) && given.kind() == storage_kind::inline16) {
            parameter.type = type::int16;
            parameter.integer = given.as_int();
            return true;
        }
        parameter.is_null = true;
        return given.type == type_any || given.type == type_void;
    }
    if (given.is_null()) return true;
    auto data = [&] { return ot_get_valptr(session, &given); };
    switch (parameter.type) {
        case type::real:
        case type::double_: parameter.number = ot_get_double_value(session, &given); break;
        case type::decimal: parameter.decimal = numbers::get<type_decimal>(session, given); break;
        case type::text:
            if (given.type == type_char)
                parameter.text = room.assign(given.as_uint() != 0, given.as_uint());
            else if (auto* text = static_cast<const char16_t*>(data()))
                parameter.text = text;
            break;
        case type::blob:
            if (auto* blob = static_cast<const ob_blob*>(data())) parameter.blob = {blob->data, blob->length};
            break;
        case type::date:
        case type::time:
        case type::datetime:
            parameter.moment = data() ? *static_cast<const shr_datetime*>(data()) : shr_datetime{};
            break;
        default: parameter.integer = integer_of(session, given);
    }
    return true;
}

bool from_database(COB_THIS* session, const shr::db::value& fetched, std::uint16_t simple_type,
                   value_record& made) {
    if (!has_database_type(simple_type)) simple_type = type_string;
    made = {0, value_word::inline16, simple_type};
    if (fetched.is_null) {
        made.flags =
            ot_flags_for_type(session, std::uint32_t{simple_type} << 16 | no_index) | value_flag::null;
        return true;
    }
    switch (simple_type) {
        case type_long:
        case type_ulong:
            made = {static_cast<std::uint32_t>(fetched.integer), value_word::inline32, simple_type};
            return true;
        case type_longptr:
            made = {static_cast<std::uint64_t>(fetched.integer), value_word::inline64, simple_type};
            return true;
        case type_real:
            made.flags = value_word::real;
            made.set_real(static_cast<float>(fetched.number));
            return true;
        case type_char: made.bits = fetched.text.empty() ? 0 : fetched.text[0]; return true;
        case type_longlong: return put_cell(session, made, &fetched.integer, sizeof fetched.integer);
        case type_double: return put_cell(session, made, &fetched.number, sizeof fetched.number);
        case type_decimal: return put_cell(session, made, &fetched.decimal, sizeof fetched.decimal);
        case type_date:
        case type_time:
        case type_datetime: return put_cell(session, made, &fetched.moment, sizeof fetched.moment);
        case type_string:
            return put_cell(session, made, fetched.text.data(), fetched.text.size() * sizeof(char16_t), 0,
                            sizeof(char16_t));
        case type_blob:
            if (!put_cell(session, made, fetched.blob.data(), fetched.blob.size(), offsetof(ob_blob, data),
                          sizeof(ob_blob::length)))
                return false;
            made.pointer<ob_blob>()->length = static_cast<std::uint32_t>(fetched.blob.size());
            return true;
        default: made.bits = static_cast<std::uint16_t>(fetched.integer); return true;
    }
}

}  // namespace sql

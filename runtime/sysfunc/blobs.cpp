// Blobs: made of texts in an encoding, read back as texts, cut, and edited byte by byte.
//
// A blob is changed in place and never grows. Positions count bytes from 1.
#include "blobs.h"

#include "engine/errornumbers.h"
#include "objmgr/arrays.h"
#include "objmgr/objects.h"
#include "shr/ansi.h"
#include "shr/text.h"
#include "shr/textfile.h"
#include "sysfunc/arguments.h"
#include "values/numbers.h"

using namespace sysfunc;

namespace {

constexpr std::int16_t not_written = -1;

std::u16string_view units_in(std::span<const std::byte> bytes) {
    // The bytes lie in a cell, which is aligned.
    std::u16string_view text(reinterpret_cast<const char16_t*>(bytes.data()),
                             bytes.size() / sizeof(char16_t));
    return text.substr(0, text.find(u'\0'));
}

std::u16string read_narrow(std::span<const std::byte> bytes, shr::encoding which) {
    std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    if (std::string_view mark = shr::byte_order_mark(which); text.starts_with(mark))
        text.remove_prefix(mark.size());
    return shr::decode(which, text);
}

std::u16string read_utf16be(std::span<const std::byte> bytes) {
    std::u16string text(units_in(bytes));
    for (char16_t& unit : text) unit = __builtin_bswap16(unit);
    if (text.starts_with(u'\uFEFF')) text.erase(0, 1);
    return text;
}

std::uint32_t give_encoded(COB_THIS* session, std::uint32_t count, std::uint32_t encoding) {
    arguments given(session, count);
    std::u16string_view text = given.text();
    if (given.has_more()) encoding = static_cast<std::uint32_t>(given.enumerated());
    if (given.has_null()) return give_null(session, type_blob);
    ob_blob* encoded = ot_string_to_binary(session, text.data(), encoding, 0);
    if (!encoded) rt_error(session, error::out_of_memory);
    return give_cell(session, type_blob, encoded);
}

std::uint32_t give_decoded(COB_THIS* session, std::uint32_t count, std::uint32_t encoding) {
    arguments given(session, count);
    std::span<const std::byte> bytes = given.blob();
    if (given.has_null()) return give_null(session, type_string);
    return give_text(session, read_text(bytes, encoding));
}

// The bytes that a value stands for in a blob, as the machine holds them. The caller frees the cell.
struct value_bytes {
    std::array<std::byte, sizeof(shr_dec)> number{};
    std::span<const std::byte> bytes;
    ob_blob* cell = nullptr;

    void take(const void* data, std::size_t size) {
        std::memcpy(number.data(), data, size);
        bytes = {number.data(), size};
    }
    void take(const ob_blob* blob) {
        if (blob) bytes = {blob->data, blob->length};
    }
};

void read_value(COB_THIS* session, const value_record& value, std::uint32_t encoding, value_bytes* result) {
    void* data = ot_get_valptr(session, &value);
    std::int32_t truth = value.as_int();
    switch (value.type) {
        case type_boolean: return result->take(&truth, sizeof truth);
        case type_date:
        case type_time:
        case type_datetime: return result->take(data, sizeof(shr_datetime));
        case type_blob: return result->take(static_cast<const ob_blob*>(data));
        case type_string:
            result->cell = ot_string_to_binary(session, static_cast<const char16_t*>(data), encoding, 1);
            return result->take(result->cell);
        default:
            numbers::visit(value.type, [&](auto type) {
                auto number = numbers::get<type>(session, value);
                result->take(&number, sizeof number);
                return true;
            });
    }
}

const value_record* held_by(COB_THIS* session, const variable& blob) {
    const ot_refpak* packet = blob.packet();
    if (packet->kind != refpak_field) return blob.value();
    return ot_get_field_lv(session, static_cast<OB_OBJECT*>(packet->target), packet->field_index);
}

bool is_blob(const value_record* value) {
    return value && !value->is_null() && !value->is_array() && value->type == type_blob;
}

// Writes into the blob that the value holds. False when the bytes don't fit there.
bool overwrite(COB_THIS* session, const value_record& value, std::uint32_t position,
               std::span<const std::byte> bytes) {
    auto* blob = static_cast<ob_blob*>(ot_get_valptr(session, &value));
    if (!blob || position < 1 || std::uint64_t{position} - 1 + bytes.size() > blob->length) return false;
    std::copy(bytes.begin(), bytes.end(), blob->data + position - 1);
    return true;
}

}  // namespace

std::u16string sysfunc::read_text(std::span<const std::byte> bytes, std::uint32_t encoding) {
    switch (encoding) {
        case encoding_ansi: return read_narrow(bytes, shr::encoding::ansi);
        case encoding_utf16le: return std::u16string(units_in(bytes));
        case encoding_utf8: return read_narrow(bytes, shr::encoding::utf8);
        case encoding_utf16be: return read_utf16be(bytes);
        default: return {};
    }
}

OV_SYSTEM_FUNCTION(fnBlob, give_encoded, encoding_utf16le)
OV_SYSTEM_FUNCTION(fnToUnicode, fnBlob)
OV_EXPORT std::uint32_t fnToAnsi(COB_THIS* session, std::uint32_t) {
    return give_encoded(session, 1, encoding_ansi);
}
OV_EXPORT std::uint32_t fnToUTF8(COB_THIS* session, std::uint32_t) {
    return give_encoded(session, 1, encoding_utf8);
}
OV_SYSTEM_FUNCTION(fnFromAnsi, give_decoded, encoding_ansi)
OV_SYSTEM_FUNCTION(fnFromUTF8, give_decoded, encoding_utf8)

OV_EXPORT std::uint32_t fnBlobMid(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    std::span<const std::byte> bytes = given.blob();
    std::size_t start = given.ulong_number(), length = given.has_more() ? given.ulong_number() : bytes.size();
    if (given.has_null()) return give_null(session, type_blob);
    bytes = bytes.subspan(std::min(bytes.size(), std::max<std::size_t>(start, 1) - 1));
    return give_blob(session, bytes.first(std::min(bytes.size(), length)));
}

OV_EXPORT std::uint32_t fnGetByte(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    std::span<const std::byte> bytes = given.blob();
    std::uint32_t position = given.ulong_number();
    variable result = given.reference();
    if (given.has_null()) return give_null(session, type_int);
    if (position < 1 || position > bytes.size()) return give_int(session, not_written);
    ot_assign_ref_byte(session, result.packet(), std::to_integer<std::uint8_t>(bytes[position - 1]), 0);
    return give_int(session, 1);
}

OV_EXPORT std::uint32_t fnSetByte(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const value_record* blob = held_by(session, given.reference());
    std::uint32_t position = given.ulong_number();
    const value_record* value = given.value();
    if (given.has_null() || !is_blob(blob)) return give_null(session, type_int);
    if (value->type != type_byte || value->is_array()) return give_int(session, not_written);
    std::byte byte{value->as_byte()};
    return give_int(session, overwrite(session, *blob, position, {&byte, 1}) ? 1 : not_written);
}

OV_EXPORT std::uint32_t fnGetByteArray(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    std::span<const std::byte> bytes = given.blob();
    ob_array* array = ob_narray_create_dynamic(session, session->value_subpool, type_byte << 16 | no_index,
                                               sizeof(value_record), value_word::inline16, 0, 1, nullptr);
    if (!array || (!bytes.empty() && !array_item(array, static_cast<std::uint32_t>(bytes.size()) - 1)))
        return give_null(session, type_byte);
    for (std::uint32_t i = 0; i < bytes.size();)
        for (value_record& item : array->run(i))
            item = {std::to_integer<std::uint64_t>(bytes[i++]), value_word::inline16, type_byte};
    array->item_callback = ob_array_item_init_callback;  // for the items that scripts add
    value_record result{reinterpret_cast<std::uint64_t>(array), value_word::array, type_byte};
    if (given.has_null()) result.flags |= value_flag::null;
    return give(session, result);
}

OV_EXPORT std::uint32_t fnBlobEdit(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const value_record* blob = held_by(session, given.reference());
    std::uint32_t position = given.ulong_number();
    const value_record* value = given.value();
    auto encoding = given.has_more() ? static_cast<std::uint32_t>(given.enumerated()) : encoding_utf16le;
    if (given.has_null() || !is_blob(blob) || value->is_array()) return give_null(session, type_ulong);
    value_bytes written;
    read_value(session, *value, encoding, &written);
    bool fits = written.bytes.data() && overwrite(session, *blob, position, written.bytes);
    if (written.cell) shr_heap_free(session->heap, written.cell);
    if (!fits) return give_null(session, type_ulong);
    return give_ulong(session, position + static_cast<std::uint32_t>(written.bytes.size()));
}

// Blobs made of texts, in four encodings, and of other values. Results are new cells of the value sub-pool.
#include "objmgr/arrays.h"
#include "shr/ansi.h"
#include "shr/text.h"
#include "values/assign.h"
#include "values/convert.h"

namespace {

// These numbers are the values that callers pass to ot_string_to_binary as its encoding.
enum encoding : std::uint32_t { ansi = 0, utf16le = 1, utf8 = 2, utf16be = 3 };

// Makes the result for a text that can't be encoded.
ob_blob* zero_byte(COB_THIS* session) {
    ob_blob* blob = ob_alloc_blob(session, 1);
    if (blob) blob->data[0] = std::byte{0};
    return blob;
}

ob_blob* encode_utf8(COB_THIS* session, const char16_t* text, std::size_t length) {
    // The first call has no buffer and only measures; the second writes into a blob of exactly
    // that size. The limit is tested in between, before the size is cut to 32 bits.
    std::size_t size = shr_wide_to_utf8(nullptr, 0, text, length);
    if (size > values::longest_blob) return zero_byte(session);
    ob_blob* blob = ob_alloc_blob(session, static_cast<std::uint32_t>(size));
    if (blob) shr_wide_to_utf8(reinterpret_cast<char*>(blob->data), size, text, length);
    return blob;
}

ob_blob* encode_ansi(COB_THIS* session, const char16_t* text, std::size_t length) {
    // No result means that the text can't be expressed, and a single zero byte stands in for it. A
    // null blob means that memory ran out.
    std::optional<std::string> bytes = shr::to_ansi({text, length});
    if (!bytes) return zero_byte(session);
    ob_blob* blob = ob_alloc_blob(session, static_cast<std::uint32_t>(bytes->size()));
    if (blob) std::memcpy(blob->data, bytes->data(), bytes->size());
    return blob;
}

ob_blob* copy_units(COB_THIS* session, const char16_t* text, std::size_t length, bool swapped) {
    // Dividing the limit avoids doubling a length that could overflow. A text of 3 units needs 6
    // bytes.
    if (length > values::longest_blob / sizeof(char16_t)) return zero_byte(session);
    auto size = static_cast<std::uint32_t>(length * sizeof(char16_t));
    ob_blob* blob = ob_alloc_blob(session, size);
    if (!blob) return nullptr;
    std::memcpy(blob->data, text, size);
    // The units are copied as they lie in memory, low byte first, so only utf16be needs the swap:
    // the bytes 41 00 of an "A" become 00 41.
    for (std::size_t i = 0; swapped && i < length; ++i) std::swap(blob->data[2 * i], blob->data[2 * i + 1]);
    return blob;
}

}  // namespace

ob_blob* ot_string_to_binary(COB_THIS* session, const char16_t* text, std::uint32_t encoding,
                             std::uint32_t terminator) {
    if (!text) return zero_byte(session);
    // With a terminator, the zero behind the text is encoded as one more unit: "ab" then has
    // length 3 and gives 6 bytes in UTF-16. An empty text without one has length 0.
    std::size_t length = std::size_t{shr_text_length(text)} + (terminator != 0);
    switch (encoding) {
        case ansi: return encode_ansi(session, text, length);
        case utf16le: return copy_units(session, text, length, false);
        case utf8: return encode_utf8(session, text, length);
        case utf16be: return copy_units(session, text, length, true);
        default: return zero_byte(session);
    }
}

ob_blob* ot_bytearray_to_binary(COB_THIS* session, ob_array* array) {
    // No array and a failed allocation both give null, while an array without items asks for a
    // blob of length 0.
    ob_blob* blob = array ? ob_alloc_blob(session, array->size()) : nullptr;
    if (!blob) return nullptr;
    std::byte* next = blob->data;
    for (std::uint32_t i = 0; i < array->size();) {
        std::span<value_record> run = array->run(i);
        // The write position carries on from one run to the next, so the bytes lie without gaps in
        // the order of the items, one byte for each.
        next = std::transform(run.begin(), run.end(), next,
                              [](const value_record& item) { return std::byte{item.as_byte()}; });
        i += static_cast<std::uint32_t>(run.size());
    }
    return blob;
}

// Returns a blob that the record already holds itself, not a copy.
ob_blob* ot_any_to_binary(COB_THIS* session, value_record* record) {
    if (record->is_null()) return nullptr;
    // Tested before the types below, because an array's record has the type of its items: an array
    // of strings must give null, not be read as a text.
    if (record->is_array())
        return record->type == type_byte ? ot_bytearray_to_binary(session, record->pointer<ob_array>())
                                         : nullptr;
    if (record->type == type_blob) return static_cast<ob_blob*>(ot_get_valptr(session, record));
    if (record->type != type_string) return nullptr;
    auto* text = static_cast<const char16_t*>(ot_get_valptr(session, record));
    // Unlike the blob case above, this makes a new blob, in UTF-16 with the low byte first and
    // without a terminator.
    return text ? ot_string_to_binary(session, text, utf16le, 0) : nullptr;
}

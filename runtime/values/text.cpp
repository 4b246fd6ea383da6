// Conversion of texts, characters and character arrays, and joining of texts and blobs.
#include "shr/text.h"
#include "faults.h"
#include "values/arrays.h"
#include "values/convert.h"

namespace {

// Characters are a simple type, so their handle has no group.
constexpr std::uint32_t char_items = class_handle(no_index, type_char);

value_record char_item(char16_t unit) { return {unit, value_word::inline16, type_char}; }

// Stores the array in the record, which becomes null when there was no memory for an array.
value_record* hold_char_array(value_record* record, ob_array* array) {
    // What the record held before is overwritten, not freed.
    record->set_pointer(array);
    record->flags = value_word::array | (array ? 0 : value_flag::null);
    record->type = type_char;
    return record;
}

// Writes the text's characters into the items, and 0 into the items behind them.
void write_chars(ob_array* array, const char16_t* text) {
    // The items may lie in several pieces, and each run covers those from i to the end of a piece.
    // The text pointer stops at its final 0, which fills the rest: "ab" in four items gives a, b,
    // 0, 0. A longer text is cut off, and then no 0 ends it: "abc" in two items gives a, b.
    for (std::uint32_t i = 0; i < array->size();) {
        std::span<value_record> run = array->run(i);
        for (value_record& item : run) item = char_item(*text ? *text++ : u'\0');
        i += static_cast<std::uint32_t>(run.size());
    }
}

char16_t* join(COB_THIS* session, const char16_t* a, std::size_t a_length, const char16_t* b,
               std::size_t b_length) {
    // The sum is checked at full width before it is narrowed to 32 bits for the allocation.
    if (a_length + b_length > values::longest_text) return nullptr;
    char16_t* joined = ob_alloc_string(session, static_cast<std::uint32_t>(a_length + b_length + 1));
    if (!joined) return nullptr;
    std::copy_n(a, a_length, joined);
    std::copy_n(b, b_length, joined + a_length);
    joined[a_length + b_length] = 0;
    return joined;
}

}  // namespace

// Ownership depends on the type. For a string the result is the record's own data, which the
// caller must not free separately; for a character or a character array it is a new text that
// belongs to the caller.
char16_t* ot_get_string_value(COB_THIS* session, const value_record* record) {
    if (record->type == type_string) return static_cast<char16_t*>(ot_get_valptr(session, record));
    if (record->type == type_char)
        return record->is_array() ? ot_get_string_from_chararray(session, record->pointer<ob_array>())
                                  : ot_get_string_from_char(session, record->as_uint());
    values::report_fault(session, "Non string type in ot_get_string_value", "ottools", __LINE__);
    return nullptr;
}

// Takes the first character of a string, and 0 for a null or empty one.
char16_t ot_get_char_value(COB_THIS* session, const value_record* record) {
    if (record->type == type_char) return record->as_uint();
    if (record->type == type_string) {
        auto* text = static_cast<const char16_t*>(ot_get_valptr(session, record));
        return text ? *text : u'\0';
    }
    values::report_fault(session, "Non string type in ot_get_char_value", "ottools", __LINE__);
    return 0;
}

// The character 0 gives an empty text.
char16_t* ot_get_string_from_char(COB_THIS* session, char16_t unit) {
    const char16_t text[] = {unit, 0};
    return ob_dup_string(session, text);
}

// Reads up to the first 0 or the end of the array; a null array counts as empty. Room is taken for
// all items first and the surplus given back at the end: five items a, b, 0, x, y get 6 units, of
// which 3 are kept.
char16_t* ot_get_string_from_chararray(COB_THIS* session, ob_array* array) {
    std::uint32_t count = array ? array->size() : 0, length = 0;
    char16_t* text = ob_alloc_string(session, count + 1);
    if (!text) return nullptr;
    // The break below leaves only the current run, so ended is needed to stop the outer loop as
    // well.
    for (bool ended = false; length < count && !ended;) {
        for (const value_record& item : array->run(length)) {
            ended = item.as_uint() == 0;
            if (ended) break;
            text[length++] = item.as_uint();
        }
    }
    text[length] = 0;
    // A text as long as the array uses all its units, so there is nothing to give back.
    return length < count ? ob_realloc_string(session, text, length + 1) : text;
}

// A null text gives an empty array, not a null record.
value_record* ot_create_chararray_from_string(COB_THIS* session, const char16_t* text, value_record* record) {
    ob_array* array = ot_array_create_unbounded(session, char_items, value_word::inline16);
    if (array && text) {
        if (ob_dynarray_grow(session, array->elements(), shr_text_length(text), 0)) {
            write_chars(array, text);
        } else {
            // An array that could not grow is freed here, since the record will hold no pointer to
            // it.
            ob_narray_free(session, array);
            array = nullptr;
        }
    }
    return hold_char_array(record, array);
}

// The bounds of the single dimension fix the size, so write_chars pads a short text with 0 and
// cuts a long one.
value_record* ot_create_bounded_chararray_from_string(COB_THIS* session, const char16_t* text,
                                                      const ob_array_bound* bounds, value_record* record) {
    ob_array* array = ot_array_create_bounded(session, ob_count_array_items(1, bounds), char_items,
                                              value_word::inline16, 1, bounds);
    if (array && text) write_chars(array, text);
    return hold_char_array(record, array);
}

// A null text counts as empty: the other one is duplicated, so the caller gets a text of its own
// here too.
char16_t* ot_string_cat(COB_THIS* session, const char16_t* a, const char16_t* b) {
    if (!a || !b) return ob_dup_string(session, a ? a : b);
    return join(session, a, shr_text_length(a), b, shr_text_length(b));
}

ob_blob* ot_binary_cat(COB_THIS* session, const ob_blob* a, const ob_blob* b) {
    // Added in 64 bits, because two lengths of 3000000000 would wrap to 1705032704 in 32 bits and
    // could pass the limit. Neither blob may be null, unlike the texts of ot_string_cat.
    std::uint64_t length = std::uint64_t{a->length} + b->length;
    if (length > values::longest_blob) return nullptr;
    ob_blob* joined = ob_alloc_blob(session, static_cast<std::uint32_t>(length));
    if (!joined) return nullptr;
    std::memcpy(joined->data, a->data, a->length);
    std::memcpy(joined->data + a->length, b->data, b->length);
    return joined;
}

char16_t* ot_ansi_upper(COB_THIS*, char16_t* text) { return shr_text_upper(text); }
char16_t* ot_ansi_lower(COB_THIS*, char16_t* text) { return shr_text_lower(text); }
std::int32_t ot_ansi_strcmp(COB_THIS*, const char16_t* a, const char16_t* b) {
    return shr_text_compare(a, b);
}

// Swaps in place, so a second call restores the text: 0x4100 becomes 0x0041 and back. Returns -1
// for a null or empty text.
std::int32_t ot_swap_utf16_bytes(char16_t* text) {
    if (!text || !*text) return -1;
    // A byte order mark stays as it is in either order. The final 0 reads the same in both orders,
    // so the loop finds the end before swapping.
    for (; *text; ++text)
        if (*text != 0xFEFF && *text != 0xFFFE) *text = __builtin_bswap16(*text);
    return 0;
}

// The script's functions on texts. Positions count UTF-16 units from 1, and 0 means not found; positions and
// lengths out of range are moved into it. Only Pos() finds nothing from a start below 1.
//
// The functions of Unicode programs, ending in W, are the same as the plain ones.
#include "shr/pattern.h"
#include "shr/textview.h"
#include "textparts.h"
#include "values/numbers.h"

using namespace sysfunc;

namespace {

// Shared by the three trimming functions, which differ in the ends they cut. The null check stands
// before the optional flag is read and so concerns the text alone. A flag other than 0 sets
// all_white for both ends.
std::uint32_t give_trimmed(COB_THIS* session, std::uint32_t count, bool left, bool right) {
    arguments given(session, count);
    std::u16string_view text = given.text();
    if (given.has_null()) return give_null(session, type_string);
    bool all_white = given.has_more() && given.enumerated() != 0;
    if (left) text = shr::trim_left(text, all_white);
    if (right) text = shr::trim_right(text, all_white);
    return give_text(session, text);
}

// Gives a copy of the text, after `change` has edited the copy.
template <typename Change>
std::uint32_t give_changed(COB_THIS* session, std::uint32_t count, Change change) {
    // The edit happens in place on a copy of the same size, so `change` can replace units but
    // can't make the text longer or shorter.
    arguments given(session, count);
    std::u16string_view text = given.text();
    if (given.has_null()) return give_null(session, type_string);
    char16_t* copy = make_text(session, text.size());
    // When make_text returns null, the editing is skipped and the null pointer goes on to
    // give_cell.
    if (copy) {
        text.copy(copy, text.size());
        change(std::span<char16_t>(copy, text.size()));
    }
    return give_cell(session, type_string, copy);
}

// Only spaces separate words: an apostrophe or a tab belongs to its word.
void capitalize_words(std::span<char16_t> text) {
    // Each round handles one word and then steps over the space behind it. With "ab  cD" the first
    // word ends at 2 and becomes "Ab"; the round at 3 finds a space at once, so the word is empty
    // and skipped; the round at 4 makes "Cd", and 7 ends the loop.
    for (std::size_t at = 0; at < text.size();) {
        std::size_t end = at;
        while (end < text.size() && text[end] != u' ') ++end;
        if (end > at) {
            // A character outside the basic plane takes two units, a high surrogate (D800 to DBFF)
            // and a low one (DC00 to DFFF). Both go to make_upper together, since neither half is
            // a letter by itself. The length test keeps text[at + 1] inside the word.
            const bool is_pair =
                end - at > 1 && (text[at] & 0xFC00) == 0xD800 && (text[at + 1] & 0xFC00) == 0xDC00;
            const std::size_t first = is_pair ? 2 : 1;
            shr::make_upper(text.subspan(at, first));
            shr::make_lower(text.subspan(at + first, end - at - first));
        }
        at = end + 1;
    }
}

// Cuts a piece from one end of the text; `part` decides from which. A null text or a null length
// gives a null string.
std::uint32_t give_end(COB_THIS* session, std::uint32_t count,
                       std::u16string_view (*part)(std::u16string_view, std::int32_t)) {
    arguments given(session, count);
    std::u16string_view text = given.text();
    std::int32_t length = given.long_number();
    if (given.has_null()) return give_null(session, type_string);
    return give_text(session, part(text, length));
}

// `usual`: where the search begins when the script does not say it.
std::uint32_t give_position(COB_THIS* session, std::uint32_t count, std::int32_t usual,
                            std::int32_t (*find)(std::u16string_view, std::u16string_view, std::int32_t)) {
    // The text to search comes first, then the text sought, then the optional start. The null
    // check follows all three reads, so a null in any of them makes the position null.
    arguments given(session, count);
    std::u16string_view text = given.text(), sought = given.text();
    std::int32_t start = given.has_more() ? given.long_number() : usual;
    if (given.has_null()) return give_null(session, type_long);
    return give_long(session, find(text, sought, start));
}

// Stands beside the overload for blobs in namespace sysfunc; the argument's type picks between
// them. An empty text gives 0, as front() must not be called on it.
char16_t first_unit(std::u16string_view text) { return text.empty() ? u'\0' : text.front(); }

}  // namespace

OV_EXPORT std::uint32_t fnAsc(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    std::u16string_view text = given.text();
    if (given.has_null()) return give_null(session, type_int);
    // The unit is given as a signed 16-bit number, so units from 0x8000 on come out negative:
    // 0xD800 is 55296 and becomes -10240. An empty text gives 0.
    return give_int(session, static_cast<std::int16_t>(first_unit(text)));
}

OV_EXPORT std::uint32_t fnChar(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const value_record* value = given.value();
    if (given.has_null()) return give_null(session, type_char);
    // The order of the tests matters: an array gives 0 before its type is looked at, and a number
    // is turned into the unit with that code, so 65 gives "A". What remains is a string or a blob,
    // whose data is fetched; other types leave `data` null and give 0.
    if (value->is_array()) return give_char(session, 0);
    if (is_number(*value)) return give_char(session, static_cast<char16_t>(ot_get_int_value(session, value)));
    const void* data =
        value->type == type_string || value->type == type_blob ? ot_get_valptr(session, value) : nullptr;
    // A blob is read as raw bytes: its first two make the unit, and a null blob or one shorter
    // than two bytes gives 0.
    if (value->type == type_blob) return give_char(session, first_unit(static_cast<const ob_blob*>(data)));
    return give_char(session, data ? *static_cast<const char16_t*>(data) : u'\0');
}

OV_EXPORT std::uint32_t fnFill(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    std::u16string_view text = given.text();
    std::int32_t length = given.long_number();
    if (given.has_null()) return give_null(session, type_string);
    // An empty text has nothing to repeat, so the length becomes 0 whatever was asked for.
    // Otherwise the last repetition may be cut: "ab" with the length 5 gives "ababa".
    return give_repeated(session, text, text.empty() ? 0 : clamp_length(length, INT32_MAX));
}

// Without a start the search begins at the largest long, which stands for the end of the text
// however long it is.
OV_SYSTEM_FUNCTION(fnLastPos, give_position, INT32_MAX, last_position_in)
OV_SYSTEM_FUNCTION(fnLeft, give_end, left_part)
OV_SYSTEM_FUNCTION(fnLeftTrim, give_trimmed, true, false)

OV_EXPORT std::uint32_t fnLen(COB_THIS* session, std::uint32_t count) {
    // For a blob the length counts bytes; other types go through argument_length. A blob without
    // data has the length 0.
    arguments given(session, count);
    const value_record* value = given.value();
    if (given.has_null()) return give_null(session, type_long);
    if (value->type != type_blob)
        return give_long(session, static_cast<std::int32_t>(values::argument_length(session, *value)));
    // A blob that is longer than a long can count has the length INT32_MAX.
    auto* blob = static_cast<const ob_blob*>(ot_get_valptr(session, value));
    // The minimum is taken while the length is still unsigned, so the cast can't turn a large
    // length negative.
    return give_long(session,
                     blob ? static_cast<std::int32_t>(std::min<std::uint32_t>(blob->length, INT32_MAX)) : 0);
}

OV_SYSTEM_FUNCTION(fnLower, give_changed, shr::make_lower)

// An empty text matches nothing; an empty or wrong pattern is matched by nothing.
OV_EXPORT std::uint32_t fnMatch(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    std::u16string_view text = given.text(), pattern = given.text();
    if (given.has_null()) return give_null(session, type_boolean);
    if (text.empty() || pattern.empty()) return give_boolean(session, false);
    // Patterns whose compiled form needs no more room than one of 100 units use the array on the
    // stack. For longer ones the vector is allocated; it stays empty otherwise, and that is how
    // the next line knows which room to use.
    char16_t for_short[shr_pattern_size(100)];
    std::size_t size = shr_pattern_size(pattern.size());
    std::vector<char16_t> for_long(size > std::size(for_short) ? size : 0);
    char16_t* compiled = for_long.empty() ? for_short : for_long.data();
    // The compiled pattern may be read only after compiling succeeded, which the order of the two
    // calls ensures. A match result of 0 or below counts as false.
    return give_boolean(session,
                        shr_pattern_compile(compiled, pattern.data(), size) == shr_pattern_compiled &&
                            shr_pattern_match(text.data(), compiled) > 0);
}

OV_EXPORT std::uint32_t fnMid(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    std::u16string_view text = given.text();
    // The start has to be read before the length. Without a length, INT32_MAX stands for the whole
    // rest of the text.
    std::int32_t start = given.long_number(), length = given.has_more() ? given.long_number() : INT32_MAX;
    if (given.has_null()) return give_null(session, type_string);
    return give_text(session, middle_part(text, start, length));
}

OV_SYSTEM_FUNCTION(fnPos, give_position, 1, position_in)

OV_EXPORT std::uint32_t fnReplace(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    std::u16string_view text = given.text();
    std::int32_t start = given.long_number(), length = given.long_number();
    std::u16string_view middle = given.text();
    if (given.has_null()) return give_null(session, type_string);
    // Splits the text into what stays before and what stays after. With "abcdef", start 3, length
    // 2 and the new text "X", `before` is "ab", `text` shrinks to "cdef" and then to "ef", and the
    // result is "abXef".
    std::u16string_view before = text.substr(0, index_of(start, text.size()));
    text.remove_prefix(before.size());
    // The length is limited by what is left behind the start, so a length that is too large
    // removes the rest and nothing more.
    text.remove_prefix(clamp_length(length, text.size()));
    // The room is the exact sum of the three pieces, which are then copied one after the other,
    // each from where the last one ended.
    char16_t* replaced = make_text(session, before.size() + middle.size() + text.size());
    if (replaced) {
        char16_t* end = std::copy(before.begin(), before.end(), replaced);
        end = std::copy(middle.begin(), middle.end(), end);
        std::copy(text.begin(), text.end(), end);
    }
    return give_cell(session, type_string, replaced);
}

OV_SYSTEM_FUNCTION(fnReverse, give_changed, reverse)
OV_SYSTEM_FUNCTION(fnRight, give_end, right_part)
OV_SYSTEM_FUNCTION(fnRightTrim, give_trimmed, false, true)

OV_EXPORT std::uint32_t fnSpace(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    // A negative length becomes 0 and so gives an empty text.
    std::size_t length = clamp_length(given.long_number(), INT32_MAX);
    if (given.has_null()) return give_null(session, type_string);
    return give_repeated(session, u" ", length);
}

OV_SYSTEM_FUNCTION(fnTrim, give_trimmed, true, true)
OV_SYSTEM_FUNCTION(fnUpper, give_changed, shr::make_upper)
OV_SYSTEM_FUNCTION(fnWordCap, give_changed, capitalize_words)
OV_SYSTEM_FUNCTION(fnFillW, fnFill)
OV_SYSTEM_FUNCTION(fnLeftW, fnLeft)
OV_SYSTEM_FUNCTION(fnLenW, fnLen)
OV_SYSTEM_FUNCTION(fnMatchW, fnMatch)
OV_SYSTEM_FUNCTION(fnMidW, fnMid)
OV_SYSTEM_FUNCTION(fnPosW, fnPos)
OV_SYSTEM_FUNCTION(fnLastPosW, fnLastPos)
OV_SYSTEM_FUNCTION(fnReplaceW, fnReplace)
OV_SYSTEM_FUNCTION(fnRightW, fnRight)
OV_SYSTEM_FUNCTION(fnRightTrimW, fnRightTrim)
OV_SYSTEM_FUNCTION(fnTrimW, fnTrim)
OV_SYSTEM_FUNCTION(fnLeftTrimW, fnLeftTrim)

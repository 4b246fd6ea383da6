// The functions on texts that count bytes: those that the text has in the code page of the user's locale.
//
// A part is cut out of the bytes and read as a text again. Where the cut goes through a character, the bytes
// of that character are left out. ASCII texts have a byte for each character and need none of this.
#include <algorithm>

#include "shr/ansi.h"
#include "shr/textview.h"
#include "textparts.h"
#include "values/numbers.h"

using namespace sysfunc;

namespace {

// Stands for a text that the code page can't hold. Bytes, lengths and positions are zero or more,
// so -1 can't be mistaken for one of them.
constexpr std::int16_t not_convertible = -1;

// Reads a part of a text's bytes, without the bytes of characters that were cut.
std::u16string read_part(std::string_view bytes, std::string_view part) {
    // The most bytes that a cut character can leave at one end of the part. A width of 1 gives 0,
    // and the loops below then make a single attempt.
    const std::size_t most = shr::ansi_width() - 1;
    // An end that the part shares with the whole bytes isn't a cut, so nothing is dropped there.
    // The comparison needs `part` to be a view into `bytes`, not a copy.
    const std::size_t most_front = part.begin() > bytes.begin() ? most : 0,
                      most_back = part.end() < bytes.end() ? most : 0;
    // Drops as few bytes as it can, trying the back before the front. With a width of 2 and cuts
    // on both sides, the pairs of front and back are 0/0, 0/1, 1/0 and 1/1, and the first that can
    // be read wins. The sum stays below the size of the part, so an empty part is not tried and
    // gives an empty text.
    for (std::size_t front = 0; front <= most_front; ++front)
        for (std::size_t back = 0; back <= most_back && front + back < part.size(); ++back)
            if (auto text = shr::from_ansi(part.substr(front, part.size() - front - back))) return *text;
    return {};
}

// `select` takes the part out of the bytes, or out of an ASCII text.
template <typename Select>
std::uint32_t give_part(COB_THIS* session, std::u16string_view text, Select select) {
    // `select` gets 16-bit units here and bytes below, which is why the callers pass lambdas with
    // an `auto` parameter.
    if (shr::is_ascii(text)) return give_text(session, select(text));
    std::optional<std::string> bytes = shr::to_ansi(text);
    // The selected part points into `bytes`, which therefore has to live until the part is read. A
    // text that can't be converted gives an empty result.
    return give_text(session, bytes ? read_part(*bytes, select(std::string_view(*bytes))) : u"");
}

// Returns the character of a byte. A byte that is no character by itself gives the one of that number.
char16_t character_of(std::uint8_t byte) {
    auto text = shr::from_ansi({reinterpret_cast<const char*>(&byte), 1});
    return text && !text->empty() ? text->front() : char16_t{byte};
}

// Returns the bytes of a text's first character, which has one or two units.
std::optional<std::string> first_character(std::u16string_view text) {
    // A first unit from 0xD800 to 0xDBFF opens a pair, so both units are taken: 0xD83D & 0xFC00 is
    // 0xD800. The size is tested first, so that `text[0]` isn't read from an empty text.
    return shr::to_ansi(text.substr(0, text.size() > 1 && (text[0] & 0xFC00) == 0xD800 ? 2 : 1));
}

// Reads the first byte alone, even if the character has more of them. Where that byte is no
// character by itself the result is 0, unlike `character_of`, which falls back to the number of
// the byte.
char16_t first_byte(std::u16string_view text) {
    std::optional<std::string> bytes = first_character(text);
    if (!bytes || bytes->empty()) return 0;
    auto character = shr::from_ansi(std::string_view(*bytes).substr(0, 1));
    return character && !character->empty() ? character->front() : u'\0';
}

// Gives the place of what `find` finds in the text's units: a match never begins within a character.
// `failure` is the result for texts that the code page can't hold.
template <typename Find>
std::uint32_t give_place(COB_THIS* session, std::u16string_view text, std::int32_t failure, Find find) {
    std::optional<std::vector<std::uint32_t>> places = shr::ansi_places(text);
    if (!places) return give_long(session, failure);
    std::size_t found = find(*places);
    // Turns the index of a unit into a byte position that counts from 1. With the places 0, 1, 3,
    // a match at unit 2 gives 4, because the character before it takes two bytes. No match gives
    // 0.
    return give_long(session, found == text.npos ? 0 : static_cast<std::int32_t>((*places)[found]) + 1);
}

}  // namespace

OV_EXPORT std::uint32_t fnAscA(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    std::u16string_view text = given.text();
    if (given.has_null()) return give_null(session, type_int);
    if (text.empty()) return give_int(session, 0);
    std::optional<std::string> bytes = first_character(text);
    // `front` needs at least one byte, which is why empty texts have left above. The cast keeps
    // bytes from 0x80 on positive: 0xE4 gives 228, not -28.
    return give_int(session, bytes ? static_cast<std::uint8_t>(bytes->front()) : not_convertible);
}

OV_EXPORT std::uint32_t fnCharA(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const value_record* value = given.value();
    if (given.has_null()) return give_null(session, type_char);
    // Has to come before the tests of the type, since an array carries the type of its items and
    // would pass for a single number or text.
    if (value->is_array()) return give_char(session, 0);
    // Only the low byte of the number counts: 321 becomes 65.
    if (is_number(*value))
        return give_char(session, character_of(static_cast<std::uint8_t>(ot_get_int_value(session, value))));
    const void* data = ot_get_valptr(session, value);
    if (data && value->type == type_string)
        return give_char(session, first_byte(static_cast<const char16_t*>(data)));
    return give_char(session,
                     value->type == type_blob ? first_unit(static_cast<const ob_blob*>(data)) : u'\0');
}

OV_EXPORT std::uint32_t fnFillA(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    std::u16string_view text = given.text();
    std::int32_t length = given.long_number();
    if (given.has_null()) return give_null(session, type_string);
    std::optional<std::string> bytes = shr::to_ansi(text);
    // Empty bytes must leave here, because the size is divided by their number below.
    if (!bytes || bytes->empty() || length <= 0) return give_text(session, u"");
    // Whole copies are made from the text's own units, and just the remainder is cut out of the
    // bytes. Three bytes filled to 8 give two copies and a rest of two bytes. Where the rest ends
    // within a character, that character is dropped and the result has fewer bytes than asked for.
    std::size_t size = clamp_length(length, INT32_MAX), copies = size / bytes->size();
    std::string_view rest = std::string_view(*bytes).substr(0, size % bytes->size());
    return give_repeated(session, text, copies * text.size(), read_part(*bytes, rest));
}

OV_EXPORT std::uint32_t fnLastPosA(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    std::u16string_view text = given.text(), sought = given.text();
    std::int32_t end = given.has_more() ? given.long_number() : INT32_MAX;
    if (given.has_null()) return give_null(session, type_long);
    if (shr::is_ascii(text)) return give_long(session, last_position_in(text, sought, end));
    return give_place(session, text, 0, [&](const std::vector<std::uint32_t>& places) {
        // Finds how many units lie wholly within the first `end` bytes, so that a match must also
        // end there. With the places 0, 1, 3, 4 and an end of 2, the first place above 2 has index
        // 2, which leaves one unit: the second character would reach byte 3. A negative end is
        // raised to 0 first, as the cast would make it a huge number.
        auto units =
            std::upper_bound(places.begin(), places.end(), static_cast<std::uint32_t>(std::max(end, 0))) -
            places.begin() - 1;
        return units > 0 ? shr::find_last(text.substr(0, static_cast<std::size_t>(units)), sought)
                         : text.npos;
    });
}

OV_EXPORT std::uint32_t fnLeftA(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    std::u16string_view text = given.text();
    std::int32_t length = given.long_number();
    if (given.has_null()) return give_null(session, type_string);
    return give_part(session, text,
                     [&](auto all) { return all.substr(0, clamp_length(length, all.size())); });
}

OV_EXPORT std::uint32_t fnLenA(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const value_record* value = given.value();
    if (given.has_null()) return give_null(session, type_long);
    const void* data = ot_get_valptr(session, value);
    // A blob has its own byte count and needs no conversion. That count is unsigned, so it is
    // capped to fit the signed result: 3000000000 gives 2147483647.
    if (value->type == type_blob)
        return give_long(session, data ? static_cast<std::int32_t>(std::min<std::uint32_t>(
                                             static_cast<const ob_blob*>(data)->length, INT32_MAX))
                                       : 0);
    std::optional<std::string> bytes = shr::to_ansi(data ? static_cast<const char16_t*>(data) : u"");
    return give_long(session, bytes ? static_cast<std::int32_t>(bytes->size()) : not_convertible);
}

OV_EXPORT std::uint32_t fnMidA(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    std::u16string_view text = given.text();
    std::int32_t start = given.long_number(), length = given.has_more() ? given.long_number() : INT32_MAX;
    if (given.has_null()) return give_null(session, type_string);
    return give_part(session, text, [&](auto all) {
        // `substr` throws if the index lies past the end, so `index_of` has to stay within the
        // size. The length may reach past the end, as `substr` shortens it: index 7 and length 5
        // in 10 bytes give 3.
        return all.substr(index_of(start, all.size()), clamp_length(length, all.size()));
    });
}

OV_EXPORT std::uint32_t fnPosA(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    std::u16string_view text = given.text(), sought = given.text();
    // Kept apart from a start of 1, because the two differ for a text that can't be converted:
    // without a start the result is -1, with one it is 0.
    bool from_start = !given.has_more();
    std::int32_t start = from_start ? 1 : given.long_number();
    if (given.has_null()) return give_null(session, type_long);
    if (start < 1) return give_long(session, 0);
    std::uint32_t first = static_cast<std::uint32_t>(start) - 1;
    if (shr::is_ascii(text)) return give_position(session, shr::find(text, sought, first));
    return give_place(session, text, from_start ? not_convertible : 0,
                      [&](const std::vector<std::uint32_t>& places) {
                          // A start within a character moves on to the next one. With the places
                          // 0, 1, 3 and a start of 3, `first` is 2 and the search begins at unit
                          // 2, whose place is 3.
                          auto unit = std::lower_bound(places.begin(), places.end(), first);
                          return shr::find(text, sought, static_cast<std::size_t>(unit - places.begin()));
                      });
}

OV_EXPORT std::uint32_t fnReplaceA(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    std::u16string_view text = given.text();
    std::int32_t start = given.long_number(), length = given.long_number();
    std::u16string_view middle = given.text();
    if (given.has_null()) return give_null(session, type_string);
    std::optional<std::string> bytes = shr::to_ansi(text), inserted = shr::to_ansi(middle);
    if (!bytes || !inserted) return give_text(session, u"");
    std::string_view before = std::string_view(*bytes).substr(0, index_of(start, bytes->size())),
                     after = std::string_view(*bytes).substr(before.size());
    // `remove_prefix` must not get more than the view holds, hence the clamp. If `before` has 2 of
    // 6 bytes and the length is 2, `after` shrinks from 4 bytes to the last 2.
    after.remove_prefix(clamp_length(length, after.size()));
    std::string joined = std::string(before) + *inserted + std::string(after);
    // The joined bytes are tried first, since the rest of a cut character may form a character
    // with the inserted bytes. Only if that can't be read are the two outer parts read by
    // themselves, without their cut characters, around the unchanged `middle`.
    if (auto replaced = shr::from_ansi(joined)) return give_text(session, *replaced);
    return give_text(session, read_part(*bytes, before) + std::u16string(middle) + read_part(*bytes, after));
}

OV_EXPORT std::uint32_t fnRightA(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    std::u16string_view text = given.text();
    std::int32_t length = given.long_number();
    if (given.has_null()) return give_null(session, type_string);
    // The subtraction is unsigned and would wrap if the clamp let through more than the size.
    return give_part(session, text,
                     [&](auto all) { return all.substr(all.size() - clamp_length(length, all.size())); });
}

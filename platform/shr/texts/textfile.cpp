#include "shr/textfile.h"

#include <unicode/utf16.h>
#include <unicode/utf8.h>

#include <algorithm>

#include "shr/ansi.h"
#include "shr/text.h"
#include "shr/texts/converter.h"
#include "win/utf8.h"

using namespace std::string_view_literals;

namespace shr {

namespace {

constexpr char16_t replacement = 0xFFFD;

bool is_utf8(encoding which) {
    if (which != encoding::ansi) return which == encoding::utf8;
    static const bool ansi_is = ansi_name() == "UTF-8"sv;
    return ansi_is;
}

char16_t unit_at(encoding which, std::string_view bytes, std::size_t at) {
    const auto byte = [&](std::size_t next) { return static_cast<unsigned char>(bytes[at + next]); };
    if (unit_size(which) == 1) return byte(0);
    return static_cast<char16_t>(which == encoding::utf16le ? byte(0) | byte(1) << 8
                                                            : byte(0) << 8 | byte(1));
}

void swap_units(char* bytes, std::size_t size) {
    for (char* unit = bytes; unit + 1 < bytes + size; unit += 2) std::swap(unit[0], unit[1]);
}

std::size_t decode_utf16(encoding which, std::string_view bytes, char16_t* text) {
    std::size_t length = bytes.size() / 2;
    bytes.copy(reinterpret_cast<char*>(text), length * 2);
    if (which == encoding::utf16be) swap_units(reinterpret_cast<char*>(text), length * 2);
    if (bytes.size() % 2) text[length++] = replacement;
    return length;
}

// The strict converter is quicker, so it is tried first.
std::size_t decode_code_page(std::string_view bytes, char16_t* text) {
    if (const std::optional<std::u16string> read = from_ansi(bytes)) return read->copy(text, bytes.size());
    return std::min(shr_ansi_to_wide_n(text, bytes.size(), bytes.data(), bytes.size()), bytes.size());
}

// `next` moves the index behind a character and returns the character.
template <typename Next>
text_extent take_characters(std::size_t size, text_extent most, Next next) {
    text_extent taken{0, 0};
    for (std::size_t at = 0, units = 0; at < size; taken = {at, units}) {
        units += next(at) > 0xFFFF ? 2 : 1;
        if (at > most.bytes || units > most.units) break;
    }
    return taken;
}

UChar32 next_of_utf16(encoding which, std::string_view bytes, std::size_t& at) {
    const std::size_t left = bytes.size() - at;
    const bool is_pair =
        left >= 4 && U16_IS_LEAD(unit_at(which, bytes, at)) && U16_IS_TRAIL(unit_at(which, bytes, at + 2));
    at += is_pair ? 4 : std::min<std::size_t>(left, 2);
    return is_pair ? 0x10000 : 0;
}

UChar32 next_of_code_page(UConverter* converter, std::string_view bytes, std::size_t& at) {
    UErrorCode status = U_ZERO_ERROR;
    const char* next = &bytes[at];
    const UChar32 character = ICU(ucnv_getNextUChar)(converter, &next, bytes.data() + bytes.size(), &status);
    at = std::max(at + 1, static_cast<std::size_t>(next - bytes.data()));
    return character;
}

}  // namespace

std::string_view byte_order_mark(encoding which) {
    constexpr std::string_view marks[] = {"", "\xFF\xFE", "\xEF\xBB\xBF", "\xFE\xFF"};
    return marks[static_cast<std::size_t>(which)];
}

std::string_view line_end(encoding which) {
    return which == encoding::utf16le ? "\r\0\n\0"sv : which == encoding::utf16be ? "\0\r\0\n"sv : "\r\n"sv;
}

encoding encoding_by_mark(std::string_view bytes, encoding unmarked) {
    for (encoding each : {encoding::utf16le, encoding::utf8, encoding::utf16be})
        if (bytes.starts_with(byte_order_mark(each))) return each;
    return unmarked;
}

decoded decode(encoding which, std::string_view bytes, char16_t* text) {
    if (unit_size(which) == 2) return {decode_utf16(which, bytes, text), false};
    if (!is_utf8(which)) return {decode_code_page(bytes, text), false};
    const std::u16string_view read(text, win::from_utf8(bytes, text, bytes.size()));
    const bool is_bad = which == encoding::utf8 &&
                        std::find(read.begin(), read.end(), replacement) != read.end() &&
                        win::to_utf8(read) != bytes;
    return {read.size(), is_bad};
}

std::u16string decode(encoding which, std::string_view bytes) {
    std::u16string text(most_units(which, bytes.size()), u'\0');
    text.resize(decode(which, bytes, text.data()).length);
    return text;
}

bool encode(encoding which, std::u16string_view text, std::string& bytes) {
    if (text.size() > INT32_MAX / unit_size(which)) return false;
    if (unit_size(which) == 2) {
        const std::size_t start = bytes.size();
        bytes.append(reinterpret_cast<const char*>(text.data()), text.size() * 2);
        if (which == encoding::utf16be) swap_units(&bytes[start], text.size() * 2);
        return true;
    }
    const std::optional<std::string> written = is_utf8(which) ? win::to_utf8(text) : to_ansi(text);
    if (!written || written->size() > INT32_MAX) return false;
    bytes += *written;
    return true;
}

text_extent whole_characters(encoding which, std::string_view bytes, text_extent most) {
    if (unit_size(which) == 2)
        return take_characters(bytes.size(), most,
                               [&](std::size_t& at) { return next_of_utf16(which, bytes, at); });
    if (is_utf8(which))
        return take_characters(bytes.size(), most, [&](std::size_t& at) {
            UChar32 character = 0;
            U8_NEXT_OR_FFFD(bytes.data(), at, bytes.size(), character);
            return character;
        });
    UErrorCode status = U_ZERO_ERROR;
    const converter_owner converter(ICU(ucnv_open)(ansi_name(), &status));
    return take_characters(bytes.size(), most, [&](std::size_t& at) {
        return converter ? next_of_code_page(converter.get(), bytes, at) : (++at, 0);
    });
}

std::size_t line_length(encoding which, std::string_view bytes, bool zero_ends_it) {
    const auto ends_it = [=](char16_t each) {
        return each == u'\r' || each == u'\n' || (zero_ends_it && !each);
    };
    if (unit_size(which) == 1)
        return static_cast<std::size_t>(std::find_if(bytes.begin(), bytes.end(), ends_it) - bytes.begin());
    for (std::size_t at = 0; at + 2 <= bytes.size(); at += 2)
        if (ends_it(unit_at(which, bytes, at))) return at;
    return bytes.size();
}

std::size_t line_end_size(encoding which, std::string_view bytes) {
    const std::size_t unit = unit_size(which);
    const bool is_pair =
        bytes.size() >= 2 * unit && unit_at(which, bytes, 0) == u'\r' && unit_at(which, bytes, unit) == u'\n';
    return is_pair ? 2 * unit : std::min(unit, bytes.size());
}

}  // namespace shr

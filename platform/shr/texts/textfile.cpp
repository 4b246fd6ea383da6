// ASCII, which all 8-bit encodings share, is converted here, 16 characters at a time. ICU gets the rest.
#include "shr/textfile.h"

#include <emmintrin.h>
#include <unicode/ustring.h>
#include <unicode/utf16.h>
#include <unicode/utf8.h>

#include <algorithm>
#include <cstring>

#include "shr/ansi.h"
#include "shr/text.h"
#include "shr/texts/converter.h"

using namespace std::string_view_literals;

namespace shr {

namespace {

constexpr std::size_t block = sizeof(__m128i);
constexpr char16_t replacement = 0xFFFD;

__m128i load(const void* at) { return _mm_loadu_si128(static_cast<const __m128i*>(at)); }
void store(void* at, __m128i value) { _mm_storeu_si128(static_cast<__m128i*>(at), value); }

bool is_utf8(encoding which) {
    if (which != encoding::ansi) return which == encoding::utf8;
    static const bool ansi_is = ansi_name() == "UTF-8"sv;
    return ansi_is;
}

std::int32_t limited(std::size_t size) {
    return static_cast<std::int32_t>(std::min<std::size_t>(size, INT32_MAX));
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

// These convert the ASCII characters at the beginning, and count them.
std::size_t widen_ascii(std::string_view bytes, char16_t* text) {
    std::size_t at = 0;
    for (; at + block <= bytes.size(); at += block) {
        const __m128i some = load(&bytes[at]);
        if (_mm_movemask_epi8(some)) break;
        store(text + at, _mm_unpacklo_epi8(some, _mm_setzero_si128()));
        store(text + at + block / 2, _mm_unpackhi_epi8(some, _mm_setzero_si128()));
    }
    for (; at < bytes.size() && !(bytes[at] & 0x80); ++at) text[at] = static_cast<char16_t>(bytes[at]);
    return at;
}

std::size_t narrow_ascii(std::u16string_view text, char* bytes) {
    std::size_t at = 0;
    for (; at + block <= text.size(); at += block) {
        const __m128i low = load(&text[at]), high = load(&text[at + block / 2]);
        const __m128i beyond = _mm_srli_epi16(_mm_or_si128(low, high), 7);
        if (_mm_movemask_epi8(_mm_cmpeq_epi16(beyond, _mm_setzero_si128())) != 0xFFFF) break;
        store(bytes + at, _mm_packus_epi16(low, high));
    }
    for (; at < text.size() && text[at] < 0x80; ++at) bytes[at] = static_cast<char>(text[at]);
    return at;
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
    const std::size_t plain = widen_ascii(bytes, text);
    bytes.remove_prefix(plain);
    if (bytes.empty()) return {plain, false};
    if (!is_utf8(which)) return {plain + decode_code_page(bytes, text + plain), false};
    std::int32_t length = 0, replaced = 0;
    UErrorCode status = U_ZERO_ERROR;
    ICU(u_strFromUTF8WithSub)
    (text + plain, limited(bytes.size()), &length, bytes.data(), limited(bytes.size()), replacement,
     &replaced, &status);
    return {plain + static_cast<std::size_t>(length), which == encoding::utf8 && replaced != 0};
}

std::u16string decode(encoding which, std::string_view bytes) {
    std::u16string text(most_units(which, bytes.size()), u'\0');
    text.resize(decode(which, bytes, text.data()).length);
    return text;
}

bool encode(encoding which, std::u16string_view text, std::string& bytes) {
    std::size_t start = bytes.size();
    if (unit_size(which) == 2) {
        if (text.size() > INT32_MAX / 2) return false;
        bytes.append(reinterpret_cast<const char*>(text.data()), text.size() * 2);
        if (which == encoding::utf16be) swap_units(&bytes[start], text.size() * 2);
        return true;
    }
    if (text.size() > INT32_MAX) return false;
    bytes.append(text.size(), '\0');
    const std::size_t plain = narrow_ascii(text, &bytes[start]);
    if (plain == text.size()) return true;
    text.remove_prefix(plain);
    start += plain;
    if (!is_utf8(which)) {
        const std::optional<std::string> written = to_ansi(text);
        bytes.replace(start, bytes.npos, written.value_or(""));
        return written.has_value();
    }
    const std::size_t room = text.size() * longest_character;
    bytes.resize(start + room);
    std::int32_t size = 0;
    UErrorCode status = U_ZERO_ERROR;
    ICU(u_strToUTF8WithSub)
    (&bytes[start], limited(room), &size, text.data(), limited(text.size()), replacement, nullptr, &status);
    bytes.resize(start + (U_SUCCESS(status) ? static_cast<std::size_t>(size) : 0));
    return U_SUCCESS(status);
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
    const std::size_t unit = unit_size(which);
    const char16_t third = zero_ends_it ? u'\0' : u'\n';
    const auto equal = [&](__m128i some, char16_t sought) {
        if (unit == 1) return _mm_cmpeq_epi8(some, _mm_set1_epi8(static_cast<char>(sought)));
        return _mm_cmpeq_epi16(
            some, _mm_set1_epi16(static_cast<short>(which == encoding::utf16be ? sought << 8 : sought)));
    };
    std::size_t at = 0;
    for (; at + block <= bytes.size(); at += block) {
        const __m128i some = load(&bytes[at]);
        const __m128i ends =
            _mm_or_si128(_mm_or_si128(equal(some, u'\r'), equal(some, u'\n')), equal(some, third));
        if (const int found = _mm_movemask_epi8(ends))
            return at + static_cast<std::size_t>(__builtin_ctz(found));
    }
    for (; at + unit <= bytes.size(); at += unit)
        if (const char16_t each = unit_at(which, bytes, at); each == u'\r' || each == u'\n' || each == third)
            return at;
    return bytes.size();
}

std::size_t line_end_size(encoding which, std::string_view bytes) {
    const std::size_t unit = unit_size(which);
    const bool is_pair =
        bytes.size() >= 2 * unit && unit_at(which, bytes, 0) == u'\r' && unit_at(which, bytes, unit) == u'\n';
    return is_pair ? 2 * unit : std::min(unit, bytes.size());
}

}  // namespace shr

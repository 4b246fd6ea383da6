#include "win/utf8.h"

#include <unicode/uchar.h>
#include <unicode/utf16.h>
#include <unicode/utf8.h>

#include <algorithm>

#include "win/icu.h"
#include "win/names.h"

namespace win {

namespace {

// Stores whole characters while there is room, and counts the units of all.
template <typename Unit>
class sink {
  public:
    sink(Unit* result, std::size_t room) : result_(result), room_(result ? room : 0) {}

    // Copies the ASCII characters at the beginning of a text, which most texts have alone, and counts them.
    template <typename Given>
    std::size_t put_ascii(std::basic_string_view<Given> text) {
        for (; length_ < text.size() && !(text[length_] & ~0x7F); ++length_)
            if (length_ < room_) result_[length_] = static_cast<Unit>(text[length_]);
        return length_;
    }
    void put(const Unit* units, std::size_t count) {
        if (length_ + count > room_) room_ = 0;
        for (std::size_t i = 0; i < count && room_; ++i) result_[length_ + i] = units[i];
        length_ += count;
    }
    std::size_t length() const { return length_; }

  private:
    Unit* result_;
    std::size_t room_;
    std::size_t length_ = 0;
};

// Converts a whole text. Longer texts are measured first, so that none takes more memory than it needs.
template <typename Unit, typename Text>
std::basic_string<Unit> whole(Text text, std::size_t (*convert)(Text, Unit*, std::size_t)) {
    Unit some[256];
    const std::size_t length = convert(text, some, std::size(some));
    if (length <= std::size(some)) return {some, length};
    std::basic_string<Unit> result(length, Unit());
    convert(text, result.data(), length);
    return result;
}

}  // namespace

std::size_t to_utf8(std::u16string_view text, char* result, std::size_t room) {
    sink<char> bytes(result, room);
    for (std::size_t at = bytes.put_ascii(text); at < text.size();) {
        UChar32 character = 0;
        U16_NEXT_OR_FFFD(text.data(), at, text.size(), character);
        char encoded[U8_MAX_LENGTH];
        std::size_t count = 0;
        U8_APPEND_UNSAFE(encoded, count, character);
        bytes.put(encoded, count);
    }
    return bytes.length();
}

std::size_t from_utf8(std::string_view bytes, char16_t* result, std::size_t room) {
    sink<char16_t> text(result, room);
    for (std::size_t at = text.put_ascii(bytes); at < bytes.size();) {
        UChar32 character = 0;
        U8_NEXT_OR_FFFD(bytes.data(), at, bytes.size(), character);
        char16_t encoded[U16_MAX_LENGTH];
        std::size_t count = 0;
        U16_APPEND_UNSAFE(encoded, count, character);
        text.put(encoded, count);
    }
    return text.length();
}

std::string to_utf8(std::u16string_view text) { return whole<char>(text, to_utf8); }
std::u16string from_utf8(std::string_view bytes) { return whole<char16_t>(bytes, from_utf8); }

std::u32string characters(std::u16string_view text) {
    std::u32string result;
    result.reserve(text.size());
    for (std::size_t i = 0; i < text.size();) {
        char32_t one;
        U16_NEXT(text.data(), i, text.size(), one);
        result += one;
    }
    return result;
}

std::u16string units(std::u32string_view characters) {
    std::u16string result;
    result.reserve(characters.size());
    for (const char32_t one : characters) {
        if (one >= 0x10000) result += static_cast<char16_t>(U16_LEAD(one));
        result += static_cast<char16_t>(one >= 0x10000 ? U16_TRAIL(one) : one);
    }
    return result;
}

char16_t fold_case(char16_t unit) {
    if (unit < 0x80) return unit >= u'A' && unit <= u'Z' ? static_cast<char16_t>(unit + 32) : unit;
    const UChar32 folded = ICU(u_foldCase)(unit, U_FOLD_CASE_DEFAULT);
    return folded <= 0xFFFF ? static_cast<char16_t>(folded) : unit;
}

}  // namespace win

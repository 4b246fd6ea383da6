/*
 * Maps character sets to code pages and turns bytes into UTF-16. A code page with one byte per
 * letter is decoded once, in the constructor, into a table that decode() then looks up; the others
 * go through the system's conversion on each call.
 */
#include "codepages.h"

#include <algorithm>
#include <utility>

#include "shr/text.h"

namespace rich_text {

namespace {

std::u16string decoded(std::uint32_t page, std::string_view bytes) {
    // One unit for each byte is the starting size; a successful conversion then cuts the text to
    // what it wrote.
    std::u16string text(bytes.size(), u'\xFFFD');
    std::size_t size = text.size();
    // In an unknown code page each letter stays U+FFFD, the replacement character.
    if (shr_code_page_to_wide(page, text.data(), text.size(), bytes.data(), bytes.size(), &size))
        text.resize(std::min(size, text.size()));
    return text;
}

}  // namespace

std::uint32_t code_page_of(std::int32_t char_set, std::uint32_t usual) {
    constexpr std::pair<std::int32_t, std::uint32_t> pages[] = {
        {0, 1252},   {77, 10000}, {128, 932},  {129, 949},  {130, 1361}, {134, 936},
        {136, 950},  {161, 1253}, {162, 1254}, {163, 1258}, {177, 1255}, {178, 1256},
        {186, 1257}, {204, 1251}, {222, 874},  {238, 1250}, {254, 437},  {255, 850},
    };
    for (const auto& [set, page] : pages)
        if (set == char_set) return page;
    return usual;
}

code_page::code_page(std::uint32_t number) : number_(number) {
    // In these a letter may take several bytes, so no table of 256 letters can serve them. Nothing
    // is kept between calls of decode(), so all bytes of a letter must come in the same call.
    constexpr std::uint32_t with_pairs[] = {932, 936, 949, 950, 1361, 54936, 65001};
    has_pairs_ = std::find(std::begin(with_pairs), std::end(with_pairs), number) != std::end(with_pairs);
    if (has_pairs_) return;
    std::string bytes;
    for (int each = 0; each < 256; ++each) bytes += static_cast<char>(each);
    const std::u16string letters = decoded(number, bytes);
    std::copy_n(letters.begin(), std::min(letters.size(), letters_.size()), letters_.begin());
}

void code_page::decode(std::string_view bytes, std::u16string& text) const {
    if (has_pairs_) {
        text += decoded(number_, bytes);
        return;
    }
    // A char may be signed: without the cast, byte 0xE9 would be a negative index.
    for (const char each : bytes) text += letters_[static_cast<unsigned char>(each)];
}

}  // namespace rich_text

/*
 * Splits and joins text at paragraph ends, and translates between places and positions in flat
 * text. text_of(), length_of() and place_of() have to count alike, with two units between
 * paragraphs, or positions would drift from the text.
 */
#include "texts.h"

#include <algorithm>

namespace rich_text {

namespace {

constexpr std::size_t end_size = 2;  // CR LF

}  // namespace

std::vector<std::u16string> split(std::u16string_view text) {
    // Starting with one empty part gives a result for empty text, and an empty last part for text
    // that ends with a separator.
    std::vector<std::u16string> parts(1);
    for (std::size_t unit = 0; unit < text.size(); ++unit) {
        const char16_t each = text[unit];
        if (each == u'\r' || each == u'\n' || each == u'\x2029')
            parts.emplace_back();
        else
            parts.back() += each;
        if (each == u'\r' && unit + 1 < text.size() && text[unit + 1] == u'\n') ++unit;
    }
    return parts;
}

std::u16string with_line_ends(std::u16string_view text) {
    std::u16string joined;
    for (const std::u16string& each : split(text)) (joined += each) += line_end;
    // Removes the surplus last line end; there is one, since split() returns at least one part.
    joined.pop_back();
    return joined;
}

std::u16string text_of(const story& of, range where) {
    std::u16string text;
    for (std::size_t number = where.begin.paragraph; number <= where.end.paragraph; ++number) {
        const std::u16string& from = of[number]->text;
        const std::size_t begin = number == where.begin.paragraph ? where.begin.unit : 0;
        const std::size_t end = number == where.end.paragraph ? where.end.unit : from.size();
        const std::size_t old_size = text.size();
        text.append(from, begin, end - begin);
        // Replaces one unit by one, so the length stays the same as in length_of().
        std::replace(text.begin() + old_size, text.end(), line_end, u'\n');
        if (number < where.end.paragraph) text += u"\r\n";
    }
    return text;
}

std::size_t length_of(const story& of, range where) {
    std::size_t length = where.end.unit;
    for (std::size_t number = where.begin.paragraph; number < where.end.paragraph; ++number)
        length += of[number]->text.size() + end_size;
    // Subtracted last, so that the unsigned sum can't wrap. From unit 1 of "abc" to unit 1 of "de"
    // it is 1 + 3 + 2 - 1 = 5.
    return length - where.begin.unit;
}

place place_of(const story& in, std::size_t position) {
    for (std::size_t number = 0; number < in.size(); ++number) {
        const std::size_t size = in[number]->text.size();
        if (position < size + end_size) return {number, std::min(position, size)};
        position -= size + end_size;
    }
    return end_of(in);
}

}  // namespace rich_text

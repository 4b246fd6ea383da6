#include "letters.h"

#include <algorithm>

#include "symbols.h"

namespace rich_text {

namespace {

// Belongs to what stands before it.
bool is_neutral(char16_t unit) { return unit < u'A' || (unit >= 0x2000 && unit < 0x2070); }

text_format with_complex(text_format format, const complex_format& complex) {
    if (!complex.face.text().empty()) format.face = complex.face;
    if (complex.size) format.size = complex.size;
    format.bold = complex.bold;
    format.italic = complex.italic;
    return format;
}

}  // namespace

bool is_complex(char16_t unit) {
    return (unit >= 0x0590 && unit < 0x0900) || (unit >= 0xFB1D && unit < 0xFE00) ||
           (unit >= 0xFE70 && unit < 0xFF00);
}

void add_letters(story_builder& to, std::u16string_view text, const text_format& format,
                 const complex_format& complex) {
    if (!complex.is_told || std::none_of(text.begin(), text.end(), is_complex)) return to.add(text, format);
    const text_format other = with_complex(format, complex);
    while (!text.empty()) {
        const bool which = is_complex(text.front());
        const auto end = std::find_if(text.begin() + 1, text.end(), [&](char16_t each) {
            return !is_neutral(each) && is_complex(each) != which;
        });
        const std::size_t size = end - text.begin();
        to.add(text.substr(0, size), which ? other : format);
        text.remove_prefix(size);
    }
}

std::optional<std::u16string> without_symbols(std::u16string_view text, std::u16string_view face) {
    if (std::none_of(text.begin(), text.end(), is_symbol)) return {};
    std::u16string letters(text);
    for (char16_t& each : letters)
        if (is_symbol(each)) each = letter_of_symbol(each, face);
    return letters;
}

}  // namespace rich_text

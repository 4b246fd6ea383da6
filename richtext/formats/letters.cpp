/*
 * Prepares text from documents for a story builder. Private codes of symbol fonts are first
 * replaced by readable letters, then the text is cut into runs by script, and each run is added
 * with the format told for its script or else the usual one. Marks of lists go through the same
 * replacement.
 */
#include "letters.h"

#include <algorithm>

#include "symbols.h"

namespace rich_text {

namespace {

text_format with(text_format format, const script_format& told) {
    if (!told.face.text().empty()) format.face = told.face;
    if (told.size) format.size = told.size;
    return format;
}

}  // namespace

script script_of(char16_t unit) {
    const auto is_in = [&](char16_t first, char16_t last) { return unit >= first && unit <= last; };
    // Surrogates are neutral, so a pair stays in one run and is never cut in half. Everything
    // below A is neutral too, which takes in digits, blanks and the signs among them.
    if (unit < u'A' || is_in(0x2000, 0x206F) || is_in(0xD800, 0xDFFF)) return script::neutral;
    if (is_in(0x0590, 0x08FF) || is_in(0xFB1D, 0xFDFF) || is_in(0xFE70, 0xFEFF)) return script::complex;
    const bool is_asian =
        is_in(0x1100, 0x11FF) || is_in(0x2E80, 0xD7FF) || is_in(0xF900, 0xFAFF) || is_in(0xFF00, 0xFFEF);
    return is_asian ? script::asian : script::western;
}

void add_letters(story_builder& to, std::u16string_view text, text_format format,
                 const script_format& complex, const script_format& asian, const face_name& plain) {
    // Must live as long as the function, because `text` becomes a view of it.
    const std::optional<std::u16string> readable = without_symbols(text, format.face.text());
    if (readable) {
        text = *readable;
        format.face = plain;
    }
    const auto is_other = [&](char16_t unit) {
        const script its = script_of(unit);
        return (its == script::complex && complex.is_told) || (its == script::asian && asian.is_told);
    };
    if (std::none_of(text.begin(), text.end(), is_other)) return to.add(text, format);
    text_format of_complex = with(format, complex), of_asian = with(format, asian);
    // Bold and italic replace the usual style even when they are false, whereas Asian letters keep
    // the usual one.
    of_complex.bold = complex.bold;
    of_complex.italic = complex.italic;
    while (!text.empty()) {
        const script which = script_of(text.front());
        // Starts after the first unit, so each round takes at least one. Neutral units stay with
        // the letters before them: digits, Hebrew letters and another digit make two runs, the
        // last digit being in the Hebrew one. Neutral units at the start have the usual format.
        const auto end = std::find_if(text.begin() + 1, text.end(), [&](char16_t each) {
            const script its = script_of(each);
            return its != which && its != script::neutral;
        });
        const std::size_t size = end - text.begin();
        const bool is_own =
            (which == script::complex && complex.is_told) || (which == script::asian && asian.is_told);
        to.add(text.substr(0, size), !is_own ? format : which == script::complex ? of_complex : of_asian);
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

std::u16string readable_mark(std::u16string_view mark, std::u16string_view face) {
    std::u16string letters = without_symbols(mark, face).value_or(std::u16string(mark));
    // Fonts of office programs have their own bullets at these codes.
    std::replace_if(
        letters.begin(), letters.end(), [](char16_t each) { return each >= 0xE000 && each < 0xF000; }, u'•');
    return letters;
}

}  // namespace rich_text

// Letters in office documents whose format or code depends on their kind: Hebrew and Arabic have a font and
// style of their own, and symbol fonts have private codes.
#pragma once

#include "storybuilder.h"

namespace rich_text {

// `complex` is the documents' word for Hebrew, Arabic and the like. Neutral are blanks, digits and signs,
// which look like the letters before them.
enum class script : std::uint8_t { neutral, western, complex, asian };
script script_of(char16_t unit);

// The settings that letters of a script have in place of the usual format, if `is_told`. An empty face and a
// size of 0 leave the usual ones.
struct script_format {
    bool is_told = false, bold = false, italic = false;
    face_name face;
    std::int32_t size = 0;
};

// Adds text whose letters may have formats for their scripts. Codes of symbol fonts become readable letters
// in the face `plain`.
void add_letters(story_builder& to, std::u16string_view text, text_format format,
                 const script_format& complex, const script_format& asian, const face_name& plain);

// Replaces codes of symbol fonts by readable letters. Returns nullopt when the text has none.
std::optional<std::u16string> without_symbols(std::u16string_view text, std::u16string_view face);

// Makes the number or bullet of a list readable, including bullets that only fonts of office programs have.
std::u16string readable_mark(std::u16string_view mark, std::u16string_view face);

}  // namespace rich_text

// What office documents say of letters beside their format: those of Hebrew and Arabic have another one, and
// fonts of symbols have letters of their own.
#pragma once

#include "storybuilder.h"

namespace rich_text {

// Hebrew, Arabic and their like are complex, as documents call it. Blanks, digits and signs look like what
// stands before them.
enum class script : std::uint8_t { neutral, western, complex, asian };
script script_of(char16_t unit);

// What letters of a script have in place of the usual format, as far as it is told.
struct script_format {
    bool is_told = false, bold = false, italic = false;
    face_name face;
    std::int32_t size = 0;
};

void add_letters(story_builder& to, std::u16string_view text, const text_format& format,
                 const script_format& complex, const script_format& asian);

// The text with readable letters in place of those that a symbol font shows as signs; nothing when it has
// none.
std::optional<std::u16string> without_symbols(std::u16string_view text, std::u16string_view face);

// The same for the number or bullet of a list, of which others show nothing.
std::u16string readable_mark(std::u16string_view mark, std::u16string_view face);

}  // namespace rich_text

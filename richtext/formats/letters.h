// What office documents say of letters beside their format: those of Hebrew and Arabic have another one, and
// fonts of symbols have letters of their own.
#pragma once

#include "storybuilder.h"

namespace rich_text {

// Of Hebrew, Arabic and their like, which documents call complex.
bool is_complex(char16_t unit);

struct complex_format {
    bool is_told = false, bold = false, italic = false;
    face_name face;
    std::int32_t size = 0;
};

void add_letters(story_builder& to, std::u16string_view text, const text_format& format,
                 const complex_format& complex);

// Nothing when there are no symbols.
std::optional<std::u16string> without_symbols(std::u16string_view text, std::u16string_view face);

}  // namespace rich_text

// Converts formats of letters for messages.
#pragma once

#include <optional>

#include "../document/format.h"
#include "draw/font.h"
#include "richtext.h"

namespace rich_text {

// Collects the formats of a selection, and writes those that are the same everywhere.
class common_format {
  public:
    explicit common_format(draw::colour own) : own_(own) {}  // `own` is the colour of letters without one

    void add(const text_format& each);
    void write(letter_format& to) const;

  private:
    draw::colour own_;
    std::optional<text_format> first_;
    std::uint32_t same_ =
        letter_format::of_style | letter_format::of_size | letter_format::of_colour | letter_format::of_face;
};

// Converts a colour of scripts. The window's text colour becomes transparent, so it follows the window.
draw::colour colour_of_letters(std::uint32_t number);

// Returns the format with a window's font, whose size is in whole pixels.
text_format with_font(text_format format, const draw::font& font);

// Changes only the parts that the record names.
void apply(const letter_format& from, text_format& to);

}  // namespace rich_text

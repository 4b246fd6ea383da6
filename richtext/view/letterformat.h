// Formats of letters as messages give and take them.
#pragma once

#include <optional>

#include "../document/format.h"
#include "draw/font.h"
#include "richtext.h"

namespace rich_text {

// All formats of a selection, one by one; what differs among them is left out.
class common_format {
  public:
    explicit common_format(draw::colour own) : own_(own) {}  // of letters without a colour

    void add(const text_format& each);
    void write(letter_format& to) const;

  private:
    draw::colour own_;
    std::optional<text_format> first_;
    std::uint32_t same_ =
        letter_format::of_style | letter_format::of_size | letter_format::of_colour | letter_format::of_face;
};

// As programs give colours; that of the window's text stays the one that the window has.
draw::colour colour_of_letters(std::uint32_t number);

// In the font of a window, which has whole pixels.
text_format with_font(text_format format, const draw::font& font);

// Only the parts that the record names.
void apply(const letter_format& from, text_format& to);

}  // namespace rich_text

// Paints one line: backgrounds, then letters, then the selected part again in its own colours.
#pragma once

#include "layout.h"
#include "pictures.h"
#include "pieces.h"

namespace rich_text {

// The selected part of one line.
struct selected_letters {
    std::size_t begin = 0, end = 0;
    bool has_end = false;  // the end of the paragraph is selected, too
};

class line_painter {
  public:
    // `room` is that of the whole line; its left edge is that of the text. `foot` is the baseline.
    line_painter(draw::painter& on, const painted_look& look, picture_shelf& pictures,
                 const placed_line& letters, const draw::rectangle& room, std::int32_t foot)
        : on_(on), look_(look), pictures_(pictures), letters_(letters), room_(room), foot_(foot) {}

    void paint(const paragraph& of, const selected_letters& selected);
    void paint_end(const letter_font& font);  // paints a sign for the end of the paragraph

  private:
    void fill(const draw::text_span& part, draw::colour with);
    void paint_selection(const selected_letters& selected);
    draw::colour ink_of(const text_format& letters) const;
    void write(const std::optional<draw::colour>& ink);
    void write(std::u16string_view text, const letter_font& font, std::int32_t left, draw::colour ink,
               bool right_to_left = false);
    void write_tab(const piece& which, draw::colour ink);
    void write_blanks(const piece& which);
    void paint_inset(const piece& which);
    void rule(const piece& along, std::int32_t y, draw::colour ink);

    draw::painter& on_;
    const painted_look& look_;
    picture_shelf& pictures_;
    const placed_line& letters_;
    const draw::rectangle room_;
    const std::int32_t foot_;
};

}  // namespace rich_text

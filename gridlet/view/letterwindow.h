// The window of a Gridlet that is a letter. It fills the view, and shows the document with the items of the
// current row in its fields.
//
// People only read in this window. It hands clicks to the view, which opens its editor over a field.
#pragma once

#include "gridlet/operations/contents.h"
#include "layout.h"
#include "richtext.h"

namespace gridlet {

bool is_letter(const definition& given);

class letter_window {
  public:
    // Opens or closes the window, or shows another document, as the definition says.
    void follow(HWND view, contents& of, rich_text::engine::painting above);
    void close();

    explicit operator bool() const { return window_; }
    HWND window() const { return window_; }
    void place(const draw::rectangle& area) const;
    void invalidate() const;
    void scroll_to(std::u16string_view column) const;
    std::u16string document() const;  // with the changes of scripts

    // The columns that have a field in the letter, with the places of the fields in the view.
    std::vector<element_place> items(const std::vector<element_place>& columns) const;
    // Notes a press. When a column has several fields, the pressed one counts as its item.
    void press(draw::point place);

  private:
    HWND window_ = nullptr;
    rich_text::engine* engine_ = nullptr;
    std::u16string shown_;  // the definition's document when the window was opened
    std::size_t pressed_ = 0;
};

}  // namespace gridlet

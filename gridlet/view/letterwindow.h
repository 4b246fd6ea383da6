// The document of a Gridlet that is a letter, over its whole view: the current row stands in its fields.
//
// People only read there. The pointer is the view's, which opens its editor over a field as over any item.
#pragma once

#include "gridlet/operations/contents.h"
#include "layout.h"
#include "richtext.h"

namespace gridlet {

bool is_letter(const definition& given);

class letter_window {
  public:
    // Opens it, closes it, or shows another document, as the definition wants it.
    void follow(HWND view, contents& of, rich_text::engine::painting above);
    void close();

    explicit operator bool() const { return window_; }
    HWND window() const { return window_; }
    void place(const draw::rectangle& area) const;
    void invalidate() const;
    void scroll_to(std::u16string_view column) const;
    std::u16string document() const;  // as scripts have left it

    // The columns that have a field in the letter, with the places of these fields in the view.
    std::vector<element_place> items(const std::vector<element_place>& columns) const;
    // Where a column has several fields its item is the one that was pressed last.
    void press(draw::point place);

  private:
    HWND window_ = nullptr;
    rich_text::engine* engine_ = nullptr;
    std::u16string shown_;  // the document of the definition
    std::size_t pressed_ = 0;
};

}  // namespace gridlet

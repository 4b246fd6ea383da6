// Prints a Gridlet that is a letter: one letter for each row, on the paper of the document.
#pragma once

#include "pages.h"
#include "richtext.h"

namespace gridlet {

// Returns null for other Gridlets, and without the library of rich texts.
std::unique_ptr<rich_text::row_letters> letters_of(looks& of);

class letter_pages final : public printed_pages {
  public:
    letter_pages(std::unique_ptr<rich_text::row_letters> letters, draw::size room);

    std::int32_t count() override { return letters_->pages(); }
    void paint(draw::painter& on, std::int32_t page) override;

  private:
    const std::unique_ptr<rich_text::row_letters> letters_;
    double scale_;
};

}  // namespace gridlet

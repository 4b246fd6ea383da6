// Prints a Gridlet to a printer, into a PDF file, or on pages that the caller has opened.
#pragma once

#include "looks.h"

namespace gui {
class long_work;
}

namespace gridlet {

class printing {
  public:
    explicit printing(looks& of) : of_(of) {}

    // Shows a dialog that can cancel printing, if `has_dialog`.
    std::int32_t print(const gui::printer_choice& choice, std::u16string_view title, bool has_dialog);
    std::int32_t print_on(draw::size room, const semantic_functions::next_page& next);
    std::int32_t save_pdf(std::u16string_view file, std::string* bytes);
    // Cancels printing, from the script of an event such as `printpage`.
    std::int32_t cancel();

  private:
    // When `last` is below `first`, all pages from `first` on are printed.
    std::int32_t print_pages(draw::size room, const semantic_functions::next_page& next, gui::long_work& work,
                             std::int32_t first = 1, std::int32_t last = 0);

    looks& of_;
    bool is_printing_ = false, is_cancelled_ = false;
};

}  // namespace gridlet

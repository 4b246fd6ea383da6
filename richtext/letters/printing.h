// Prints a document, or a letter for each of the rows, in one job.
//
//     letter_printing printing(document.all(), rows, tell);
//     printing.print({.title = u"Invoices"});
//
// Scripts run between the pages. They may change the data of fields in the header or footer whose event runs
// (`change_data`), and may end the control: the owner of this object keeps it until `print` returns.
#pragma once

#include <functional>

#include "../layout/layout.h"
#include "draw/printjob.h"
#include "pagechoice.h"
#include "richtext.h"
#include "rowfields.h"

namespace rich_text {

// Sets the paper of a print job to that of the document.
void choose_paper(const page_setup& page, draw::print_settings& settings);
// Without a chosen size, the page gets the size of the usual printer's paper. Asking the printer takes time.
page_setup with_size(page_setup page);

struct print_choice {
    std::u16string title;
    draw::print_settings settings;  // the document's paper is used
    page_choice pages;              // in each letter
    HWND dialog_over = nullptr;     // the parent of the progress dialog; null: none
};

class letter_printing {
  public:
    // Called before each page with band::header, then with band::footer. Returns false to end the printing.
    using page_event = std::function<bool(band which, const told_page& page)>;

    // Without rows, the document is printed as it is.
    letter_printing(const contents& of, std::shared_ptr<rows> from, page_event tell);

    // Returns an `answer`: `nothing` when there are no rows, or no such pages.
    std::int32_t print(const print_choice& how);

    bool is_telling() const { return told_.has_value(); }
    // During an event: changes all fields with this name in the header or footer that the event is for.
    std::size_t change_data(std::u16string_view name, std::u16string_view data);
    const contents& letter() const { return letter_; }

  private:
    class work;
    std::int32_t place_of(std::uint32_t id, std::int32_t near) const;
    bool print_letter(std::uint32_t id, std::int32_t letter, std::int32_t& row, work& on);
    bool tell_page(band which, const told_page& page);

    const contents of_;
    const std::shared_ptr<rows> rows_;
    const page_event tell_;
    contents letter_;  // filled with its row's items
    layout layout_{letter_};
    std::optional<band> told_;
};

}  // namespace rich_text

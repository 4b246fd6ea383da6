// The rows that a control shares with a Gridlet or data store, and the printing of letters for them.
#pragma once

#include <set>

#include "../document/document.h"
#include "richtext.h"

namespace rich_text {

class letter_printing;
class rich_control;
struct print_choice;

class control_letters {
  public:
    explicit control_letters(rich_control& of) : of_(of) {}

    void share(std::shared_ptr<rows> given);  // null ends the sharing
    // Makes another row the current one. `row` counts from the first row, or from the current one.
    bool go_to_row(std::int32_t row, bool from_current = false);
    // Puts the items of the current row into the fields. The document doesn't count as modified by that.
    void show_row();
    // Call it before a script reads the document, as the script may have changed the rows.
    void follow_rows() {
        if (rows_ && rows_->has_changed()) show_row();
    }
    // Whether the range lies in the item of a row, which only the Gridlet may change.
    bool is_item(range where) const;

    std::int32_t print(const print_block& how);
    std::int32_t save_pdf(const char16_t* file);
    // Returns the printing whose page event is running, as scripts then use that page's fields; else null.
    letter_printing* told_printing() const;

  private:
    std::int32_t print(const print_choice& how);

    rich_control& of_;
    std::shared_ptr<rows> rows_;
    letter_printing* printing_ = nullptr;
    std::set<std::u16string> columns_;  // shown in fields, which are empty without a row
    bool is_filling_ = false;           // during show_row(), where a computed item may run a script
};

}  // namespace rich_text

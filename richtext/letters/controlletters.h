// The rows that a control shares with a Gridlet or data store, and the letters that it prints for them.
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

    void share(std::shared_ptr<rows> given);  // null: no rows any more
    // Makes another row the current one, counted from the first one or from that which is.
    bool go_to_row(std::int32_t row, bool from_current = false);
    // Fields get the items of the current row. That does not count as a change of the document.
    void show_row();
    // Before a script learns of the document: it may have changed the rows itself.
    void follow_rows() {
        if (rows_ && rows_->has_changed()) show_row();
    }
    // Whether people would change an item there, which is for the Gridlet alone.
    bool is_item(range where) const;

    std::int32_t print(const print_block& how);
    std::int32_t save_pdf(const char16_t* file);
    // While an event tells of a page: its fields are those that scripts ask for and change then.
    letter_printing* told_printing() const;

  private:
    std::int32_t print(const print_choice& how);

    rich_control& of_;
    std::shared_ptr<rows> rows_;
    letter_printing* printing_ = nullptr;
    std::set<std::u16string> columns_;  // that fields have shown; without a row these are empty
    bool is_filling_ = false;           // an item may be computed by a script that changes the rows
};

}  // namespace rich_text

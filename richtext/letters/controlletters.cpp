/*
 * Fills the document's fields from the current row of the shared rows and starts the printing of
 * letters. share() sets the rows, show_row() copies their items and notes the columns, and
 * is_item() uses these columns to tell which text belongs to a row. While a letter is printed,
 * `printing_` leads scripts to the page whose event is running.
 */
#include "controlletters.h"

#include "../view/richcontrol.h"
#include "printing.h"
#include "rowfields.h"

namespace rich_text {

void control_letters::share(std::shared_ptr<rows> given) {
    rows_ = std::move(given);
    // Without columns, is_item() finds nothing, so the fields can be edited again when the sharing
    // has ended.
    columns_.clear();
    if (!rows_) return;
    rows_->tell(of_.window());
    show_row();
}

bool control_letters::go_to_row(std::int32_t row, bool from_current) {
    const std::shared_ptr<rows> from = rows_;  // go_to() may run a script, which may end the sharing
    return from && from->go_to(from_current ? from->current() + row : row);
}

void control_letters::show_row() {
    if (!rows_ || is_filling_) return;
    const std::shared_ptr<rows> from = rows_;
    is_filling_ = true;
    field_items items = items_of(of_.edited().all(), *from, from->current());
    for (const auto& [column, item] : items) columns_.insert(column);
    // Columns shown earlier but missing from this row get an empty item, or the last row's text
    // would remain. try_emplace() leaves the items found above as they are.
    for (const std::u16string& column : columns_) items.try_emplace(column);
    const bool was_modified = of_.is_modified();
    if (change_data(of_.edited(), data_of_items(std::move(items)))) of_.edited().forget_steps();
    of_.set_modified(was_modified);
    is_filling_ = false;
}

// At the edges of an item the user may type as elsewhere.
bool control_letters::is_item(range where) const {
    const contents& all = of_.edited().all();
    const auto around = columns_.empty() ? std::nullopt : field_at(all, of_.edited_band(), where.begin);
    if (!around || !columns_.contains(column_of(field_of(all, *around).name))) return false;
    const range its = range_of(all, *around);
    const bool is_beside = where.is_empty() && (where.begin == its.begin || where.begin == its.end);
    // For an item from 10 to 15, a cursor at 12 and the selection 10 to 15 lie in it; a cursor at
    // 10 or 15 doesn't, nor does a selection that reaches beyond.
    return !is_beside && its.begin <= where.begin && where.end <= its.end;
}

letter_printing* control_letters::told_printing() const {
    return printing_ && printing_->is_telling() ? printing_ : nullptr;
}

std::int32_t control_letters::print(const print_choice& how) {
    // A script in a page event may ask to print again; `printing_` holds one printing at a time.
    if (printing_) return answer::failed;
    of_.choose_size();
    letter_printing printing(of_.edited().all(), rows_, [this](band which, const told_page& page) {
        of_.tell(which == band::header ? told::print_header : told::print_footer, &page);
        // The event may have closed the control, which ends the printing.
        return !of_.gone();
    });
    printing_ = &printing;
    const std::int32_t printed = printing.print(how);
    printing_ = nullptr;
    return printed;
}

std::int32_t control_letters::print(const print_block& how) {
    // Null is read as an empty text, which means all pages.
    const std::optional<page_choice> pages = page_choice::read(how.pages ? how.pages : u"");
    if (!pages) return answer::failed;
    print_choice choice{.title = of_.its_settings().document_name, .pages = *pages};
    choice.settings.copies = std::max<int>(how.copies, 1);
    choice.settings.collate = how.is_collated != 0;
    if (!how.has_no_dialog) choice.dialog_over = GetActiveWindow();
    return print(choice);
}

std::int32_t control_letters::save_pdf(const char16_t* file) {
    return print({.title = of_.its_settings().document_name,
                  .settings = {.file = file},
                  .dialog_over = GetActiveWindow()});
}

}  // namespace rich_text

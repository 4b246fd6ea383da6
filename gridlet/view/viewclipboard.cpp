// Copying rows and items, and what comes back.
#include "gridlet/exchange/text.h"
#include "gridlet/rows/itemtext.h"
#include "gui/clipboard.h"
#include "viewcontrol.h"
#include "win/utf8.h"

namespace gridlet {

namespace {

// As people see them, and as they are: a format may hide a century or some places.
struct copied_items {
    std::u16string shown, stored;

    void add(std::u16string_view sign) { shown += sign, stored += sign; }
    void offer() const {
        const auto as_they_are = [bytes = win::to_utf8(stored)] {
            const auto all = std::as_bytes(std::span(bytes));
            return std::vector(all.begin(), all.end());
        };
        gui::put_on_clipboard({gui::text_for_clipboard(shown), {copied_rows, as_they_are}});
    }
};

}  // namespace

// The rows that are marked, with a line for each, or the current item.
bool view_control::copy() {
    const text_format format;
    copied_items copied;
    const auto add = [&](const element_place& item, std::int32_t row, bool is_alone) {
        const column_place column{item.column};
        const type its_type = of_->type_of(column).value_or(type::text);
        const std::u16string shown = without_groups(of_->looks().text_in_band(item, row), its_type);
        std::u16string stored;
        if (is_lost()) return false;
        if (!of_->stored_place(column) ||
            of_->get_text_of(row, column, buffer::main, false, false, stored) < 0)
            stored = is_lost() ? u"" : shown;
        if (is_alone) copied.shown = shown;
        if (!is_alone && !shown.empty()) append_text(copied.shown, shown, format);
        if (!stored.empty()) append_text(copied.stored, stored, format);
        return !is_lost();
    };
    const std::vector<element_place> all = items();
    for (std::int32_t row = 0; (row = of_->get_selected_row(row)) > 0;) {
        for (const element_place& each : all) {
            if (&each != &all.front()) copied.add(format.separator);
            if (!add(each, row, false)) return true;
        }
        copied.add(format.line_end);
    }
    const auto item = item_of(of_->get_column());
    if (copied.shown.empty() && item && of_->current_row() && !add(*item, of_->current_row(), true))
        return true;
    if (!copied.shown.empty()) copied.offer();
    return true;
}

bool view_control::cut() {
    const auto item = item_of(of_->get_column());
    if (of_->get_selected_row(0) > 0 || !item || !of_->current_row() || !can_edit(*item)) return false;
    if (copy() && !is_lost()) set_item_text(u"");
    return true;
}

// As if somebody typed it, but with all that an item of ours has.
bool view_control::paste() {
    const auto item = item_to_edit();
    if (!item) return false;
    const type its_type = placed(*item).its_type;
    if (!begin_edit()) return true;
    if (editor_.is_list()) {
        for (const char16_t each : gui::text_on_clipboard())
            if (each >= u' ' && !is_lost() && editor_) SendMessageW(editor_.window(), WM_CHAR, each, 0);
        return true;
    }
    const auto copied = its_type == type::text ? std::nullopt : gui::fetch_from_clipboard(copied_rows);
    const std::u16string stored =
        copied ? win::from_utf8({reinterpret_cast<const char*>(copied->data()), copied->size()})
               : std::u16string();
    value read;
    if (!stored.empty() && read_item(stored, its_type, read)) {
        of_->edited().set(stored);
        look_again();
    } else {
        SendMessageW(editor_.window(), WM_PASTE, 0, 0);
    }
    return true;
}

}  // namespace gridlet

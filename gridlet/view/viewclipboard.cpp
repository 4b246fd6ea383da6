// Copying rows and items, and what comes back.
#include "gridlet/exchange/text.h"
#include "gridlet/rows/itemtext.h"
#include "gui/clipboard.h"
#include "gui/controls/edit/edit.h"
#include "viewcontrol.h"
#include "win/utf8.h"

namespace gridlet {

namespace {

// An item of ours that was copied alone: what people saw, a zero character, and its plain text.
constexpr char copied_item[] = "application/x-orvant-item";

std::vector<std::byte> bytes_of(std::u16string_view text) {
    const std::string bytes = win::to_utf8(text);
    const auto all = std::as_bytes(std::span(bytes));
    return {all.begin(), all.end()};
}

pasted_text from_clipboard() {
    if (const auto copied = gui::fetch_from_clipboard(copied_item)) {
        const std::u16string both =
            win::from_utf8({reinterpret_cast<const char*>(copied->data()), copied->size()});
        if (const std::size_t end = both.find(u'\0'); end != both.npos)
            return {both.substr(0, end), both.substr(end + 1)};
    }
    return {gui::text_on_clipboard()};
}

// Whether the plain text is here what it was there: another format may hide a part of a value, but `p` is no
// text for what people know as "paid".
bool reads_the_same(const placed_item& item, const pasted_text& given) {
    value read;
    if (!given.stored || given.stored->empty() || !read_item(*given.stored, item.its_type, read))
        return false;
    return item.its_type != type::text || item.in.text_of(*item.at.of, read) == given.shown;
}

// As people see them, and as they are: a format may hide a century or some places.
struct copied_items {
    std::u16string shown, stored, alone;  // the last one without quotes

    void add(std::u16string_view sign) { shown += sign, stored += sign; }
    void offer() const {
        std::vector<gui::clipboard_kind> kinds{gui::text_for_clipboard(shown),
                                               {copied_rows, [copied = stored] { return bytes_of(copied); }}};
        if (!alone.empty())
            kinds.push_back({copied_item, [both = shown + u'\0' + alone] { return bytes_of(both); }});
        gui::put_on_clipboard(std::move(kinds));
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
        if (is_alone) copied.shown = shown, copied.alone = stored;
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
    if (!copied.shown.empty() || !copied.alone.empty()) copied.offer();
    return true;
}

bool view_control::cut() {
    if (of_->get_selected_row(0) > 0 || !can_type()) return false;
    if (copy() && !is_lost()) set_item_text(u"");
    return true;
}

// As if somebody chose or typed it, but with all that an item of ours has.
bool view_control::paste() {
    if (!can_type()) return false;
    const pasted_text given = from_clipboard();
    if (given.shown.empty() && !given.stored) return true;
    if (!editor_ && item_to_edit() && !begin_edit()) return true;
    const auto item = item_of(of_->get_column());
    if (!item) return true;
    const placed_item into = placed(*item);
    if (const auto chosen = kind_of(*item->of, into.its_type).pasted(into, given)) {
        end_edit();
        if (!is_lost()) set_item_text(chosen->text, chosen->is_offered);
    } else if (editor_) {
        type_pasted(into, given);
    }
    return true;
}

void view_control::type_pasted(const placed_item& into, const pasted_text& given) {
    if (editor_.is_list()) {
        for (const char16_t each : given.shown)
            if (each >= u' ' && !is_lost() && editor_) SendMessageW(editor_.window(), WM_CHAR, each, 0);
    } else if (reads_the_same(into, given)) {
        of_->edited().set(*given.stored);
        look_again();
        if (editor_) SendMessageW(editor_.window(), EM_SETSEL, static_cast<WPARAM>(-1), 0);
    } else {
        SendMessageW(editor_.window(), WM_PASTE, 0, 0);
    }
}

}  // namespace gridlet

// Copying rows and items, cutting and pasting.
#include "gridlet/exchange/text.h"
#include "gridlet/rows/itemtext.h"
#include "gui/clipboard.h"
#include "gui/controls/edit/edit.h"
#include "viewcontrol.h"
#include "win/utf8.h"

namespace gridlet {

namespace {

pasted_text from_clipboard() {
    const auto copied = gui::fetch_from_clipboard(copied_rows);
    if (!copied) return {gui::text_on_clipboard()};
    // The lines have the names of columns, the texts that people saw, and the stored values.
    const auto lines =
        lines_of(win::from_utf8({reinterpret_cast<const char*>(copied->data()), copied->size()}), {});
    const bool is_item = lines.size() == 3 && lines[0].size() == 1;
    return is_item ? pasted_text{lines[1][0].value_or(u""), lines[2][0]}
                   : pasted_text{gui::text_on_clipboard()};
}

bool means_the_same(const placed_item& item, const pasted_text& given) {
    value read;
    return given.stored && !given.stored->empty() && read_item(*given.stored, item.its_type, read) &&
           item.in.is_shown_as(*item.at.of, read, given.shown);
}

}  // namespace

// Copies the marked rows, one in each line, or the current item. Other Gridlets also get the stored values,
// since a format may hide a century or decimal places.
bool view_control::copy() {
    std::vector<element_place> all = items();
    std::vector<std::int32_t> rows;
    for (std::int32_t row = 0; (row = of_->get_selected_row(row)) > 0;) rows.push_back(row);
    const bool is_item = rows.empty();
    if (is_item) {
        const auto current = item_of(of_->get_column());
        if (!current || !of_->current_row()) return true;
        all = {*current};
        rows = {of_->current_row()};
    }
    text_row names;
    for (const element_place& each : all)
        if (of_->stored_place({each.column})) names.emplace_back(each.of->name);
    std::u16string text, copied;
    append_row(copied, names, {});
    for (const std::int32_t row : rows) {
        text_row line, shown, stored;
        for (const element_place& each : all) {
            const column_place column{each.column};
            const std::u16string seen = without_groups(of_->looks().text_in_band(each, row),
                                                       of_->type_of(column).value_or(type::text));
            if (is_lost()) return true;
            line.push_back(seen.empty() ? std::nullopt : std::optional(seen));
            if (!of_->stored_place(column)) continue;
            value item{type::text, true};
            (void)of_->get_item(row, column, buffer::main, false, item);  // null on failure
            shown.push_back(item.is_null ? line.back() : seen);
            stored.push_back(item.is_null ? std::nullopt : std::optional(text_of(item)));
        }
        append_row(copied, shown, {});
        append_row(copied, stored, {});
        if (!is_item)
            append_row(text, line, {});
        else if (line[0] || (!stored.empty() && !stored[0].value_or(u"").empty()))
            text = line[0].value_or(u"");
        else
            return true;  // an empty item is not copied
    }
    std::vector<gui::clipboard_kind> kinds{gui::text_for_clipboard(text)};
    if (!names.empty())
        kinds.push_back({copied_rows, [copied = win::to_utf8(copied)] {
                             const auto bytes = std::as_bytes(std::span(copied));
                             return std::vector<std::byte>(bytes.begin(), bytes.end());
                         }});
    gui::put_on_clipboard(std::move(kinds));
    return true;
}

bool view_control::cut() {
    if (of_->get_selected_row(0) > 0 || !can_type()) return false;
    if (copy() && !is_lost()) set_item_text(u"");
    return true;
}

// Pasting is like typing or choosing the text. An item from another Gridlet also brings its stored value.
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
    } else if (means_the_same(into, given)) {
        of_->edited().set(*given.stored);
        look_again();
        if (editor_) SendMessageW(editor_.window(), EM_SETSEL, static_cast<WPARAM>(-1), 0);
    } else {
        SendMessageW(editor_.window(), WM_PASTE, 0, 0);
    }
}

}  // namespace gridlet

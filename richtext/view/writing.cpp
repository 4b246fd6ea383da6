// Changes by the user, and by scripts that act like the user.
#include "../document/editing.h"
#include "../document/texts.h"
#include "richcontrol.h"

namespace rich_text {

std::u16string rich_control::chosen() const { return text_of(edited_story(), selected()); }

text_format rich_control::format_for_next() const {
    if (next_letter().format) return *next_letter().format;
    const range where = selected();
    const paragraph& in = *edited_story()[where.begin.paragraph];
    return where.is_empty() ? format_for_typing(in, where.begin.unit) : format_of(in, where.begin.unit);
}

void rich_control::each_selected_format(const std::function<void(const text_format&)>& call) const {
    const range where = selected();
    if (where.is_empty()) return call(format_for_next());
    for (std::size_t number = where.begin.paragraph; number <= where.end.paragraph; ++number) {
        const paragraph& in = *edited_story()[number];
        const std::size_t begin = number == where.begin.paragraph ? where.begin.unit : 0,
                          end = number == where.end.paragraph ? where.end.unit : in.text.size();
        for_runs(in, begin, end, [&](const text_format& format, std::u16string_view) { call(format); });
    }
}

// Whether text at the edge of a field becomes part of it: when it replaces the field's data, or follows
// letters that were typed into the field.
at_field rich_control::edges_for_typing(range where) const {
    if (next_letter().beside) return *next_letter().beside;
    const auto around = field_at(document_.all(), edited_band(), where.begin);
    if (!around) return at_field::stays_outside;
    const range its = range_of(document_.all(), *around);
    const bool takes_its_place =
        its.is_empty() || (!where.is_empty() && its.begin <= where.begin && where.end <= its.end);
    return takes_its_place ? at_field::goes_inside : at_field::stays_outside;
}

void rich_control::replace_selection(std::u16string_view text, by how, bool can_undo) {
    const range where = selected();
    if (text.empty() && where.is_empty()) return;
    if (how != by::program && letters_.is_item(where)) return;
    const at_field edges = edges_for_typing(where);
    std::optional<text_format> format = next_letter().format;
    // Text that replaces a selection takes over its format.
    if (!format && !where.is_empty()) format = format_for_next();
    {
        const document::step whole(document_, step_of(text, how, !where.is_empty()));
        const place end = text.empty() ? rich_text::erase(document_, edited_band(), where)
                                       : put_text(document_, edited_band(), where, text, format, edges);
        document_.select({edited_band(), end, end});
    }
    if (!can_undo) document_.forget_steps();
    next_letter() = {{}, edges};
    if (how != by::program) was_typed_ = true;
    was_changed();
}

void rich_control::erase_from_caret(place to, by how) {
    const place from = caret();
    const range where = to < from ? range{to, from} : range{from, to};
    if (letters_.is_item(where)) return;
    const at_field edges = edges_for_typing(where);
    {
        const document::step whole(document_, step_of({}, how, false));
        const place end = rich_text::erase(document_, edited_band(), where);
        document_.select({edited_band(), end, end});
    }
    next_letter() = {{}, edges};
    was_typed_ = true;
    was_changed();
}

void rich_control::put(std::u16string_view text) { replace_selection(text, by::program, true); }

void rich_control::put(const story& what) {
    {
        const document::step whole(document_);
        const place end = put_story(document_, edited_band(), selected(), what, edges_for_typing(selected()));
        document_.select({edited_band(), end, end});
    }
    next_letter().format.reset();
    letters_.show_row();
    was_changed();
}

void rich_control::was_changed() {
    show_caret();
    update_caret();
}

// Enter begins a paragraph, with Shift only a line, with Ctrl a page.
void rich_control::break_line() {
    if (GetKeyState(VK_SHIFT) < 0) return replace_selection({&line_end, 1}, by::typing);
    const document::step whole(document_, gui::text_step::begins);
    replace_selection(u"\r\n", by::typing);
    if (GetKeyState(VK_CONTROL) < 0 && !edited_story()[caret().paragraph]->row)
        change_paragraphs([](paragraph_format& format) { format.begins_page = true; });
}

bool rich_control::go_back(bool forth) {
    const band old = edited_band();
    if (!(forth ? document_.redo() : document_.undo())) return false;
    next_letter() = {};
    was_typed_ = true;
    if (old != edited_band()) lay_out();
    was_changed();
    invalidate();
    return true;
}

void rich_control::change_letters(const text_change& change) {
    const range where = selected();
    if (!where.is_empty()) return change_formats(document_, edited_band(), where, change);
    text_format format = format_for_next();
    change(format);
    next_letter().format = std::move(format);
    document_.end_typing();
    bars_.look_again();
}

void rich_control::change_paragraphs(const std::function<void(paragraph_format&)>& change) {
    rich_text::change_paragraphs(document_, edited_band(), selected(), change);
}

}  // namespace rich_text

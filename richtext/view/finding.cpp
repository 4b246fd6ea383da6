// Finds words, texts and input fields, and selects them.
#include "richcontrol.h"

namespace rich_text {

bool rich_control::find(const search& what, bool from_beginning) {
    searched_ = what;
    if (!from_beginning) return find_next();
    return choose_found(rich_text::find(edited_story(), what, what.backwards ? end_of_text() : place{}));
}

// Stops at the end, without going on from the beginning.
bool rich_control::find_next() {
    if (!searched_) return false;
    const range now = selected();
    return choose_found(
        rich_text::find(edited_story(), *searched_, searched_->backwards ? now.begin : now.end));
}

bool rich_control::choose_found(const std::optional<range>& found) {
    if (found) choose(*found);
    return found.has_value();
}

bool rich_control::choose_word() {
    const span word = around(caret(), gui::text_unit::word);
    select(word.begin, word.end, true);
    return word.begin != word.end;
}

std::optional<found_field> rich_control::current_field() const {
    const range now = selected();
    if (now.is_empty()) return field_at(document_.all(), edited_band(), now.begin);
    // A selection within a field belongs to that field.
    const std::vector<field>& fields = edited_story()[now.begin.paragraph]->fields;
    const auto found = std::ranges::find_if(
        fields, [&](const field& each) { return each.begin <= now.begin.unit && now.begin.unit < each.end; });
    if (found == fields.end()) return {};
    return found_field{edited_band(), now.begin.paragraph, static_cast<std::size_t>(found - fields.begin())};
}

std::u16string rich_control::name_of_field() const {
    const auto found = current_field();
    return found ? field_of(document_.all(), *found).name : u"";
}

bool rich_control::choose_field(location where, std::u16string_view name) {
    const range now = selected();
    place from = where == location::next ? now.end : now.begin;
    // The next field may begin right at the end of the selected one.
    if (where == location::next && !now.is_empty() && from.unit) --from.unit;
    const auto found = locate(document_.all(), edited_band(), where, from, name);
    if (found) choose(range_of(document_.all(), *found));
    return found.has_value();
}

// Replaces the selection by a field, whose first data is the selected text. The caret goes behind it.
bool rich_control::put_field(std::u16string_view name) {
    const range where = selected();
    if (!insert_field(document_, edited_band(), where, name)) return false;
    letters_.show_row();
    const auto made = field_at(document_.all(), edited_band(), where.begin);
    const place end = made ? range_of(document_.all(), *made).end : where.end;
    document_.select({edited_band(), end, end});
    next_letter() = {{}, at_field::stays_outside};
    was_changed();
    return true;
}

}  // namespace rich_text

#include "editedtext.h"

#include "gridlet/definition/shown.h"
#include "gridlet/view/arrangement.h"
#include "gridlet/view/items/itemkind.h"
#include "gridlet/view/looks.h"
#include "gui/typing.h"
#include "shr/textview.h"

namespace gridlet {

namespace {

enum : std::int32_t { stays = 1, goes_on = 2 };  // answers of scripts

// What is shown for one of the column's values stands for it.
std::u16string stored_text(const element& of, std::u16string_view text) {
    for (const value_pair& each : read_pairs(of[property::values]))
        if (each.shown == text) return each.stored;
    return std::u16string(text);
}

// What is chosen among values goes by what is shown; all else reads back as it is.
std::u16string text_to_edit(const element& column, const value& item) {
    for (const value_pair& each : read_pairs(column[property::values]))
        if (is_stored(each, item)) return each.shown;
    return text_of(item);
}

bool is_formatted(const element& column) { return column[property::edit] == u"rich"; }

// The length of a formatted text includes its formats, which the user doesn't see.
bool is_too_long(const element& column, std::u16string_view text) {
    return column.type.type == type::text && column.type.detail >= 0 &&
           text.size() > static_cast<std::size_t>(column.type.detail);
}

bool is_in_row(const definition& whole, const element& column) {
    return column.is(property::visible) && (whole.bands.empty() || column[property::band] == u"detail");
}

}  // namespace

edited_text::edited_text(looks& in) : in_(in), of_(in.of()) {}

std::int32_t edited_text::set(std::u16string_view text, bool is_offered) {
    const rows::row row = of_.find_row(of_.current_row());
    const column_place column{of_.get_column()};
    if (row == rows::none || !of_.stored_place(column)) return answer::not_there;
    edited_ = {of_.shown_rows().id_of(row), column.number, std::u16string(text), is_offered};
    return answer::done;
}

std::int32_t edited_text::set_by_script(std::u16string_view text) {
    const std::int32_t answer = set(text);
    if (answer == answer::done) edited_->is_by_script = true;
    return answer;
}

std::u16string edited_text::text() {
    if (is_there()) return edited_->text;
    const column_place column{of_.get_column()};
    const element* its_column = of_.find_column(column);
    if (!its_column) return {};
    value item;
    if (of_.get_item(of_.current_row(), column, buffer::main, false, item) == answer::not_there) return {};
    return text_to_edit(*its_column, item);
}

std::int32_t edited_text::row_of(const edit& of) const {
    return of_.get_row_from_id(static_cast<std::int32_t>(of.row), 0);
}

std::optional<std::u16string> edited_text::text_in(std::uint32_t row, column_place column) const {
    const rows::row found = of_.shown_rows().find(row);
    const auto place = of_.stored_place(column);
    if (found == rows::none || !place) return {};
    return text_to_edit(*of_.find_column(column), of_.shown_rows().get(found, *place));
}

std::optional<std::u16string> edited_text::plain_text_in(std::uint32_t row, column_place column) const {
    const rows::row found = of_.shown_rows().find(row);
    const auto place = of_.stored_place(column);
    const value item =
        found == rows::none || !place ? value{.is_null = true} : of_.shown_rows().get(found, *place);
    return item.is_null ? std::nullopt : std::optional(text_of(item));
}

edited_text::begun_item edited_text::as_it_stands(std::uint32_t row, column_place column) const {
    const rows::row found = of_.shown_rows().find(row);
    const auto place = of_.stored_place(column);
    const bool is_changed =
        found != rows::none && place && of_.shown_rows().status_of(found, *place) == status::changed;
    const std::optional<std::u16string> now = plain_text_in(row, column);
    return {row, column.number, now, now, is_changed};
}

void edited_text::begin() {
    taken_ = {};
    begun_ =
        as_it_stands(static_cast<std::uint32_t>(of_.get_row_id(of_.current_row(), 0)), {of_.get_column()});
}

bool edited_text::has_begun_here() const {
    return has_begun_in(static_cast<std::uint32_t>(of_.get_row_id(of_.current_row(), 0)), of_.get_column());
}

void edited_text::take_back() {
    forget();
    const begun_item begun = begun_;
    const column_place column{begun.column};
    const bool is_as_typed = plain_text_in(begun.row, column) == begun.made;
    if (is_accepting_ || !is_as_typed || begun.made == begun.before) return;
    edited_ = {begun.row, begun.column, begun.before.value_or(u""), true, true, {}, true};
    (void)accept();  // what is refused stays as it is
    forget();
    if (!of_.has_ended() && !begun.was_changed && plain_text_in(begun.row, column) == begun.before)
        of_.take_back_change(begun.row, column);
}

void edited_text::item_is_set(std::uint32_t row, std::int32_t column) {
    begun_.is_set |= has_begun_in(row, column);
    const bool is_edited = edited_ && edited_->row == row && edited_->column == column;
    if (is_edited && edited_->refused && !is_accepting_ && win::cause()) forget();
}

void edited_text::go_on(std::uint32_t row) {
    if (edited_ || !row || taken_.row != row) return;
    const std::optional<std::u16string> now = text_in(row, {taken_.column});
    if (now && *now != taken_.made) edited_ = {row, taken_.column, taken_.typed};
}

bool edited_text::means(std::u16string_view typed) {
    if (is_there()) return edited_->text == typed;
    const column_place column{of_.get_column()};
    const element* const its_column = of_.find_column(column);
    const auto row = static_cast<std::uint32_t>(of_.get_row_id(of_.current_row(), 0));
    if (taken_.row == row && taken_.column == column.number && taken_.typed == typed)
        return taken_.made == text();
    value now, meant;
    return its_column &&
           of_.get_item(of_.current_row(), column, buffer::main, false, now) != answer::not_there &&
           read_item(stored_text(*its_column, typed), its_column->type.type, meant) && is_equal(meant, now);
}

// A script may let the old value stand, or say something else. What a column tells is about its `check`, or
// else about whatever it refuses.
std::int32_t edited_text::refuse(const element& column, std::u16string message) {
    const std::u16string name = column.name, text = edited_->text;
    const bool tells = !column[property::tell].empty() && !column.set.contains(property::check);
    message_ = tells ? column[property::tell] : std::move(message);
    if (is_formatted(column) && is_too_long(column, text))
        of_.notify(event::richtextlimiterror,
                   {number_value(row_of(*edited_)), text_value(name), text_value(text)});
    if (!edited_) return answer::refused;
    const std::int32_t answer = of_.notify(
        event::itemvalidationerror, {number_value(row_of(*edited_)), text_value(name), text_value(text)});
    if (answer == goes_on) edited_.reset();
    if (answer == goes_on) return answer::done;
    const std::u16string told = message_;
    if (answer != stays) of_.notify(event::messagetext, {text_value(told)});
    if (edited_) edited_->refusal = answer == stays ? u"" : told;
    return answer::refused;
}

// The value that is stored for a typed text. Letters that nothing in the column's list began with are looked
// up again, since the list may have changed.
std::optional<std::u16string> edited_text::stored_for(const element& column, const edit& typed) const {
    if (typed.is_offered) return stored_text(column, typed.text);
    const auto found = find_offered(kind_of(column, column.type.type).offers(in_, column), typed.text);
    return found ? std::optional(found->stored) : std::nullopt;
}

std::u16string edited_text::fault_of(const element& column, std::size_t place, std::u16string& text,
                                     value& item) const {
    const row_lock lock = of_.lock_rows();
    const type to = column.type.type;
    const std::u16string label = label_of(column);
    const bool is_by_script = edited_->is_by_script;
    const std::optional<std::u16string> stored = stored_for(column, *edited_);
    if (!stored) return label + u" has nothing that begins with " + text;
    text = *stored;
    const typed_form form{to, &of_.country()};
    if (!(is_by_script ? read_item(text, to, *form.there, item) : read_typed(text, to, *form.there, item))) {
        const std::u16string example = kind_of(column, to).field_text(column, form, example_of(to));
        return label + u" takes " + wanted_by(to, example, is_by_script && is_number(to)) + u", not " +
               text_for_people(text, to, *form.there);
    }
    if (is_too_long(column, text))
        return label + u" takes up to " + shr::digits(column.type.detail) +
               (is_formatted(column) ? u" characters with its formats" : u" characters");
    if (column.is(property::required) && shr::trimmed(text).empty()) return label + u" must have a value";
    const auto element = static_cast<std::size_t>(&column - of_.shown_definition().elements.data());
    // A field may be emptied unless it is required.
    if (item.is_null || !column.set.contains(property::check) ||
        of_.compute([&](calculator& by) { return by.meets_check(element, place, item); }))
        return {};
    const std::u16string_view told = column[property::tell];
    return told.empty() ? label + u" can't be " + text_for_people(text, to, *form.there)
                        : std::u16string(told);
}

// Looks only at columns that people see and can fill in, and in a retrieved row only at items that have
// changed.
std::vector<std::int32_t> edited_text::faults_of(std::int32_t row) {
    std::vector<std::int32_t> found;
    const definition& whole = of_.shown_definition();
    const rows::row at = of_.find_row(row);
    const status its_status = of_.shown_rows().status_of(at);
    if (its_status != status::changed && its_status != status::new_changed) return found;
    for (column_place column{1}; of_.stored_place(column); ++column.number) {
        const element& its_column = *of_.find_column(column);
        const std::size_t place = *of_.stored_place(column);
        const bool is_asked =
            its_status == status::new_changed || of_.shown_rows().status_of(at, place) == status::changed;
        if (!is_asked || !can_be_edited(whole, its_column) || !is_in_row(whole, its_column)) continue;
        const value item = of_.shown_rows().get(at, place);
        const bool is_empty = item.is_null || (item.type == type::text && item.text.empty());
        const auto element = static_cast<std::size_t>(&its_column - whole.elements.data());
        const bool is_refused =
            !is_empty && its_column.set.contains(property::check) && !of_.compute([&](calculator& by) {
                return by.meets_check(element, static_cast<std::size_t>(row) - 1, item);
            });
        if (is_refused || (is_empty && its_column.is(property::required))) found.push_back(column.number);
    }
    return found;
}

std::int32_t edited_text::check_rows(bool leads) {
    for (std::int32_t row = 1; !rows_.empty() && row <= of_.row_count(); ++row) {
        const std::uint32_t id = of_.shown_rows().id_of(of_.find_row(row));
        if (!rows_.contains(id)) continue;
        for (const std::int32_t column : faults_of(row)) {
            if (!leads) {
                message_ = label_of(*of_.find_column({column})) + u" needs another value";
                return answer::refused;
            }
            // Scripts may refuse, and may change everything.
            if (of_.set_row(row) < 0 || of_.set_column({column}) < 0 || of_.has_ended())
                return answer::refused;
            if (of_.get_row_id(row, 0) != static_cast<std::int32_t>(id)) return answer::refused;
            set(text());
            if (accept() < 0 || of_.has_ended()) return answer::refused;
        }
    }
    return answer::done;
}

// Rows that the user has changed again since they were written stay in `rows_`.
void edited_text::rows_are_written() {
    taken_ = {};
    std::erase_if(rows_, [this](std::uint32_t id) {
        const rows::row row = of_.shown_rows().find(id);
        return row == rows::none || of_.shown_rows().status_of(row) == status::unchanged;
    });
}

bool edited_text::is_kept(std::uint32_t row) const {
    constexpr std::int32_t filtered = static_cast<std::int32_t>(buffer::filtered);
    const auto id = static_cast<std::int32_t>(row);
    return of_.get_row_from_id(id, 0) || of_.get_row_from_id(id, filtered);
}

// The script behind a button may have decided meanwhile that the text may pass.
bool edited_text::is_known_refusal(bool by_script) const {
    if (!edited_->refused || edited_->is_by_script) return false;
    const bool is_asked = by_script && win::cause() && win::cause() == *edited_->refused;
    return !is_asked && !win::is_by_hand_since(*edited_->refused);
}

std::int32_t edited_text::accept(bool by_script) {
    if (!edited_) return answer::done;
    if (is_accepting_) return answer::failed;
    const std::uint32_t id = edited_->row;
    const column_place column{edited_->column};
    const std::int32_t row = row_of(*edited_);
    const element* its_column = of_.find_column(column);
    if (!its_column || !is_kept(id)) forget();
    if (!edited_ || !row) return answer::done;
    if (is_known_refusal(by_script)) return answer::refused;
    const std::u16string typed = edited_->text;
    const bool is_begun = begun_.row == id && begun_.column == column.number, is_back = edited_->is_back;
    const bool is_typed = !edited_->is_by_script, is_offered = edited_->is_offered;
    if (is_begun && !is_back && plain_text_in(id, column) != begun_.made) begun_ = as_it_stands(id, column);
    is_accepting_ = true;
    const std::optional<std::int32_t> answer = ask(*its_column, row);
    is_accepting_ = false;
    if (edited_) {
        edited_->text = typed;
        edited_->refused = win::latest_act();
    }
    // Some of the text may have been accepted before.
    if (!answer && is_begun && is_typed && !begun_.is_set) take_back();
    if (!edited_ && !of_.has_ended()) {
        const std::u16string made = text_in(id, column).value_or(u"");
        taken_ = {id, column.number, is_offered ? typed : made, made};
        if (is_begun) begun_.made = plain_text_in(id, column);
    }
    return answer.value_or(answer::done);
}

// Whether the text is the item now; none when a script has the old one stand.
std::optional<std::int32_t> edited_text::ask(const element& its_column, std::int32_t row) {
    const std::uint32_t id = edited_->row;
    const column_place column{edited_->column};
    const bool is_back = edited_->is_back;
    const std::u16string name = its_column.name;
    begun_.is_set = false;
    value item{.type = its_column.type.type, .is_null = is_back && !begun_.before};
    if (!is_back) {
        std::u16string stored = edited_->text;
        const std::u16string fault = fault_of(its_column, static_cast<std::size_t>(row) - 1, stored, item);
        if (edited_) edited_->text = stored;
        const std::int32_t answer = fault.empty() || !edited_ ? answer::done : refuse(its_column, fault);
        if (answer != answer::done) return answer;
        if (!edited_) return {};
    }
    // Scripts get a date of the country in plain form.
    const bool has_date = !is_back && (item.type == type::date || item.type == type::datetime);
    if (has_date && shr::date_as_plain(edited_->text, of_.country()) != edited_->text)
        edited_->text = text_of(item);
    const std::u16string text = edited_->text;
    const std::int32_t told =
        of_.notify(event::itemchange, {number_value(row), text_value(name), text_value(text)});
    if (told == stays) return answer::refused;
    // The script may have taken the row away, or out of sight, and the text is this function's own.
    const bool is_taken = told != goes_on && edited_ && !of_.has_ended() && is_kept(id);
    edited_.reset();
    if (told == goes_on) return {};
    if (!is_taken) return answer::done;
    if (!item.is_null) (void)read_item(text, item.type, item);
    rows_.insert(id);
    return of_.set_item_of(of_.shown_rows().find(id), column, item);
}

}  // namespace gridlet

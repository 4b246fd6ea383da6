#include "editedtext.h"

#include "gridlet/definition/shown.h"
#include "gridlet/view/arrangement.h"
#include "gridlet/view/items/itemkind.h"
#include "gridlet/view/looks.h"
#include "gui/typing.h"
#include "shr/textview.h"
#include "win/cause.h"

namespace gridlet {

namespace {

enum : std::int32_t { stays = 1, goes_on = 2 };  // what scripts return: 1 refuses, 2 keeps the old value

// Returns the stored value for a text that the column's `values` show, and other texts as they are.
std::u16string stored_text(const element& of, std::u16string_view text) {
    for (const value_pair& each : read_pairs(of[property::values]))
        if (each.shown == text) return each.stored;
    return std::u16string(text);
}

// Returns the text for an editor: the one that the column's `values` show for the item, else the plain value.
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

bool is_empty(const value& item) { return item.is_null || (item.type == type::text && item.text.empty()); }

// Whether an item may have the value by the column's `check`. An empty item needs no check.
bool meets_check(contents& of, const element& column, std::size_t place, const value& item) {
    const auto number = static_cast<std::size_t>(&column - of.shown_definition().elements.data());
    return is_empty(item) || !column.set.contains(property::check) ||
           of.compute([&](calculator& by) { return by.meets_check(number, place, item); });
}

bool is_in_row(const definition& whole, const element& column) {
    return column.is(property::visible) && (whole.bands.empty() || column[property::band] == u"detail");
}

}  // namespace

edited_text::edited_text(looks& in) : in_(in), of_(in.of()) {}

std::int32_t edited_text::set(std::u16string_view text, bool is_offered, bool by_script) {
    const column_place column{of_.get_column()};
    if (!current_record() || !of_.stored_place(column)) return answer::not_there;
    if (by_script || !has_begun_here()) item_ = as_it_stands(current_record(), column.number);
    typed_ = {std::u16string(text), state::pending, is_offered, by_script};
    return answer::done;
}

std::u16string edited_text::text() {
    if (asked_) return *asked_;
    if (is_pending()) return typed_.text;
    const column_place column{of_.get_column()};
    value item;
    if (of_.get_item(of_.current_row(), column, buffer::main, false, item) == answer::not_there) return {};
    return text_to_edit(*of_.find_column(column), item);
}

bool edited_text::means(std::u16string_view typed) const {
    if (is_pending()) return typed_.text == typed;
    if (typed_.text == typed && has_begun_here() && is_as_made()) return true;
    const column_place column{of_.get_column()};
    const element* const its_column = of_.find_column(column);
    value now, meant;
    return its_column &&
           of_.get_item(of_.current_row(), column, buffer::main, false, now) != answer::not_there &&
           read_item(stored_text(*its_column, typed), its_column->type.type, meant) && is_equal(meant, now);
}

edited_text::begun_item edited_text::as_it_stands(std::uint32_t row, std::int32_t column) const {
    const rows::row found = of_.shown_rows().find(row);
    const auto place = of_.stored_place({column});
    if (found == rows::none || !place) return {row, column};
    const value item = of_.shown_rows().get(found, *place);
    const auto text = item.is_null ? std::nullopt : std::optional(text_of(item));
    return {row, column, text, text, of_.shown_rows().status_of(found, *place) == status::changed};
}

void edited_text::forget() {
    asked_.reset();
    typed_ = {};
    item_ = {};
}

void edited_text::item_is_set(std::uint32_t row, std::int32_t column) {
    if (!has_begun_in(row, column)) return;
    if (std::exchange(asked_, std::nullopt))
        typed_.its_state = state::accepted;
    else if (typed_.refused && win::cause())
        forget();
}

void edited_text::go_on() {
    if (typed_.its_state == state::accepted && !is_as_made()) typed_.its_state = state::pending;
}

std::int32_t edited_text::ask(event about) {
    const std::u16string name = of_.find_column({item_.column})->name, text = *asked_;
    const std::int32_t row = of_.get_row_from_id(static_cast<std::int32_t>(item_.row), 0);
    return of_.notify(about, {number_value(row), text_value(name), text_value(text)});
}

// Tells the script and the user why the text was refused. A column's `tell` belongs to its `check`; without
// `check` it is the message for every fault. Returns 2 when the script keeps the old value, else 1.
std::int32_t edited_text::refuse(const element& column, std::u16string fault) {
    const bool tells = !column[property::tell].empty() && !column.set.contains(property::check);
    message_ = tells ? column[property::tell] : std::move(fault);
    if (is_formatted(column) && is_too_long(column, *asked_)) (void)ask(event::richtextlimiterror);
    const std::int32_t answer = asked_ ? ask(event::itemvalidationerror) : stays;
    if (answer == goes_on) return answer;
    const std::u16string told = message_;
    if (answer != stays) of_.notify(event::messagetext, {text_value(told)});
    typed_.refusal = answer == stays ? u"" : told;
    return stays;
}

// The value to store for the typed text; none when the column's list does not have it. A text that was
// missing in the list when it was typed is looked up again, since the list may have changed.
std::optional<std::u16string> edited_text::stored_for(const element& column) const {
    if (typed_.is_offered) return stored_text(column, typed_.text);
    const auto found = find_offered(kind_of(column, column.type.type).offers(in_, column), typed_.text);
    return found ? std::optional(found->stored) : std::nullopt;
}

std::u16string edited_text::fault_of(const element& column, std::size_t place, std::u16string& text,
                                     value& item) const {
    const row_lock lock = of_.lock_rows();
    const type to = column.type.type;
    const std::u16string label = label_of(column);
    const bool is_by_script = typed_.is_by_script;
    const std::optional<std::u16string> stored = stored_for(column);
    if (!stored) return label + u" has nothing that begins with " + text;
    text = *stored;
    const typed_form form{to, &of_.country()};
    if (!(is_by_script ? read_item(text, to, *form.there, item) : read_typed(text, to, *form.there, item))) {
        const std::u16string example = kind_of(column, to).field_text(column, form, example_of(to));
        return label + u" takes " + wanted_by(to, example, is_by_script && is_number(to)) + u", not " +
               text_for_user(text, to, *form.there);
    }
    // Scripts get dates in plain form.
    const bool is_date = to == type::date || to == type::datetime;
    if (is_date && shr::date_as_plain(text, of_.country()) != text) text = text_of(item);
    if (is_too_long(column, text))
        return label + u" takes up to " + shr::digits(column.type.detail) +
               (is_formatted(column) ? u" characters with its formats" : u" characters");
    if (column.is(property::required) && shr::trimmed(text).empty()) return label + u" must have a value";
    if (meets_check(of_, column, place, item)) return {};
    const std::u16string_view told = column[property::tell];
    return told.empty() ? label + u" can't be " + text_for_user(text, to, *form.there) : std::u16string(told);
}

// Checks only columns that people see and can change, and only changed items in a retrieved row.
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
        if (!meets_check(of_, its_column, static_cast<std::size_t>(row) - 1, item) ||
            (is_empty(item) && its_column.is(property::required)))
            found.push_back(column.number);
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
            // Scripts may refuse the step to the item, and may change all rows.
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
    if (typed_.its_state == state::accepted) typed_.its_state = state::saved;
    std::erase_if(rows_, [this](std::uint32_t id) {
        const rows::row row = of_.shown_rows().find(id);
        return row == rows::none || of_.shown_rows().status_of(row) == status::unchanged;
    });
}

bool edited_text::is_kept() const {
    constexpr std::int32_t filtered = static_cast<std::int32_t>(buffer::filtered);
    const auto id = static_cast<std::int32_t>(item_.row);
    return of_.get_row_from_id(id, 0) || of_.get_row_from_id(id, filtered);
}

std::int32_t edited_text::accept(bool by_script) {
    if (typed_.its_state != state::pending) return answer::done;
    if (asked_) return answer::failed;
    const element* const column = of_.find_column({item_.column});
    if (!column || !is_kept()) forget();
    const std::int32_t row = of_.get_row_from_id(static_cast<std::int32_t>(item_.row), 0);
    if (!row) return answer::done;
    // The click on a button first has the text refused. Then the script of the button may make the text valid
    // and call AcceptText(), so it is checked again.
    const bool is_by_user = win::cause() && (by_script || win::cause() != typed_.refused);
    if (typed_.refused && !typed_.is_by_script && !is_by_user) return answer::refused;
    if (!is_as_made()) item_ = as_it_stands(item_.row, item_.column);

    const std::u16string typed = typed_.text;
    std::u16string stored = typed;
    value item{.type = column->type.type};
    const std::u16string fault = fault_of(*column, static_cast<std::size_t>(row) - 1, stored, item);
    asked_ = stored;
    const std::int32_t told = fault.empty() ? ask(event::itemchange) : refuse(*column, fault);
    const bool is_answered = !std::exchange(asked_, std::nullopt);
    if (told == stays) {
        typed_.refused = win::latest_act();
        return answer::refused;
    }
    rows_.insert(item_.row);
    if (!is_answered) told == goes_on ? restore() : store(item);
    if (of_.has_ended()) return answer::done;
    item_.made = as_it_stands(item_.row, item_.column).before;
    if (typed_.text == typed) typed_.its_state = state::accepted;  // else the user has typed on
    return answer::done;
}

void edited_text::store(const value& item) {
    if (of_.has_ended() || !is_kept()) return;
    // The value has the column's type, so it is stored.
    (void)of_.set_item_of(of_.shown_rows().find(item_.row), {item_.column}, item);
}

// Stores the item's old value again, if a part of the text was accepted and the item still has that value.
void edited_text::restore() {
    const begun_item begun = item_;
    const element* const column = of_.find_column({begun.column});
    if (!column || !is_as_made() || begun.made == begun.before) return;
    const std::u16string text = begun.before.value_or(u"");
    value item{.type = column->type.type, .is_null = !begun.before};
    if (begun.before) (void)read_item(text, item.type, item);
    asked_ = text;
    const bool is_refused = ask(event::itemchange);
    if (std::exchange(asked_, std::nullopt) && !is_refused) store(item);
    if (!of_.has_ended() && !begun.was_changed &&
        as_it_stands(begun.row, begun.column).before == begun.before)
        of_.take_back_change(begun.row, {begun.column});
}

void edited_text::take_back() {
    if (asked_) return;
    restore();
    forget();
}

}  // namespace gridlet

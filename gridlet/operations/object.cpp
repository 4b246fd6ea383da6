#include "object.h"
#include "gridlet/view/viewcontrol.h"
#include "win/cause.h"

namespace gridlet {

object::object(gridlet::number number, gridlet::host& host)
    : contents(number, host),
      database_(
          [this](event happened, std::initializer_list<value> arguments) {
              return notify_of_database(happened, arguments);
          },
          [this](event happened) { return host_.hears(number_, happened); }) {}

// Runs the script of an event. Rows that the user has worked on are checked after `updatestart`, whose script
// may fill in what the user can't.
std::int32_t object::notify_of_database(event happened, std::initializer_list<value> arguments) {
    constexpr std::int32_t ends = 1;
    const std::int32_t answer = notify(happened, arguments);
    if (!has_ended() && host_.has_failed()) database_.give_up();
    if (happened != event::updatestart || answer == ends || has_ended()) return answer;
    const auto is_used = [](const auto& each) { return each->user_row() != 0; };
    const bool leads = win::cause() || std::ranges::none_of(users(), is_used);
    for (const auto& each : users()) {
        if (!each->window_ || each->lead_to_refused(each->edited_.check_rows(leads)) >= 0) continue;
        database_.refuse(leads ? each->edited_.refusal() : each->edited_.message());
        return ends;
    }
    return answer;
}

void object::end() {
    has_ended_ = true;
    std::erase(data_->users, number_);
    database_.end();
    children_.end();
}

bool object::define(std::u16string_view text, std::u16string& mistakes, std::u16string_view entry) {
    quillon::report found;
    gridlet::definition made = read(text, found);
    if (found.is_empty()) check_expressions(made, &host_, found);
    mistakes = text_of(found);
    if (!mistakes.empty()) return false;
    with_view([](view_control& view) { view.close_list(); });
    if (has_ended() || !is_movable()) return false;
    children_.end();
    is_from_outside_ = false;
    entry_ = entry;
    take_definition(std::move(made));
    crosstab_.reset(definition_.crosstab ? new crosstab_source{definition_, without_rows()} : nullptr);
    return true;
}

void object::take_definition(gridlet::definition given) {
    with_view([](view_control& view) { view.forget_rows(); });
    edited_.forget();
    graphs_.clear();
    groups_.clear();
    children_.forget();
    use_definition(std::move(given));
    selected_.clear();
    current_ = 0;
    keep_current_row();
    column_ = columns_.empty() ? 0 : 1;
}

// A new child gets the connection of this Gridlet, and no rows yet.
number object::child_of(std::u16string_view column) {
    const element* of = definition_.find(column);
    if (has_ended_ || !of) return 0;
    if (const gridlet::number known = children_.find(*of)) return known;
    const gridlet::number made = children_.make(*of);
    const std::shared_ptr<object> child = find_gridlet(made);
    if (!child) return made;
    child->database_.use_that_of(source());
    child->country_ = country_;
    return made;
}

std::int32_t object::get_text_of(std::int32_t row, column_place column, buffer in, bool retrieved,
                                 bool formatted, std::u16string& text) {
    value item;
    // A child Gridlet may have the text that people see, so it needs its rows.
    const element* const shown = formatted ? find_column(column) : nullptr;
    if (shown && !(*shown)[property::child].empty()) children_.retrieve_all();
    const std::int32_t found = has_ended() ? answer::not_there : get_item(row, column, in, retrieved, item);
    if (found != answer::not_there)
        text = formatted ? looks_.text_of(*find_column(column), item) : text_of(item);
    return found;
}

std::int32_t object::set_item(std::int32_t row, column_place column, const value& item) {
    const auto id = static_cast<std::uint32_t>(get_row_id(row, 0));
    if (data_->users.size() > 1)
        for (const auto& each : users()) each->edited_.item_is_set(id, column.number);
    else
        edited_.item_is_set(id, column.number);
    return contents::set_item(row, column, item);
}

std::int32_t object::set_text(std::u16string_view text) { return edited_.set(text, true, true); }
std::u16string object::get_text() { return edited_.text(); }
std::int32_t object::accept_text() { return lead_to_refused(edited_.accept(true)); }
std::u16string object::get_message_text() { return edited_.message(); }

}  // namespace gridlet

// The text that is being edited, and what it has to pass before it is an item: the column's type, `required`,
// `check`, then the script of event itemchange.
#include "gridlet/definition/shown.h"
#include "object.h"

namespace gridlet {

namespace {

enum : std::int32_t { stays = 1, goes_on = 2 };  // answers of scripts

// What is shown for one of the column's values stands for it.
std::u16string stored_text(const element& of, std::u16string_view text) {
    for (const value_pair& each : read_pairs(of[property::values]))
        if (each.shown == text) return each.stored;
    return std::u16string(text);
}

}  // namespace

// The item is the current one.
std::int32_t object::set_text(std::u16string_view text) {
    const rows::row row = find_row(row_);
    if (row == rows::none || !stored_place({column_})) return answer::not_there;
    edited_ = {rows().id_of(row), column_, std::u16string(text)};
    return answer::done;
}

std::u16string object::get_text() {
    if (edited_) return edited_->text;
    const element* of = find_column({column_});
    if (!of || find_row(row_) == rows::none) return {};
    // What is chosen among values goes by what is shown; all else reads back as it is.
    std::u16string text;
    (void)get_text_of(row_, {column_}, buffer::main, false, !(*of)[property::values].empty(), text);
    return text;
}

bool object::forget_text() { return std::exchange(edited_, std::nullopt).has_value(); }

std::u16string object::get_message_text() { return message_; }

// A script may let the old value stand, or say something else.
std::int32_t object::refuse_text(const element& of, std::u16string message) {
    const std::u16string name = of.name, text = edited_->text;
    message_ = std::move(message);
    const std::int32_t answer =
        notify(event::itemvalidationerror, {number_value(row_), text_value(name), text_value(text)});
    if (answer == goes_on) edited_.reset();
    if (answer == goes_on) return answer::done;
    const std::u16string told = message_;
    if (answer != stays) notify(event::messagetext, {text_value(told)});
    if (edited_) edited_->refusal = answer == stays ? u"" : told;
    return answer::refused;
}

std::int32_t object::check_text(const element& of, std::size_t place, value& item) {
    const type to = of.type.type;
    const std::u16string text = edited_->text;  // a script may change it
    if (!read_item(text, to, item))
        return refuse_text(of, label_of(of) + u" takes " + std::u16string(wanted_by(to)) + u", not " + text);
    if (to == type::text && of.type.detail >= 0 && text.size() > static_cast<std::size_t>(of.type.detail))
        return refuse_text(
            of, label_of(of) + u" takes up to " + quillon::digits(of.type.detail) + u" characters");
    if (of.is(property::required) && text.find_first_not_of(u" \t\r\n") == text.npos)
        return refuse_text(of, label_of(of) + u" must have a value");
    const auto element = static_cast<std::size_t>(&of - definition_.elements.data());
    // A field may be emptied unless it is required.
    if (!item.is_null && of.set.contains(property::check) &&
        !compute([&](gridlet::calculator& by) { return by.meets_check(element, place, item); })) {
        const std::u16string_view told = of[property::tell];
        return refuse_text(of, told.empty() ? label_of(of) + u" can't be " + text : std::u16string(told));
    }
    return answer::done;
}

std::int32_t object::accept_text() {
    if (!edited_) return answer::done;
    if (is_accepting_) return answer::failed;
    const std::int32_t row = get_row_from_id(static_cast<std::int32_t>(edited_->row), 0);
    const element* of = find_column({edited_->column});
    if (!row || !of) edited_.reset();  // there is no such item any more
    if (!edited_) return answer::done;
    is_accepting_ = true;
    const std::u16string typed = edited_->text, name = of->name;
    const std::uint32_t id = edited_->row;
    const column_place column{edited_->column};
    edited_->text = stored_text(*of, typed);
    value item;
    std::int32_t answer = check_text(*of, static_cast<std::size_t>(row) - 1, item);
    if (answer == answer::done && edited_) {
        const std::u16string text = edited_->text;
        const std::int32_t told =
            notify(event::itemchange, {number_value(row), text_value(name), text_value(text)});
        if (told == stays) answer = answer::refused;
        // The script may have taken the row away, and the text is this function's own.
        const std::int32_t now = edited_ ? get_row_from_id(static_cast<std::int32_t>(id), 0) : 0;
        if (told != stays && told != goes_on && now && !has_ended()) {
            (void)read_item(text, item.type, item);
            answer = set_item(now, column, item);
        }
        if (told != stays) edited_.reset();
    }
    if (edited_) edited_->text = typed;
    is_accepting_ = false;
    return answer;
}

}  // namespace gridlet

#include "import.h"

#include <cmath>

#include "gridlet/rows/itemtext.h"
#include "shr/number.h"
#include "shr/textview.h"

namespace gridlet {

importer::importer(const definition& of, rows& to, const import_range& range)
    : rows_(to), range_(range), columns_(columns_of(of)) {}

bool importer::fits(std::size_t column, const value& item) const {
    const column_type& type = columns_[column]->type;
    return item.is_null || type.type != type::text || type.detail < 0 ||
           item.text.size() <= static_cast<std::size_t>(type.detail);
}

static std::size_t place_of(const std::vector<const element*>& columns, std::u16string_view name) {
    const auto found =
        std::ranges::find_if(columns, [&](const element* column) { return same_name(column->name, name); });
    return static_cast<std::size_t>(found - columns.begin());
}

std::size_t importer::column_named(std::u16string_view name) const { return place_of(columns_, name); }

std::vector<std::size_t> columns_in_heading(const std::vector<const element*>& columns,
                                            const text_row& given) {
    std::vector<std::size_t> places;
    for (const auto& each : given) {
        const std::size_t found = each ? place_of(columns, *each) : columns.size();
        if (found == columns.size()) return {};
        places.push_back(found);
    }
    return places;
}

bool importer::read(const std::u16string& text, value& item) const {
    // As spreadsheets write them.
    for (const bool holds : {false, true})
        if (item.type == type::boolean && same_name(text, holds ? u"true" : u"false")) {
            item.integer = holds;
            return true;
        }
    if (!first_year_ || item.type < type::date || !shr_is_number(text.c_str()))
        return item.type == type::real || item.type == type::double_
                   ? read_written(text, item.type, item)
                   : read_item(text, item.type, *by_people_.there, item);
    constexpr double most_days = 2'958'466, day = 86'400'000;
    const double days = shr_text_to_double(text.c_str());
    if (!(days >= 0 && days < most_days)) return false;
    const auto milliseconds = static_cast<std::int64_t>(std::round((days - std::floor(days)) * day));
    auto whole = static_cast<std::int32_t>(days) + static_cast<std::int32_t>(milliseconds / 86'400'000);
    // Workbooks believe that 1900 was a leap year.
    if (first_year_ == 1900) whole -= whole > 60 ? 2 : 1;
    shr_datetime start;
    shr_datetime_set(&start, first_year_, 1, 1, 0, 0, 0, 0);
    if (item.type == type::time)
        item.moment = {};
    else if (!shr_date_add_days(&item.moment, &start, whole))
        return false;
    const std::int64_t rest = milliseconds % 86'400'000;
    item.moment.hour = static_cast<std::uint8_t>(rest / 3'600'000);
    item.moment.minute = static_cast<std::uint8_t>(rest / 60'000 % 60);
    item.moment.second = static_cast<std::uint8_t>(rest / 1000 % 60);
    item.moment.microsecond = static_cast<std::uint32_t>(rest % 1000 * 1000);
    return true;
}

bool importer::take(const text_row& given) {
    if (!std::exchange(has_begun_, true)) {
        places_ = columns_in_heading(columns_, given);
        if (!places_.empty()) return true;
    }
    if (!begin_row()) return true;
    std::vector<std::pair<std::size_t, value>> items;
    items.reserve(given.size());
    text_row typed(by_people_.as_plain ? given.size() : 0);  // the items don't copy their texts
    const auto first = static_cast<std::size_t>(std::max(range_.first_column, 1)) - 1;
    std::size_t last = given.size();
    if (range_.last_column >= range_.first_column && range_.last_column > 0)
        last = std::min(last, static_cast<std::size_t>(range_.last_column));
    const auto start = static_cast<std::size_t>(std::max(range_.gridlet_column, 1)) - 1;
    for (std::size_t i = first; i < last; ++i) {
        const std::size_t column = i < places_.size() ? places_[i] : start + i - first;
        if (column >= columns_.size()) return refuse(u"there are more items than columns");
        value item{columns_[column]->type.type, !given[i]};
        if (given[i] && by_people_.as_plain) {
            typed[i] = by_people_.as_plain(*columns_[column], *given[i]);
            if (!typed[i])
                return refuse(columns_[column]->name + u" offers " + *given[i] + u" more than once");
        }
        if (given[i] && !read(by_people_.as_plain ? *typed[i] : *given[i], item))
            return refuse(column, *given[i]);
        items.emplace_back(column, item);
    }
    return take(items);
}

bool importer::take(std::span<const std::pair<std::size_t, value>> items) {
    // All items of a row that is new and changed from the start count as changed.
    const bool is_whole = items.size() == columns_.size();
    const rows::row row =
        rows_.insert(range_.to, rows_.count(range_.to), is_whole ? status::new_changed : status::new_);
    ++count_;
    for (const auto& [column, item] : items) {
        if (!fits(column, item)) return refuse(column, item.text);
        if (!(is_whole ? rows_.fill(row, column, item) : rows_.set(row, column, item))) return false;
    }
    return true;
}

bool importer::refuse(std::u16string_view why) {
    (mistake_ = u"Row " + shr::digits(row_) + u": ") += why;
    return false;
}

bool importer::refuse(std::size_t column, std::u16string_view text) {
    const element& of = *columns_[column];
    if (of.type.type == type::text)
        return refuse(of.name + u" takes up to " + shr::digits(of.type.detail) + u" characters");
    constexpr std::size_t most_shown = 100;
    std::u16string example(example_of(of.type.type));
    if (by_people_.as_shown) example = by_people_.as_shown(of, example);
    return refuse(of.name + u" takes " + wanted_by(of.type.type, example) + u", not " +
                  std::u16string(text.substr(0, most_shown)));
}

void importer::undo() {
    rows_.discard(range_.to, rows_.count(range_.to) - static_cast<std::size_t>(count_),
                  static_cast<std::size_t>(count_));
    count_ = 0;
}

}  // namespace gridlet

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
    bool has_name = false;
    for (const auto& each : given) {
        const bool is_empty = !each || shr::trimmed(*each).empty();
        places.push_back(is_empty ? columns.size() : place_of(columns, *each));
        if (!is_empty && places.back() == columns.size()) return {};
        has_name |= !is_empty;
    }
    return has_name ? places : std::vector<std::size_t>();
}

bool read_days(double number, int first_year, std::int32_t& days, shr_datetime& moment) {
    constexpr double most_days = 2'958'466;
    constexpr std::int64_t day = 86'400'000;
    if (!(number >= 0 && number < most_days)) return false;
    const auto milliseconds = static_cast<std::int64_t>(std::round(number * day));
    days = static_cast<std::int32_t>(milliseconds / day);
    // Workbooks believe that 1900 was a leap year.
    const std::int32_t first = first_year != 1900 ? 0 : days > 60 ? 2 : 1;
    shr_datetime start;
    shr_datetime_set(&start, first_year, 1, 1, 0, 0, 0, 0);
    if (!shr_date_add_days(&moment, &start, days - first)) return false;
    const std::int64_t rest = milliseconds % day;
    moment.hour = static_cast<std::uint8_t>(rest / 3'600'000);
    moment.minute = static_cast<std::uint8_t>(rest / 60'000 % 60);
    moment.second = static_cast<std::uint8_t>(rest / 1000 % 60);
    moment.microsecond = static_cast<std::uint32_t>(rest % 1000 * 1000);
    return true;
}

bool importer::read(const std::u16string& text, value& item) const {
    const type wanted = item.type;
    // As spreadsheets write them.
    for (const bool holds : {false, true})
        if (is_number(wanted) && same_name(text, holds ? u"true" : u"false")) {
            item = {type::int64};
            item.integer = holds;
            return convert(item, wanted);
        }
    if (std::int32_t days = 0; first_year_ && wanted >= type::date && shr_is_number(text.c_str()))
        return read_days(shr_text_to_double(text.c_str()), first_year_, days, item.moment);
    return wanted == type::real || wanted == type::double_ ? read_written(text, wanted, item)
                                                           : read_item(text, wanted, *by_people_.there, item);
}

// Of a date with a time, either may be what the column takes.
static bool read_held(const std::u16string& text, value& item) {
    if (item.type < type::date) return read_written(text, item.type, item);
    const int kind = item.type == type::date   ? shr_kind_date
                     : item.type == type::time ? shr_kind_time
                                               : shr_kind_datetime;
    return shr_datetime_parse_ex(&item.moment, text.c_str(), kind, 0) == 0;
}

std::pair<std::size_t, std::size_t> importer::taken_of(const text_row& row) const {
    const auto first = static_cast<std::size_t>(std::max(range_.first_column, 1)) - 1;
    const bool has_last = range_.last_column >= range_.first_column && range_.last_column > 0;
    return {first,
            has_last ? std::min(row.size(), static_cast<std::size_t>(range_.last_column)) : row.size()};
}

bool importer::take_headings(const text_row& row) {
    places_ = columns_in_heading(columns_, row);
    const auto [first, last] = taken_of(row);
    std::vector<bool> has_heading(columns_.size());
    for (std::size_t i = first; i < std::min(last, places_.size()); ++i) {
        if (places_[i] == columns_.size()) continue;
        if (has_heading[places_[i]]) {
            mistake_ = u"There are two headings " + columns_[places_[i]]->name;
            return false;
        }
        has_heading[places_[i]] = true;
    }
    return true;
}

constexpr std::size_t most_told = 100;  // of a text that does not fit

bool importer::take(const text_row& shown, const text_row& held) {
    if (!std::exchange(has_begun_, true)) {
        if (!take_headings(shown)) return false;
        if (!places_.empty()) return true;
    }
    if (!begin_row()) return true;
    std::vector<std::pair<std::size_t, value>> items;
    items.reserve(shown.size());
    text_row typed(by_people_.as_plain ? shown.size() : 0);  // the items don't copy their texts
    const auto start = static_cast<std::size_t>(std::max(range_.gridlet_column, 1)) - 1;
    const auto [first, last] = taken_of(shown);
    for (std::size_t i = first; i < last; ++i) {
        const std::size_t column = places_.empty()      ? start + i - first
                                   : i < places_.size() ? places_[i]
                                                        : columns_.size();
        if (column >= columns_.size()) {
            // Many programs end all lines with the same count of separators.
            if (!shown[i] || shr::trimmed(*shown[i]).empty()) continue;
            return refuse((places_.empty() ? u"there is no column for " : u"there is no heading for ") +
                          shown[i]->substr(0, most_told));
        }
        value item{columns_[column]->type.type, !shown[i]};
        if (shown[i] && by_people_.as_plain) {
            typed[i] = by_people_.as_plain(*columns_[column], *shown[i]);
            if (!typed[i])
                return refuse(columns_[column]->name + u" takes what it offers once alone, not " + *shown[i]);
        }
        const bool has_more = i < held.size() && held[i];
        const bool takes_more =
            item.type >= type::date || item.type == type::real || item.type == type::double_;
        const bool fits = !shown[i] || (has_more && takes_more && read_held(*held[i], item)) ||
                          read(by_people_.as_plain ? *typed[i] : *shown[i], item) ||
                          (has_more && read_held(*held[i], item));
        if (!fits) return refuse(column, *shown[i]);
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
    std::u16string example(example_of(of.type.type));
    if (by_people_.as_shown) example = by_people_.as_shown(of, example);
    return refuse(of.name + u" takes " + wanted_by(of.type.type, example) + u", not " +
                  std::u16string(text.substr(0, most_told)));
}

void importer::undo() {
    rows_.discard(range_.to, rows_.count(range_.to) - static_cast<std::size_t>(count_),
                  static_cast<std::size_t>(count_));
    count_ = 0;
}

}  // namespace gridlet

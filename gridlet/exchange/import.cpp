#include "import.h"

#include <cmath>

#include "gridlet/rows/itemtext.h"
#include "shr/number.h"
#include "shr/textview.h"

namespace gridlet {

importer::importer(const definition& of, rows& to, const import_range& range)
    : rows_(to), range_(range), columns_(columns_of(of)), points_(columns_.size()) {}

bool importer::fits(std::size_t column, const value& item) const {
    const column_type& type = columns_[column]->type;
    return item.is_null || type.type != type::text || type.detail < 0 ||
           item.text.size() <= static_cast<std::size_t>(type.detail);
}

place_range places_in(std::int32_t first, std::int32_t last, std::size_t count) {
    first = std::max(first, 1);
    return {static_cast<std::size_t>(first) - 1,
            last < first ? count : std::min(static_cast<std::size_t>(last), count)};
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

std::vector<std::size_t> columns_for(const std::vector<const element*>& columns, const text_row& names) {
    // An index of the names, since a state from outside may have very many columns. It is a tree, since names
    // can be chosen so that a hash table is slow.
    std::map<std::u16string, std::size_t> known;
    for (std::size_t i = 0; i < columns.size(); ++i) known.emplace(shr::folded(columns[i]->name), i);
    std::vector<std::size_t> places;
    std::vector<bool> has_item(columns.size() + 1);
    for (const auto& each : names) {
        const auto found = known.find(shr::folded(each.value_or(u"")));
        places.push_back(found == known.end() ? columns.size() : found->second);
        has_item[places.back()] = true;
    }
    for (std::size_t i = 0; i < std::min(places.size(), columns.size()); ++i)
        if (places[i] == columns.size() && !has_item[i]) places[i] = i;
    return places;
}

bool read_days(double number, int first_year, std::int32_t& days, shr_datetime& moment) {
    constexpr double most_days = 2'958'466;
    constexpr std::int64_t day = 86'400'000;
    if (!(number >= 0 && number < most_days)) return false;
    const auto milliseconds = static_cast<std::int64_t>(std::round(number * day));
    days = static_cast<std::int32_t>(milliseconds / day);
    // Workbooks have a 29 February 1900, which did not exist.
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

// The words for true and false that spreadsheets write in other languages.
constexpr std::u16string_view words_for_true[] = {u"TRUE",       u"WAHR", u"VRAI",  u"VERDADERO",
                                                  u"VERDADEIRO", u"VERO", u"WAAR",  u"SAND",
                                                  u"SANN",       u"SANT", u"TOSI",  u"PRAWDA",
                                                  u"PRAVDA",     u"IGAZ", u"DOĞRU", u"ИСТИНА"},
                              words_for_false[] = {u"FALSE",    u"FALSCH", u"FAUX",   u"FALSO",   u"ONWAAR",
                                                   u"FALSK",    u"USANN",  u"FALSKT", u"EPÄTOSI", u"FAŁSZ",
                                                   u"NEPRAVDA", u"HAMIS",  u"YANLIŞ", u"ЛОЖЬ"};

// Reads plain text as a value of the item's type.
bool importer::read(const std::u16string& text, value& item) const {
    const type wanted = item.type;
    if (first_year_ && wanted >= type::date && shr_is_number(text.c_str())) {
        // Workbooks count days, and a cell that has lost its format shows such a number. Below 10000, before
        // the year 1927, it is an amount or hours.
        const double number = shr_text_to_double(text.c_str());
        const bool is_day = wanted == type::date && number == std::floor(number);
        std::int32_t days = 0;
        return (is_day || wanted == type::datetime) && number >= 10'000 &&
               read_days(number, first_year_, days, item.moment);
    }
    const bool fits = wanted == type::real || wanted == type::double_
                          ? gridlet::read_written(text, wanted, item)
                          : read_item(text, wanted, *by_user_.there, item);
    if (fits || !is_number(wanted)) return fits;
    const auto is_text = [&](std::u16string_view word) { return same_name(text, word); };
    const bool holds = std::ranges::any_of(words_for_true, is_text);
    const bool is_word = holds || std::ranges::any_of(words_for_false, is_text);
    item = {is_word ? type::int64 : wanted};
    item.integer = holds;
    return is_word && convert(item, wanted);
}

constexpr std::u16string_view points = u".,", digits = u"0123456789";
constexpr std::size_t most_told = 100;  // how many letters of a refused text a message shows

// Returns the decimal point of a number; 0 without one, and for 1.250 and 1,250, where the sign may also
// separate groups.
static char16_t point_in(std::u16string_view text, type of) {
    // Some databases write .50 for 0.50.
    if (const std::size_t first = text.find_first_not_of(u"-+ "); points.find(text[first]) != points.npos)
        return text[first];
    const std::size_t begin = std::min(text.find_first_of(digits), text.size());
    text = text.substr(begin, text.find_last_of(digits) + 1 - begin);
    const std::size_t last = text.find_last_of(points);
    if (last == text.npos) return 0;
    const char16_t sign = text[last], other = sign == u'.' ? u',' : u'.';
    if (text.find(other) != text.npos) return sign;
    if (text.find(sign) != last) return other;
    const bool can_end_group = last <= 3 && text[0] != u'0' && text.size() == last + 4;
    if (!can_end_group) return sign;
    return is_whole(of) ? other : u'\0';
}

// Whether each point behind a digit has a group of three digits behind it, unlike those of a date.
static bool has_groups(std::u16string_view text) {
    for (std::size_t at = 1; at < text.size(); ++at) {
        if (text[at] != u'.' || !shr::is_digit(text[at - 1])) continue;
        if (std::min(text.find_first_not_of(digits, at + 1), text.size()) != at + 4) return false;
    }
    return true;
}

// Typed texts are read leniently, since the user sees what becomes of them. Here nobody does: a time has a
// colon, or is written like 8.30 or 0830, unlike 7,50 and 05.01.2027; and 08:11:15 is no day.
static bool may_be(type of, std::u16string_view text) {
    if (of != type::date && of != type::time) return true;
    const bool has_colon = text.find(u':') != text.npos;
    if (of == type::date) return !has_colon || text.find_first_not_of(u"0123456789: ") != text.npos;
    if (has_colon) return true;
    const auto is_digit = [](char16_t each, bool) { return shr::is_digit(each); };
    const bool has_long_number = std::search_n(text.begin(), text.end(), 3, true, is_digit) != text.end();
    return text.find_first_of(u",/-−(") == text.npos && !(has_long_number && text.find(u'.') != text.npos);
}

bool importer::read_typed(std::size_t column, const std::u16string& text, std::u16string& plain,
                          value& item) {
    const element& of = *columns_[column];
    const shr::country* by = by_user_.there;
    if (const auto names = by_user_.stored.find(of.name); names != by_user_.stored.end())
        if (const auto found = names->second.find(text); found != names->second.end())
            return found->second ? read(*found->second, item)
                                 : refuse(of.name + u" takes what it offers once alone, not " + text);
    const bool has_point = is_number(item.type) && text.find_first_of(points) != text.npos;
    if (has_point && by->point == u',') {
        const char16_t point = point_in(text, item.type);
        char16_t& known = points_[column];
        if (!known) known = point;
        if (!known) {
            open_.push_back({row_, count_, column, text});
            return item.is_null = true;
        }
        if (point && point != known)
            return refuse(of.name + u" takes a number with \"" + known +
                          u"\" before its places, as in other rows, not " + text.substr(0, most_told));
        if (known == u'.') {
            by = &shr::plain_country;
        } else if (text.find(u'.') != text.npos) {
            // Beside decimal commas a point separates groups, even in France, where that is rare.
            if (!has_groups(text)) return false;
            std::u16string joined = text;
            std::erase(joined, u'.');
            return read_typed(column, joined, plain, item);
        }
    }
    // Tries plain text first, as most numbers are plain.
    const bool can_be_plain = is_number(item.type) && (!has_point || by->is_plain);
    if (can_be_plain && read(text, item)) return true;
    if (!may_be(item.type, text)) return false;
    const bool is_typed = by_user_.are_typed || is_number(item.type);
    return read(is_typed ? plain = by_user_.as_plain(of, text, *by) : text, item);
}

bool importer::end() {
    for (const open_number& each : std::exchange(open_, {})) {
        char16_t& point = points_[each.column];
        const bool is_group = (by_user_.are_typed || first_year_) && by_user_.there->has_points_in_groups;
        if (!point) point = is_group ? u',' : each.text[each.text.find_first_of(points)];
        value item{columns_[each.column]->type.type};
        std::u16string plain;
        const std::size_t place = rows_.count(range_.to) - static_cast<std::size_t>(count_ - each.place);
        row_ = each.row;
        if (!read_typed(each.column, each.text, plain, item) ||
            !rows_.fill(rows_.at(range_.to, place), each.column, item))
            return refuse(each.column, each.text);
    }
    return true;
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

bool importer::take(text_row& shown, const text_row& held) {
    const bool is_first = !std::exchange(has_begun_, true);
    if (is_first) {
        if (!take_headings(shown)) return false;
        if (!places_.empty()) return true;
    }
    if (!wants(row_)) return true;
    // Workbooks have no cells for empty items at the end of a row.
    if (shown.size() < places_.size()) shown.resize(places_.size());
    std::vector<std::pair<std::size_t, value>> items;
    items.reserve(shown.size());
    std::vector<std::u16string> plain(by_user_.as_plain ? shown.size() : 0);
    const auto start = static_cast<std::size_t>(std::max(range_.gridlet_column, 1)) - 1;
    const auto [first, last] = taken_of(shown);
    const auto column_of = [&, first = first](std::size_t i) {
        return places_.empty() ? start + i - first : i < places_.size() ? places_[i] : columns_.size();
    };
    const auto is_column = [this](const auto& each) { return each && column_named(*each) < columns_.size(); };
    const auto is_empty = [](const auto& each) { return !each || shr::trimmed(*each).empty(); };
    const auto is_strange = [&](const auto& each) { return !is_empty(each) && !is_column(each); };
    // The first row may be headings, some of which name no column: the first of these is reported.
    const auto names = is_first ? std::ranges::count_if(shown, is_column) : 0;
    for (std::size_t i = first; i < last; ++i) {
        // Many programs end all lines with the same number of separators, so empty items may be too many.
        if (names < 2 && (column_of(i) < columns_.size() || is_empty(shown[i]))) continue;
        const auto& strange = names ? *std::ranges::find_if(shown, is_strange) : shown[i];
        return refuse(u"there is no column for " + strange->substr(0, most_told));
    }
    for (std::size_t i = first; i < last; ++i) {
        const std::size_t column = column_of(i);
        if (column >= columns_.size()) continue;
        value item{columns_[column]->type.type, !shown[i]};
        const bool has_more = i < held.size() && held[i];
        const bool takes_more =
            item.type >= type::date || item.type == type::real || item.type == type::double_;
        const bool is_copied = i < held.size() && by_user_.read_copied;
        const bool is_typed = by_user_.as_plain && (!has_more || is_copied);
        const bool fits =
            (is_copied && by_user_.read_copied(*columns_[column], shown[i], held[i], item)) || !shown[i] ||
            (is_typed ? read_typed(column, *shown[i], plain[i], item)
                      : (has_more && takes_more && read_written(*held[i], item.type, item)) ||
                            read(*shown[i], item) || (has_more && read_written(*held[i], item.type, item)));
        if (!fits) return !mistake_.empty() ? false : refuse(column, *shown[i]);
        items.emplace_back(column, item);
    }
    return take(items);
}

bool importer::take(std::span<const std::pair<std::size_t, value>> items) {
    // All items of a row that is new and changed from the start count as changed. Blank lines of spreadsheets
    // become new rows without changes, which updates leave out. A number that end() will read is null until
    // then.
    const bool is_open = !open_.empty() && open_.back().place == count_;
    const bool is_blank =
        !is_open && std::ranges::all_of(items, [](const auto& item) { return item.second.is_null; });
    const bool is_whole = is_blank || items.size() == columns_.size();
    const rows::row row = rows_.insert(range_.to, rows_.count(range_.to),
                                       is_whole && !is_blank ? status::new_changed : status::new_);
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
    if (by_user_.as_shown) example = by_user_.as_shown(of, example);
    return refuse(of.name + u" takes " + wanted_by(of.type.type, example) + u", not " +
                  std::u16string(text.substr(0, most_told)));
}

void importer::undo() {
    rows_.discard(range_.to, rows_.count(range_.to) - static_cast<std::size_t>(count_),
                  static_cast<std::size_t>(count_));
    count_ = 0;
}

}  // namespace gridlet

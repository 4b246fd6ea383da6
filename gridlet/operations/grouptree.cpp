#include "grouptree.h"

namespace gridlet {

void group_tree::clear() {
    closed_ = {};
    chosen_.clear();
    ++version_;
}

std::vector<std::vector<std::uint32_t>> group_tree::starts() {
    std::vector<std::vector<std::uint32_t>> made;
    if (of_.shown_definition().groups.empty()) return made;
    of_.compute([&](calculator& by) {
        for (std::int32_t level = 1; level <= by.groups()->count(); ++level) {
            const auto starts = by.groups()->starts(level);
            made.emplace_back(starts.begin(), starts.end());
        }
    });
    return made;
}

// Names a group by the values that its rows have in common.
std::u16string group_tree::name_of(std::int32_t level, std::size_t place) {
    std::u16string name, part;
    for (std::int32_t each = 0; each < level; ++each) {
        const column_place column{
            of_.column_number(of_.shown_definition().groups[static_cast<std::size_t>(each)])};
        const std::int32_t found =
            of_.get_text_of(static_cast<std::int32_t>(place + 1), column, buffer::main, false, false, part);
        name += part + (found == answer::null ? u'\1' : u'\0');  // keeps null apart from an empty text
        part.clear();
    }
    return name;
}

bool group_tree::is_closed(std::int32_t level, std::size_t place) {
    return closed_.is_closed(level, name_of(level, place));
}

bool group_tree::is_group(std::int32_t row, std::int32_t level) const {
    return of_.find_row(row) != rows::none && level >= 1 &&
           static_cast<std::size_t>(level) <= of_.shown_definition().groups.size();
}

bool group_tree::is_open(std::int32_t row, std::int32_t level) {
    return is_group(row, level) && !is_closed(level, static_cast<std::size_t>(row) - 1);
}

bool group_tree::is_chosen(std::int32_t row, std::int32_t level) {
    return is_group(row, level) &&
           chosen_.contains({level, name_of(level, static_cast<std::size_t>(row) - 1)});
}

std::int32_t group_tree::open_or_close(std::int32_t row, std::int32_t level, bool closes) {
    if (!is_group(row, level)) return answer::not_there;
    const std::u16string name = name_of(level, static_cast<std::size_t>(row) - 1);
    if (closed_.is_closed(level, name) == closes) return answer::done;
    const std::initializer_list<value> told = {number_value(row), number_value(level)};
    if (of_.notify(closes ? event::collapsing : event::expanding, told)) return answer::refused;
    if (of_.has_ended()) return answer::failed;
    closed_.set(level, name, closes);
    ++version_;
    of_.notify(closes ? event::collapsed : event::expanded, told);
    return answer::done;
}

std::int32_t group_tree::open_or_close_children(std::int32_t row, std::int32_t level, bool closes) {
    if (!is_group(row, level)) return answer::not_there;
    std::vector<std::pair<std::int32_t, std::size_t>> inner;  // groups by level and first row
    of_.compute([&](calculator& by) {
        const auto [first, end] = by.groups()->around(level, static_cast<std::size_t>(row) - 1);
        for (std::int32_t each = level; each <= by.groups()->count(); ++each)
            for (const std::size_t start : by.groups()->starts(each))
                if (start >= first && start < end) inner.emplace_back(each, start);
    });
    for (const auto& [each, start] : inner) closed_.set(each, name_of(each, start), closes);
    ++version_;
    return answer::done;
}

std::int32_t group_tree::open_or_close_level(std::int32_t level, bool closes) {
    if (level < 1 || static_cast<std::size_t>(level) > of_.shown_definition().groups.size())
        return answer::not_there;
    closed_.set_level(level, closes);
    ++version_;
    return answer::done;
}

std::int32_t group_tree::open_or_close_all(bool closes) {
    for (std::size_t level = 1; level <= of_.shown_definition().groups.size(); ++level)
        open_or_close_level(static_cast<std::int32_t>(level), closes);
    return answer::done;
}

std::int32_t group_tree::choose(std::int32_t row, std::int32_t level, bool is_chosen) {
    if (!is_group(row, level)) return answer::not_there;
    const std::pair group{level, name_of(level, static_cast<std::size_t>(row) - 1)};
    if (chosen_.contains(group) == is_chosen) return answer::done;
    const std::initializer_list<value> told = {number_value(row), number_value(level)};
    if (is_chosen && of_.notify(event::treenodeselecting, told)) return answer::refused;
    if (of_.has_ended()) return answer::failed;
    if (is_chosen)
        chosen_.insert(group);
    else
        chosen_.erase(group);
    ++version_;
    if (is_chosen) of_.notify(event::treenodeselected, told);
    return answer::done;
}

}  // namespace gridlet

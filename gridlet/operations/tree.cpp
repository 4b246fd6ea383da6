// Groups that open and close, and those that are chosen. A row stands for the group that it is in.
#include "object.h"

namespace gridlet {

// What its rows have in common.
std::u16string object::name_of_group(std::int32_t level, std::size_t place) {
    std::u16string name, part;
    for (std::int32_t each = 0; each < level; ++each) {
        const column_place column{column_number(definition_.groups[static_cast<std::size_t>(each)])};
        (void)get_text_of(static_cast<std::int32_t>(place + 1), column, buffer::main, false, false, part);
        name += part + u'\0';
        part.clear();
    }
    return name;
}

bool object::is_closed(std::int32_t level, std::size_t place) {
    return closed_.is_closed(level, name_of_group(level, place));
}

bool object::is_group(std::int32_t row, std::int32_t level) const {
    return find_row(row) != rows::none && level >= 1 &&
           static_cast<std::size_t>(level) <= definition_.groups.size();
}

std::int32_t object::open_or_close(std::int32_t row, std::int32_t level, bool closes) {
    if (!is_group(row, level)) return answer::not_there;
    const std::u16string name = name_of_group(level, static_cast<std::size_t>(row) - 1);
    if (closed_.is_closed(level, name) == closes) return answer::done;
    const std::initializer_list<value> told = {number_value(row), number_value(level)};
    if (notify(closes ? event::collapsing : event::expanding, told)) return answer::refused;
    if (has_ended()) return answer::failed;
    closed_.set(level, name, closes);
    ++choice_version_;
    notify(closes ? event::collapsed : event::expanded, told);
    return answer::done;
}

// The group and all that are in it.
std::int32_t object::open_or_close_children(std::int32_t row, std::int32_t level, bool closes) {
    if (!is_group(row, level)) return answer::not_there;
    std::vector<std::pair<std::int32_t, std::size_t>> inner;  // levels and first rows
    compute([&](gridlet::calculator& by) {
        const auto [first, end] = by.groups()->around(level, static_cast<std::size_t>(row) - 1);
        for (std::int32_t each = level; each <= by.groups()->count(); ++each)
            for (const std::size_t start : by.groups()->starts(each))
                if (start >= first && start < end) inner.emplace_back(each, start);
    });
    for (const auto& [each, start] : inner) closed_.set(each, name_of_group(each, start), closes);
    ++choice_version_;
    return answer::done;
}

std::int32_t object::open_or_close_level(std::int32_t level, bool closes) {
    if (level < 1 || static_cast<std::size_t>(level) > definition_.groups.size()) return answer::not_there;
    closed_.set_level(level, closes);
    ++choice_version_;
    return answer::done;
}

std::int32_t object::open_or_close_all(bool closes) {
    for (std::size_t level = 1; level <= definition_.groups.size(); ++level)
        open_or_close_level(static_cast<std::int32_t>(level), closes);
    return answer::done;
}

std::int32_t object::expand(std::int32_t row, std::int32_t level) { return open_or_close(row, level, false); }
std::int32_t object::collapse(std::int32_t row, std::int32_t level) {
    return open_or_close(row, level, true);
}
std::int32_t object::expand_all() { return open_or_close_all(false); }
std::int32_t object::collapse_all() { return open_or_close_all(true); }
std::int32_t object::expand_level(std::int32_t level) { return open_or_close_level(level, false); }
std::int32_t object::collapse_level(std::int32_t level) { return open_or_close_level(level, true); }
std::int32_t object::expand_all_children(std::int32_t row, std::int32_t level) {
    return open_or_close_children(row, level, false);
}
std::int32_t object::collapse_all_children(std::int32_t row, std::int32_t level) {
    return open_or_close_children(row, level, true);
}

bool object::is_expanded(std::int32_t row, std::int32_t level) {
    return is_group(row, level) && !is_closed(level, static_cast<std::size_t>(row) - 1);
}

std::int32_t object::select_tree_node(std::int32_t row, std::int32_t level, bool select) {
    if (!is_group(row, level)) return answer::not_there;
    const std::pair chosen{level, name_of_group(level, static_cast<std::size_t>(row) - 1)};
    if (chosen_groups_.contains(chosen) == select) return answer::done;
    const std::initializer_list<value> told = {number_value(row), number_value(level)};
    if (select && notify(event::treenodeselecting, told)) return answer::refused;
    if (has_ended()) return answer::failed;
    if (select)
        chosen_groups_.insert(chosen);
    else
        chosen_groups_.erase(chosen);
    ++choice_version_;
    if (select) notify(event::treenodeselected, told);
    return answer::done;
}

bool object::is_group_chosen(std::int32_t row, std::int32_t level) {
    return is_group(row, level) &&
           chosen_groups_.contains({level, name_of_group(level, static_cast<std::size_t>(row) - 1)});
}

std::int32_t object::set_detail_height(std::int32_t first, std::int32_t last, std::int32_t height) {
    if (find_row(first) == rows::none || find_row(last) == rows::none || last < first || height < 0)
        return answer::not_there;
    layout_.set_height(first, last, std::min(height, longest));
    return answer::done;
}

}  // namespace gridlet

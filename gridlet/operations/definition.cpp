// Functions by which scripts read and change the definition.
#include "object.h"
#include "shr/number.h"
#include "shr/textview.h"
#include "win/utf8.h"

namespace gridlet {

namespace {

void take_properties(const element& changed, element& to, std::initializer_list<property> but) {
    std::map<property, std::u16string> taken = changed.set;
    for (const property each : but) {
        taken.erase(each);
        if (const auto own = to.set.find(each); own != to.set.end()) taken.insert(*own);
    }
    to.set = std::move(taken);
}

// Each retrieval makes the crosstab anew from the definition `summed`, so changes of the shown paper, titles
// and graphs are copied there.
void change_summed(const definition& shown, definition& summed) {
    take_properties(shown.whole, summed.whole, {property::sort, property::filter, property::style});
    for (const element& each : shown.elements) {
        element* const own = each.name.empty() ? nullptr : summed.find(each.name);
        if (!own || own->kind != each.kind) continue;
        if (shown.crosstab)
            own->set = each.set;
        else if (each.kind != kinds::column)
            take_properties(each, *own, {property::category, property::series, property::amount});
    }
}

}  // namespace

std::u16string object::describe(std::u16string_view what) {
    return gridlet::describe(definition_, what).value_or(u"");
}

std::u16string object::modify(std::u16string_view lines) {
    if (!is_movable()) return u"The Gridlet is at work";
    definition changed = definition_;
    std::u16string mistakes = gridlet::modify(changed, lines);
    if (!mistakes.empty()) return mistakes;
    quillon::report found;
    check_expressions(changed, &host_, found);
    if (!found.is_empty()) return text_of(found, false);
    const bool has_other_margin = changed.whole[property::margin] != definition_.whole[property::margin];
    definition_ = std::move(changed);
    if (crosstab_) change_summed(definition_, crosstab_->of);
    definition_has_changed();
    if (has_other_margin) notify(event::printmarginchange, {});
    return {};
}

// Chooses the country for formats of numbers and dates, such as "de-DE"; with an empty name the user's own.
std::int32_t object::set_culture_format(std::u16string_view name) {
    const shr::country* const found = name.empty() ? nullptr : shr::find_country(win::to_utf8(name));
    if (!name.empty() && !found) return answer::failed;
    const shr::country& before = country();
    country_ = found;
    if (crosstab_ && is_movable()) change_headings(*crosstab_, definition_, before, country());
    for (const element& each : definition_.elements)
        if (const auto child = find_gridlet(children_.find(each))) child->set_culture_format(name);
    definition_has_changed();
    return answer::done;
}

std::u16string object::get_property(column_place column, property which) {
    const element* found = find_column(column);
    return found ? std::u16string((*found)[which]) : u"";
}

// Removes the property when the text is empty.
std::int32_t object::set_property(column_place column, property which, std::u16string_view text) {
    if (!find_column(column)) return answer::not_there;
    element* found = &definition_.elements[columns_[static_cast<std::size_t>(column.number) - 1]];
    if (!is_movable() || !(row_of(which).of & found->kind)) return answer::failed;
    if (text.empty())
        found->set.erase(which);
    else
        found->set[which] = text;
    definition_has_changed();
    return answer::done;
}

std::u16string object::get_format(column_place column) { return get_property(column, property::format); }
std::int32_t object::set_format(column_place column, std::u16string_view mask) {
    return set_property(column, property::format, mask);
}

std::u16string object::get_validate(column_place column) { return get_property(column, property::check); }
std::int32_t object::set_validate(column_place column, std::u16string_view given) {
    const std::u16string condition = with_named_line_ends(given);
    quillon::report mistakes;
    if (!condition.empty() && !analyser({definition_, &host_}, mistakes).analyse_condition(condition, 1))
        return answer::failed;
    return set_property(column, property::check, condition);
}

std::u16string object::get_value(column_place column, std::int32_t index) {
    const std::vector<value_pair> pairs = read_pairs(get_property(column, property::values));
    const auto place = static_cast<std::uint32_t>(index) - 1;
    return place < pairs.size() ? pairs[place].written : u"";
}

// Changes one of the column's `values`, or adds it when the index is beyond the last one.
std::int32_t object::set_value(column_place column, std::int32_t index, std::u16string_view pair) {
    std::vector<value_pair> pairs = read_pairs(get_property(column, property::values));
    const std::vector<value_pair> given = read_pairs(pair);
    const auto place = std::min<std::size_t>(static_cast<std::uint32_t>(index) - 1, pairs.size());
    if (index < 1 || given.size() != 1) return answer::failed;
    pairs.resize(std::max(pairs.size(), place + 1));
    pairs[place] = given[0];
    std::u16string joined;
    for (const value_pair& each : pairs) (joined += joined.empty() ? u"" : u", ") += each.written;
    return set_property(column, property::values, joined);
}

std::int32_t object::clear_values(column_place column) { return set_property(column, property::values, u""); }

std::int32_t object::get_border_style(column_place column) {
    if (!find_column(column)) return answer::not_there;
    return shr_text_to_long(get_property(column, property::border).c_str());
}
std::int32_t object::set_border_style(column_place column, std::int32_t style) {
    if (style < 0 || style > 3) return answer::failed;
    return set_property(column, property::border, shr::digits(style));
}

// Returns the former place.
std::int32_t object::set_tab_order(column_place column, std::int32_t place) {
    const std::u16string before = get_property(column, property::tab);
    const std::int32_t is_set =
        place < 0 ? answer::failed : set_property(column, property::tab, shr::digits(place));
    if (is_set != answer::done) return is_set;
    return before.empty() ? column.number : shr_text_to_long(before.c_str());
}

// Moves an element into a band, before all others there, or behind them when `first` is 0.
std::int32_t object::set_position(std::u16string_view name, std::u16string_view band_name,
                                  std::int32_t first) {
    element* moved = definition_.find(name);
    band* to = definition_.find_band(band_name);
    if (!moved || !to || !is_movable()) return answer::failed;
    const auto place = static_cast<std::size_t>(moved - definition_.elements.data());
    for (band& each : definition_.bands) std::erase(each.shown, place);
    to->shown.insert(first ? to->shown.begin() : to->shown.end(), place);
    moved->set[property::band] = to->name();
    definition_has_changed();
    return answer::done;
}

std::u16string object::get_sql_select() { return crosstab_ ? crosstab_->of.select : definition_.select; }

}  // namespace gridlet

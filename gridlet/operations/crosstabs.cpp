// Gridlets that show a crosstab of the retrieved rows.
#include "gridlet/graph/graph.h"
#include "gui/dialogs.h"
#include "object.h"

namespace gridlet {

// Shows the crosstab in place of the rows that it sums. A filter and an order that a script has set since the
// last crosstab stay. Before the first crosstab, the filter is for the rows that are summed.
std::int32_t object::show_crosstab() {
    crosstab_source made{definition(), gridlet::rows({})};
    const bool is_first = definition_.crosstab.has_value();
    const element earlier = definition_.whole;
    const auto keep = [&](property which, element& in) {
        in.set.erase(which);
        if (!earlier[which].empty()) in.set[which] = earlier[which];
    };
    if (is_first) keep(property::filter, crosstab_->of.whole);
    {
        const row_lock lock(data_);
        if (!make_crosstab(*crosstab_, &host_, is_from_outside_, country(), made) || has_ended())
            return answer::failed;
    }
    if (!is_first) keep(property::filter, made.of.whole);
    if (!is_first || earlier[property::sort] != crosstab_->of.whole[property::sort])
        keep(property::sort, made.of.whole);
    take_definition(std::move(made.of));
    data_->rows = std::move(made.rows);
    crosstab_->headings = std::move(made.headings);
    keep_current_row();
    return row_count();
}

std::optional<graph> object::graph_of_summed(const element& shown, const shr::country& seen_in) {
    if (const auto sent = graphs_.find(shown.name); sent != graphs_.end()) {
        graph made = empty_graph(shown, seen_in);
        made.categories = sent->second.categories;
        made.places = sent->second.places;
        made.all = sent->second.all;
        return made;
    }
    const element* const drawn =
        crosstab_ && !definition_.crosstab ? crosstab_->of.find(shown.name) : nullptr;
    if (!drawn) return {};
    const row_lock lock(data_);
    calculator by(crosstab_->of, crosstab_->rows, &host_, is_from_outside_);
    return graph_of(static_cast<std::size_t>(drawn - crosstab_->of.elements.data()), crosstab_->of, by, 0,
                    crosstab_->rows.count(buffer::main), seen_in);
}

// The graphs that go with a state have plain numbers and dates, since the receiver may be in another country.
summed_graphs object::graphs_for_state() {
    summed_graphs made;
    for (const element& each : definition_.elements)
        if (each.kind == kinds::graph)
            if (auto shown = graph_of_summed(each, shr::plain_country)) made[each.name] = std::move(*shown);
    return made;
}

std::int32_t object::crosstab_dialog() {
    if (!crosstab_ || !is_movable()) return answer::failed;
    const gridlet::crosstab now = *crosstab_->of.crosstab;
    std::vector<std::u16string> columns, values{now.expression};
    for (const element* each : columns_of(crosstab_->of)) {
        columns.push_back(each->name);
        if (is_number(each->type.type)) values.push_back(u"sum(" + each->name + u")");
    }
    values.push_back(u"count(" + columns[0] + u")");
    const auto place_of = [&](const std::u16string& name) {
        const auto found =
            std::ranges::find_if(columns, [&](const std::u16string& each) { return same_name(each, name); });
        return found == columns.end() ? 0 : static_cast<int>(found - columns.begin());
    };
    gui::list_question questions[] = {{u"&Rows:", columns, place_of(now.row)},
                                      {u"&Columns:", columns, place_of(now.column)},
                                      {u"&Values:", values, 0}};
    if (!gui::choose_from_lists(GetActiveWindow(), u"Crosstab", questions)) return answer::failed;
    if (has_ended() || !crosstab_ || !is_movable()) return answer::failed;
    const auto chosen = [&](std::size_t list) {
        return questions[list].items[static_cast<std::size_t>(questions[list].chosen)];
    };
    crosstab_->of.crosstab = gridlet::crosstab{chosen(0), chosen(1), chosen(2)};
    return show_crosstab() < 0 ? answer::failed : answer::done;
}

}  // namespace gridlet

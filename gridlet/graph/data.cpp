// Groups the rows of a graph into categories and series, in the order in which they appear.
#include <cmath>
#include <limits>
#include <numeric>
#include <unordered_map>

#include "graph.h"
#include "gridlet/definition/shown.h"
#include "shr/number.h"

namespace gridlet {

namespace {

// The groups that an expression divides rows into, by the text that it gives.
struct grouping {
    std::vector<std::u16string> names;
    std::vector<std::uint32_t> of_row;  // the group of each row; empty without an expression: one group

    std::size_t place(std::size_t row) const { return of_row.empty() ? 0 : of_row[row]; }
};

// Rows belong together if `text_of` gives the same text for them. The name is made from the first
// such item, as the user sees it, so two groups may have the same name. A new group gets the
// number of names so far, which is its index in `names`.
grouping group(std::size_t element, property by, const definition& of, calculator& computes,
               std::size_t first, std::size_t end, const shr::country& seen_in) {
    grouping made;
    std::unordered_map<std::u16string, std::uint32_t, text_hash> known;
    const gridlet::element* column = of.find(of.elements[element][by]);
    computes.compute(element, by, first, end, [&](const items& given, std::size_t count) {
        for (std::size_t i = 0; i < count; ++i) {
            const value item = given.get(i);
            const auto [found, is_new] =
                known.try_emplace(text_of(item), static_cast<std::uint32_t>(made.names.size()));
            if (is_new)
                made.names.push_back(column ? shown_text(*column, item, seen_in)
                                            : text_for_user(found->first, item.type, seen_in));
            made.of_row.push_back(found->second);
        }
    });
    // Fills up the rows for which a function has failed.
    made.of_row.resize(made.of_row.empty() ? 0 : end - first);
    // There is always at least one name, because `graph_of` divides by the number of categories
    // and needs a series to add to.
    if (made.names.empty()) made.names.emplace_back();
    return made;
}

// Gives one number for each row, so that the index of a row fits `grouping` as well. NaN stands
// for null, for what can't be converted, and for rows that the calculator gave no item for.
std::vector<double> numbers_of(std::size_t element, property which, calculator& by, std::size_t first,
                               std::size_t end) {
    std::vector<double> numbers;
    by.compute(element, which, first, end, [&](const items& given, std::size_t count) {
        for (std::size_t i = 0; i < count; ++i) {
            value item = given.get(i);
            const bool is_there = !item.is_null && convert(item, type::double_);
            numbers.push_back(is_there ? item.number : std::numeric_limits<double>::quiet_NaN());
        }
    });
    numbers.resize(end - first, std::numeric_limits<double>::quiet_NaN());
    return numbers;
}

// In a scatter graph whose categories are numbers, each row is a point of its own.
bool place_points(graph& made, std::size_t element, calculator& by, std::size_t first, std::size_t end) {
    if (made.kind != graph_kind::scatter || first == end) return false;
    made.places = numbers_of(element, property::category, by, first, end);
    // If no category is a finite number, the places are dropped and `graph_of` groups the rows by
    // text, as for other kinds.
    if (std::ranges::none_of(made.places, [](double each) { return std::isfinite(each); }))
        made.places.clear();
    return !made.places.empty();
}

}  // namespace

graph empty_graph(const element& drawn, const shr::country& seen_in) {
    graph made;
    made.title = drawn[property::text];
    made.category_axis.country = made.amount_axis.country = &seen_in;
    if (drawn.set.contains(property::type))
        made.kind = static_cast<graph_kind>(shr_text_to_long(std::u16string(drawn[property::type]).c_str()));
    return made;
}

graph graph_of(std::size_t element, const definition& of, calculator& by, std::size_t first, std::size_t end,
               const shr::country& seen_in) {
    graph made = empty_graph(of.elements[element], seen_in);
    const std::vector<double> amounts = numbers_of(element, property::amount, by, first, end);
    const grouping series = group(element, property::series, of, by, first, end, seen_in);
    grouping categories;
    if (place_points(made, element, by, first, end)) {
        categories.names.resize(made.places.size());
        categories.of_row.resize(made.places.size());
        // Each row is its own category, with an empty name, so equal numbers are not summed.
        std::iota(categories.of_row.begin(), categories.of_row.end(), 0);
    } else {
        categories = group(element, property::category, of, by, first, end, seen_in);
    }
    made.categories = std::move(categories.names);

    // Series beyond this limit are summed in the last one.
    constexpr std::size_t most_amounts = 1'000'000;
    // Limits the table of categories times series: 1,000 categories allow 1,000 series, and more
    // than a million categories still get one.
    const std::size_t most = std::max<std::size_t>(1, most_amounts / made.categories.size());
    for (const std::u16string& each : series.names) {
        if (made.all.size() == most) break;
        made.all.push_back(
            {each, std::vector(made.categories.size(), std::numeric_limits<double>::quiet_NaN())});
    }
    if (series.names.size() > most) made.all.back().name = u"…";
    for (std::size_t row = 0; row < amounts.size(); ++row) {
        if (std::isnan(amounts[row])) continue;
        // With room for three series, rows of the fourth and fifth are added to index 2, the one
        // renamed to dots above.
        double& sum = made.all[std::min(series.place(row), most - 1)].amounts[categories.place(row)];
        // The first amount replaces the NaN, as a sum with NaN would stay NaN. Cells without
        // amounts keep it and so differ from a sum of 0.
        sum = std::isnan(sum) ? amounts[row] : sum + amounts[row];
    }
    return made;
}

}  // namespace gridlet

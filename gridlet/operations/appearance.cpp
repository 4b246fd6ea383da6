// What the layout asks of a Gridlet.
#include "gridlet/graph/graph.h"
#include "gridlet/rows/itemtext.h"
#include "object.h"

namespace gridlet {

void object::change_definition() {
    if (calculator_) calculator_->forget();
    formats_.clear();
    ++definition_version_;
}

object::look_version object::version_of_look() const {
    look_version made{data_.get(), rows().version(), definition_version_, choice_version_};
    for (const auto& [column, child] : children_)
        if (const auto found = find_gridlet(child)) made.children += found->rows().version() + 1;
    return made;
}

std::vector<std::vector<std::uint32_t>> object::group_starts() {
    std::vector<std::vector<std::uint32_t>> made;
    if (definition_.groups.empty()) return made;
    compute([&](gridlet::calculator& by) {
        for (std::int32_t level = 1; level <= by.groups()->count(); ++level) {
            const auto starts = by.groups()->starts(level);
            made.emplace_back(starts.begin(), starts.end());
        }
    });
    return made;
}

std::u16string object::text_in_band(const element_place& shown, std::int32_t row) {
    if (shown.is_heading) return heading_of(*shown.of);
    if (!shown.column) return std::u16string((*shown.of)[property::text]);
    std::u16string text;
    if (row)
        (void)get_text_of(row, {shown.column}, buffer::main, false, true, text);  // else empty
    else if (const auto computed = computed_element({shown.column}))
        text =
            compute([&](gridlet::calculator& by) { return shown_text_of(*shown.of, by.initial(*computed)); });
    return text;
}

// By 1, or by the first of its values.
bool object::is_ticked(std::int32_t row, column_place column) {
    value item;
    if (get_item(row, column, buffer::main, false, item) != answer::done) return false;
    const std::vector<value_pair> pairs = read_pairs(get_property(column, property::values));
    return is_stored(pairs.empty() ? value_pair{u"1"} : pairs[0], item);
}

// A graph of the band's group, or of all rows.
graph object::graph_in_band(const element& shown, const band_place& band) {
    const auto place = static_cast<std::size_t>(&shown - definition_.elements.data());
    return compute([&](gridlet::calculator& by) {
        groups::range of{0, rows().count(buffer::main)};
        if (band.level && band.row)
            of = by.groups()->around(band.level, static_cast<std::size_t>(band.row) - 1);
        return graph_of(place, definition_, by, of.first, of.end);
    });
}

void object::set_page(std::int32_t page, std::int32_t pages) {
    compute([&](gridlet::calculator& by) { by.set_page(page, pages); });
}

}  // namespace gridlet

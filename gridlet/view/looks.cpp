#include "looks.h"

#include "gridlet/exchange/text.h"
#include "gridlet/graph/graph.h"
#include "items/itemkind.h"

namespace gridlet {

void looks::mark_current_row(const row_mark& mark) {
    mark_ = mark;
    ++marks_;
}

std::u16string looks::text_in_band(const element_place& shown, std::int32_t row) {
    if (shown.is_heading) return heading_of(*shown.of);
    if (!shown.column) return std::u16string((*shown.of)[property::text]);
    value item;
    if (row)
        (void)of_.get_item(row, {shown.column}, buffer::main, false, item);  // null on failure
    else if (const auto computed = of_.computed_element({shown.column}))
        item = of_.compute([&](calculator& by) { return by.initial(*computed); });
    else
        return {};
    return text_of(*shown.of, item);
}

std::u16string looks::text_of(const element& column, const value& item) {
    if (std::exchange(columns_of_, of_.now().definition) != of_.now().definition) columns_.clear();
    column_look& look =
        columns_
            .try_emplace(&column, column_look{kind_of(column, item.type), item_format(column, of_.country())})
            .first->second;
    return look.kind.text(*this, column, item).value_or(look.format.text(item));
}

bool looks::is_shown_as(const element& column, const value& item, std::u16string_view text) {
    const bool has_names =
        item.type == type::text || !column[property::values].empty() || !column[property::child].empty();
    return !has_names || without_groups(text_of(column, item), item.type) == text;
}

std::shared_ptr<const rich_text::shown_text> looks::formatted_text(std::u16string_view stored,
                                                                   const draw::font_request& font) {
    constexpr std::size_t most = 200;
    rich_text::engine* const engine = is_formatted(stored) ? of_.host().rich_text() : nullptr;
    if (!engine) return nullptr;
    if (formatted_.size() >= most) formatted_.clear();
    formatted_look& found = formatted_[std::u16string(stored)];
    if (!found.shown || found.font != font) found = {font, engine->read(stored, font)};
    return found.shown;
}

graph looks::graph_in_band(const element& shown, const band_place& band) {
    if (const auto summed = of_.graph_of_summed(shown, of_.country())) return *summed;
    const definition& whole = of_.shown_definition();
    const auto place = static_cast<std::size_t>(&shown - whole.elements.data());
    return of_.compute([&](calculator& by) {
        groups::range of{0, of_.shown_rows().count(buffer::main)};
        if (band.level && band.row)
            of = by.groups()->around(band.level, static_cast<std::size_t>(band.row) - 1);
        return graph_of(place, whole, by, of.first, of.end, of_.country());
    });
}

void looks::set_page(std::int32_t page, std::int32_t pages) {
    of_.compute([&](calculator& by) { by.set_page(page, pages); });
}

}  // namespace gridlet

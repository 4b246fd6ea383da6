// Finds the areas of input fields in the window, for Gridlets where the user edits items there.
#include "richcontrol.h"

namespace rich_text {

draw::rectangle rich_control::area_of_field(const found_field& which) const {
    const range its = range_of(document_.all(), which);
    const draw::rectangle begin = in_window(shown_.caret(which.in, its.begin, 0)),
                          end = in_window(shown_.caret(which.in, its.end, 0));
    // Carets with the same top are taken to be on one line, and the area lies between them. The
    // order of the two is not assumed, so the width is not negative.
    if (begin.top == end.top)
        return {std::min(begin.left, end.left), begin.top, std::max(begin.left, end.left),
                std::max(begin.bottom, end.bottom)};
    const text_column lines = column();
    // A field over several lines gets the full width of the column, including text that stands
    // beside it in its first and last line.
    return {lines.left, begin.top, lines.right, end.bottom};
}

std::vector<field_place> rich_control::fields() const {
    const contents& all = document_.all();
    // If the first page differs, its header and footer are listed instead of the usual ones, so
    // fields in the others are missing from the result.
    const bool differs = all.page.first_differs;
    std::vector<field_place> found;
    for (const band in : {differs ? band::first_header : band::header, band::body,
                          differs ? band::first_footer : band::footer})
        for (std::size_t paragraph = 0; paragraph < all.of(in).size(); ++paragraph)
            for (std::size_t number = 0; number < all.of(in)[paragraph]->fields.size(); ++number)
                found.push_back(
                    {all.of(in)[paragraph]->fields[number].name, area_of_field({in, paragraph, number})});
    return found;
}

void rich_control::scroll_to_field(std::u16string_view name) {
    const std::vector<field_place> all = fields();
    // The first match wins, in the order of fields(): a name in the header is found before the
    // same name in the body.
    const auto found =
        std::ranges::find_if(all, [&](const field_place& each) { return is_same_name(each.name, name); });
    const draw::rectangle room = text_area();
    // An unknown name or a field that is fully visible leaves the view alone. Otherwise the field
    // ends up a quarter of the way down: with a room from 50 and 400 high, a field at 900 scrolls
    // by 900 - 50 - 100 = 750 and then stands at 150.
    if (found == all.end() || (found->area.top >= room.top && found->area.bottom <= room.bottom)) return;
    // Some text above the field stays visible.
    scroll_to({scrolled_.x, scrolled_.y + found->area.top - room.top - room.height() / 4});
}

}  // namespace rich_text

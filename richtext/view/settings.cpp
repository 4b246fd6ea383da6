/*
 * Turns the block that a control is created with into settings, fills such a block with the usual
 * values, and converts lengths between the control's unit and that of documents. The usual values
 * come from the initialisers of the settings type, so both directions agree on them. Both length
 * conversions share one rounding function and differ only in which factor divides.
 */
#include "settings.h"

#include <algorithm>

#include "../document/format.h"

namespace rich_text {

namespace {

// Returns how many of the control's units an inch has.
std::int64_t in_an_inch(std::int32_t unit) { return unit == 1 ? 1000 : 2540; }

std::int32_t converted(std::int64_t value, std::int64_t by, std::int64_t through) {
    constexpr std::int64_t most = 1'000'000'000;
    // Limits the value first, which keeps the product within 64 bits. Doubling it lets the next
    // line round halves away from zero: 2.5 gives 5, then 6 / 2 = 3, and -2.5 gives -3.
    const std::int64_t twice = std::clamp(value, -most, most) * by * 2 / through;
    return static_cast<std::int32_t>(std::clamp((twice + (twice < 0 ? -1 : 1)) / 2, -most, most));
}

}  // namespace

std::int32_t from_unit(std::int32_t unit, std::int64_t length) {
    return converted(length, units_per_inch, in_an_inch(unit));
}

std::int32_t to_unit(std::int32_t unit, std::int64_t length) {
    return converted(length, in_an_inch(unit), units_per_inch);
}

settings settings_of(const creation_block& given) {
    settings made;
    made.ground = given.background;
    // A colour of 0 means that none was given, and the initial one stays.
    if (given.input_field_colour) made.field_ground = given.input_field_colour;
    made.horizontal_bar = given.horizontal_scroll_bar;
    made.vertical_bar = given.vertical_scroll_bar;
    made.wraps_words = given.wraps_words;
    made.frames_pictures = given.frames_pictures;
    made.shows_returns = given.shows_returns;
    made.shows_spaces = given.shows_spaces;
    made.shows_tabs = given.shows_tabs;
    made.shows_fields = given.shows_input_fields;
    made.shows_field_names = given.shows_field_names;
    made.tool_bar = given.tool_bar;
    made.ruler = given.ruler_bar || given.tab_bar;
    made.status_bar = false;
    made.has_bands = given.headers_and_footers;
    made.has_menu = given.pop_up_menu;
    made.is_read_only = given.is_read_only;
    // A larger unsigned depth would turn negative in the signed field.
    made.undo_depth = static_cast<std::int32_t>(std::min<std::uint32_t>(given.undo_depth, 0x7FFFFFFF));
    if (given.document_name) made.document_name = given.document_name;
    if (given.pointer) made.pointer = given.pointer;
    return made;
}

void set_usual(creation_block& to) {
    const settings usual;
    to = {};
    to.background = usual.ground;
    to.vertical_scroll_bar = usual.vertical_bar;
    to.wraps_words = usual.wraps_words;
    to.pop_up_menu = usual.has_menu;
}

}  // namespace rich_text

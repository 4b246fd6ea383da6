/*
 * Turns HTML element names, attributes and CSS declarations into changes of a look, the format
 * that is handed down the document tree. The reader copies the surrounding look and applies the
 * element name first, then the attributes, then the declarations, so that a later step overrides
 * an earlier one. CSS properties are found in two tables of setters: one for letters, used on
 * inline and block elements alike, and one for paragraphs and boxes, used on blocks. Unreadable
 * letter sizes and colours keep the inherited ones, whereas an unreadable margin or padding counts
 * as 0.
 */
#include "look.h"

#include <algorithm>
#include <utility>

#include "../storybuilder.h"
#include "win/utf8.h"

namespace rich_text::html {

namespace {

constexpr std::int32_t pixel = units_per_inch / 96;

bool is_one_of(std::string_view word, std::initializer_list<std::string_view> all) {
    return std::find(all.begin(), all.end(), word) != all.end();
}

// Strips quotes from both ends without checking that they pair. The result is a view into `text`
// and lives no longer than that string.
std::string_view without_quotes(std::string_view text) {
    while (!text.empty() && (text.front() == '"' || text.front() == '\'')) text.remove_prefix(1);
    while (!text.empty() && (text.back() == '"' || text.back() == '\'')) text.remove_suffix(1);
    return text;
}

// Takes the first family that isn't a generic word and ignores the rest: "serif, Arial" gives
// Arial. Of the generic words, "monospace" alone is used, as Courier New. A list of nothing but
// skipped words keeps the inherited face.
void set_face(look& to, std::string_view families) {
    for (const std::string& each : words_of(families, ',')) {
        const std::string_view name = without_quotes(each);
        if (is_one_of(name, {"serif", "sans-serif", "inherit", "initial", "cursive", "fantasy", "system-ui"}))
            continue;
        to.format.face = name == "monospace" ? face_name(u"Courier New")
                                             : clean_face(win::from_utf8(name), to.format.face);
        return;
    }
}

// Takes 64 bits so that a large product, as for headings, is limited before it is narrowed.
std::int32_t limited_size(std::int64_t size) {
    return static_cast<std::int32_t>(
        std::clamp<std::int64_t>(size, 1 * units_per_point, 300 * units_per_point));
}

void set_size(look& to, std::string_view value) {
    constexpr std::pair<std::string_view, std::int32_t> names[] = {
        {"xx-small", 750}, {"x-small", 750},  {"small", 1000},    {"medium", 1200},
        {"large", 1350},   {"x-large", 1800}, {"xx-large", 2400},
    };
    for (const auto& [name, size] : names)
        if (name == value) to.format.size = size;
    // Both words count from the inherited size, still in place here: 1200 becomes 1000 or 1440.
    // Multiplying comes first, since 5 / 6 alone would be 0 in whole numbers.
    if (value == "smaller") to.format.size = limited_size(to.format.size * 5 / 6);
    if (value == "larger") to.format.size = limited_size(to.format.size * 6 / 5);
    if (const auto size = length_of(value, to.format.size, to.format.size))
        to.format.size = limited_size(*size);
}

void set_alignment(look& to, std::string_view value) {
    if (is_one_of(value, {"left", "start"})) to.paragraph.alignment = alignment::left;
    if (is_one_of(value, {"center", "middle"})) to.paragraph.alignment = alignment::centre;
    if (is_one_of(value, {"right", "end"})) to.paragraph.alignment = alignment::right;
    if (value == "justify") to.paragraph.alignment = alignment::justified;
}

// Swaps the usual alignment along with the direction: left-aligned text becomes right-aligned when
// it turns right-to-left, while centred or justified text stays as it is.
void set_direction(look& to, std::string_view value) {
    const bool was = std::exchange(to.paragraph.right_to_left, value == "rtl");
    // Without this return, "rtl" repeated inside right-to-left text would turn its right alignment
    // back to left.
    if (was == to.paragraph.right_to_left) return;
    const bool is_usual = to.paragraph.alignment == (was ? alignment::right : alignment::left);
    if (is_usual) to.paragraph.alignment = was ? alignment::left : alignment::right;
}

void set_line_height(look& to, std::string_view value) {
    using kind = line_spacing::kind;
    // A bare number is a factor of the letter size. With "em" added and 100 as the size of
    // letters, length_of gives a percentage: "1.5" becomes "1.5em" and then 150.
    const bool is_factor = !value.empty() && value.find_first_not_of("0123456789.") == value.npos;
    const auto told = length_of(is_factor ? std::string(value) + "em" : std::string(value), 100, 100);
    // Has to come before the return below, which leaves the spacing alone when there is no
    // positive length.
    if (value == "normal") to.paragraph.spacing = {};
    if (!told || *told <= 0) return;
    // Relative heights are stored as a percentage, up to ten times the letters. Absolute ones
    // become a minimum, so larger letters in the line still find room.
    if (is_factor || value.ends_with('%') || value.ends_with("em"))
        to.paragraph.spacing = {kind::percent, std::min(*told, 1000)};
    else
        to.paragraph.spacing = {kind::at_least, *told};
}

// One property serves two purposes: "super", "sub" and "baseline" move letters, while "top",
// "middle" and "bottom" place the text of a cell. The "valign" attribute comes through here too.
void set_raising(look& to, std::string_view value) {
    if (value == "super") to.format.raised = raising::superscript;
    if (value == "sub") to.format.raised = raising::subscript;
    if (value == "baseline") to.format.raised = raising::none;
    if (value == "top") to.box.cell.text = table_cell::place::top;
    if (value == "middle") to.box.cell.text = table_cell::place::middle;
    if (value == "bottom") to.box.cell.text = table_cell::place::bottom;
}

// Lines add up, so "underline line-through" sets both, and an inherited underline stays until
// "none" clears it.
void set_decoration(look& to, std::string_view value) {
    for (const std::string& each : words_of(value)) {
        if (each == "underline") to.format.underlined = true;
        if (each == "line-through") to.format.struck = true;
        if (each == "none") to.format.underlined = to.format.struck = false;
    }
}

// Reads "1px solid red", in any order.
border border_of(std::string_view value) {
    border made;
    bool is_drawn = false;
    // Words are told apart by elimination: a length, then a colour, then a named width. What is
    // left counts as the style, so "solid" sets is_drawn.
    for (const std::string& each : words_of(value)) {
        if (const auto width = length_of(each, 0, 0))
            made.width = std::clamp(*width, 0, 100 * units_per_point);
        else if (const auto colour = colour_of(each))
            made.colour = colour->clear() ? draw::black : *colour;
        else if (each == "thin" || each == "medium" || each == "thick")
            made.width = each == "thin" ? pixel : each == "medium" ? 3 * pixel : 5 * pixel;
        else
            is_drawn = each != "none" && each != "hidden";
    }
    // A style without a width, as in "solid red", gets the width of "medium". Without a style
    // there is no border at all, even if a width and colour were given.
    if (is_drawn && !made.width) made.width = 3 * pixel;
    return is_drawn ? made : border{};
}

void set_borders(look& to, std::string_view value) {
    to.box.cell.left = to.box.cell.top = to.box.cell.right = to.box.cell.bottom = border_of(value);
}

// Relative lengths use the letter size that `of` has now, so that size must be settled before this
// is called.
std::int32_t length_in(const look& of, std::string_view value) {
    return length_of(value, 0, of.format.size).value_or(0);
}

// The values serve as indexes into a CSS list of lengths, so their order must stay clockwise from
// 0.
enum side : std::size_t { top, right, bottom, left };

// Returns the length for one side. `value` has one to four lengths, clockwise from the top.
std::int32_t length_of_side(const look& of, std::string_view value, side which) {
    const std::vector<std::string> words = words_of(value);
    // A side that isn't given borrows from another: left from right, the others from top. With
    // "1px 2px", bottom (2) falls back to top and gets 1px, and left (3) falls back to right and
    // gets 2px. The loop stops at 0 even when there are no words, hence the check after it.
    std::size_t number = which;
    while (number >= words.size() && number > 0) number = number == left ? right : top;
    return words.empty() ? 0 : length_in(of, words[number]);
}

// Margins above and below become paragraph spacing, which can't be negative. Side margins may be
// negative, and the reader adds them to the inherited indents.
void set_margins(look& to, std::string_view value) {
    to.paragraph.space_before = std::max(length_of_side(to, value, top), 0);
    to.paragraph.space_after = std::max(length_of_side(to, value, bottom), 0);
    to.box.left_margin = length_of_side(to, value, left);
    to.box.right_margin = length_of_side(to, value, right);
}

// The box has a single padding and a single space, so just the left and top lengths of the value
// are used, each limited to an inch.
void set_padding(look& to, std::string_view value) {
    to.box.padding = std::clamp(length_of_side(to, value, left), 0, units_per_inch);
    to.box.space = std::clamp(length_of_side(to, value, top), 0, units_per_inch);
}

using setter = void (*)(look&, std::string_view);

// Built on the first call and shared afterwards. The keys are views of string literals, which last
// as long as the program.
const std::unordered_map<std::string_view, setter>& format_properties() {
    static const std::unordered_map<std::string_view, setter> all{
        {"font-family", set_face},
        {"font-size", set_size},
        {"font-weight",
         [](look& to, std::string_view value) {
             // Weights of three digits can be compared as text, because equal lengths sort like
             // numbers: "700" is bold, "400" isn't. Other values, such as "normal", turn bold off.
             to.format.bold = value == "bold" || value == "bolder" || (value.size() == 3 && value >= "600");
         }},
        {"font-style",
         [](look& to, std::string_view value) {
             to.format.italic = value == "italic" || value == "oblique";
         }},
        {"text-decoration", set_decoration},
        {"text-decoration-line", set_decoration},
        {"vertical-align", set_raising},
        {"color",
         [](look& to, std::string_view value) {
             to.format.colour = colour_of(value).value_or(to.format.colour);
         }},
        {"white-space", [](look& to, std::string_view value) { to.keeps_blanks = value.starts_with("pre"); }},
        {"display", [](look& to, std::string_view value) { to.is_hidden |= value == "none"; }},
    };
    return all;
}

// Consulted for blocks alone, so a margin on a "span" has no effect.
const std::unordered_map<std::string_view, setter>& block_properties() {
    static const std::unordered_map<std::string_view, setter> all{
        {"text-align", set_alignment},
        {"direction", set_direction},
        {"line-height", set_line_height},
        {"margin", set_margins},
        {"margin-left", [](look& to, std::string_view value) { to.box.left_margin = length_in(to, value); }},
        {"margin-right",
         [](look& to, std::string_view value) { to.box.right_margin = length_in(to, value); }},
        {"margin-top",
         [](look& to, std::string_view value) {
             to.paragraph.space_before = std::max(length_in(to, value), 0);
         }},
        {"margin-bottom",
         [](look& to, std::string_view value) {
             to.paragraph.space_after = std::max(length_in(to, value), 0);
         }},
        {"text-indent",
         [](look& to, std::string_view value) { to.paragraph.first_indent = length_in(to, value); }},
        {"page-break-before",
         [](look& to, std::string_view value) { to.paragraph.begins_page = value == "always"; }},
        {"break-before",
         [](look& to, std::string_view value) { to.paragraph.begins_page = value == "page"; }},
        {"page-break-after",
         [](look& to, std::string_view value) { to.paragraph.stays_with_next = value == "avoid"; }},
        {"break-after",
         [](look& to, std::string_view value) { to.paragraph.stays_with_next = value == "avoid"; }},
        {"border", set_borders},
        {"border-left", [](look& to, std::string_view value) { to.box.cell.left = border_of(value); }},
        {"border-top", [](look& to, std::string_view value) { to.box.cell.top = border_of(value); }},
        {"border-right", [](look& to, std::string_view value) { to.box.cell.right = border_of(value); }},
        {"border-bottom", [](look& to, std::string_view value) { to.box.cell.bottom = border_of(value); }},
        {"padding", set_padding},
        {"padding-left",
         [](look& to, std::string_view value) {
             to.box.padding = std::clamp(length_in(to, value), 0, units_per_inch);
         }},
        {"padding-top",
         [](look& to, std::string_view value) {
             to.box.space = std::clamp(length_in(to, value), 0, units_per_inch);
         }},
    };
    return all;
}

// Words that aren't colours, such as "no-repeat", are passed over, and the last colour wins. A
// block colours its cell, an inline element the ground behind its letters.
void set_ground(look& to, bool is_block, std::string_view value) {
    for (const std::string& each : words_of(value))
        if (const auto colour = colour_of(each)) (is_block ? to.box.cell.ground : to.format.ground) = *colour;
}

}  // namespace

// The reader ends a paragraph before and after these elements, while others flow within the line.
// The comparison is exact, so names must be in small letters.
bool is_block(std::string_view element) {
    return is_one_of(
        element, {"address", "article", "aside", "blockquote", "body",       "caption", "center", "dd",
                  "div",     "dl",      "dt",    "fieldset",   "figcaption", "figure",  "footer", "form",
                  "h1",      "h2",      "h3",    "h4",         "h5",         "h6",      "header", "hr",
                  "html",    "li",      "main",  "nav",        "ol",         "p",       "pre",    "section",
                  "table",   "tbody",   "td",    "tfoot",      "th",         "thead",   "tr",     "ul"});
}

// Changes just what the name implies and keeps the rest of the inherited look. Relative changes
// therefore add up: "small" within "small" takes 1200 to 1000 and then to 833.
void apply_element(look& to, std::string_view element, std::int32_t usual_size) {
    constexpr std::int32_t headings[] = {200, 150, 117, 100, 83, 67};  // percent
    text_format& format = to.format;
    paragraph_format& paragraph = to.paragraph;
    if (element.size() == 2 && element[0] == 'h' && element[1] >= '1' && element[1] <= '6') {
        // Counts from the usual size, not the surrounding one, so a heading inside large text
        // doesn't grow further. With 1200, "h3" gets 1404 and a space of 936 above and below.
        format.size = limited_size(static_cast<std::int64_t>(usual_size) * headings[element[1] - '1'] / 100);
        format.bold = true;
        paragraph.space_before = paragraph.space_after = format.size * 2 / 3;
        paragraph.stays_with_next = true;
    }
    if (is_one_of(element, {"p", "ul", "ol"})) paragraph.space_after = format.size;
    if (element == "blockquote" || element == "dd") to.box.left_margin = 40 * pixel;
    if (element == "center") paragraph.alignment = alignment::centre;
    if (is_one_of(element, {"b", "strong", "th"})) format.bold = true;
    if (element == "th") paragraph.alignment = alignment::centre;
    if (is_one_of(element, {"td", "th"})) to.box.cell.text = table_cell::place::middle;
    if (is_one_of(element, {"i", "em", "cite", "dfn", "var", "address"})) format.italic = true;
    if (is_one_of(element, {"u", "ins"})) format.underlined = true;
    if (is_one_of(element, {"s", "strike", "del"})) format.struck = true;
    if (element == "sup") format.raised = raising::superscript;
    if (element == "sub") format.raised = raising::subscript;
    if (element == "big") set_size(to, "larger");
    if (element == "small") set_size(to, "smaller");
    if (element == "mark") format.ground = {255, 255, 0};
    if (is_one_of(element, {"code", "kbd", "pre", "samp", "tt"})) set_face(to, "monospace");
    if (element == "pre") to.keeps_blanks = true;
}

void apply_attribute(look& to, std::string_view element, std::string_view name, std::string_view value) {
    const bool is_cell = element == "td" || element == "th";
    // On "img" and "table" this attribute places the box itself, not the text in it.
    if (name == "align" && element != "img" && element != "table") set_alignment(to, value);
    if (name == "valign") set_raising(to, value);
    if (name == "dir") set_direction(to, value);
    if (name == "bgcolor" && is_cell) set_ground(to, true, value);
    if (name == "width") to.box.width = length_of(value, 0, 0);
    if (name == "height") to.box.height = length_of(value, 0, 0);
    // Without "href" an "a" is a mere anchor and keeps the look of the text around it.
    if (element == "a" && name == "href") to.format.underlined = true, to.format.colour = {0, 0, 128};
    if (element != "font") return;
    if (name == "face") set_face(to, value);
    if (name == "color") to.format.colour = colour_of(value).value_or(to.format.colour);
    if (name == "size") {
        constexpr std::int32_t sizes[] = {750, 1000, 1200, 1350, 1800, 2400, 3600};
        constexpr int usual = 3;
        const bool is_relative = value.starts_with('+') || value.starts_with('-');
        // A sign makes the number relative to 3: "+1" gives 4 and so 1350, while a plain "5" gives
        // 1800. Clamping keeps the index inside the table: "+9" gives 12, then 7 and 3600.
        const int number = std::atoi(std::string(value).c_str()) + (is_relative ? usual : 0);
        to.format.size = sizes[std::clamp(number, 1, 7) - 1];
    }
}

void apply(look& to, bool is_block, const declarations& told) {
    // Letter formats first, since lengths may be relative to the size of letters.
    for (const auto& [property, value] : told)
        if (const auto found = format_properties().find(property); found != format_properties().end())
            found->second(to, value);
    // By now the letter size is final: "margin-left: 2em; font-size: 20pt" gives a margin of 40
    // points, although the size is told last.
    for (const auto& [property, value] : told) {
        if (property == "background" || property == "background-color") set_ground(to, is_block, value);
        if (property == "width") to.box.width = length_of(value, 0, to.format.size);
        if (property == "height") to.box.height = length_of(value, 0, to.format.size);
        // Width and height are set above this check because "img", which needs them, isn't a
        // block.
        if (!is_block) continue;
        if (const auto found = block_properties().find(property); found != block_properties().end())
            found->second(to, value);
    }
}

}  // namespace rich_text::html

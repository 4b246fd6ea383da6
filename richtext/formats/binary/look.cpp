/*
 * Turns the packed lists of format changes in .doc files into looks of letters, paragraphs, table
 * rows and pages. The overloads of apply hand a list to for_changes, which calls back with a code
 * and its data; a switch then decodes the data into fields of the look, and codes without a case
 * are skipped. Changes work in the order in which they are passed on, so a plain field keeps the
 * last value told, and changes to cells have an effect only after the cells are defined. Borders
 * of a row are merely gathered on the way; put_row_borders merges them into the cells afterwards.
 */
#include "look.h"

#include <cstdlib>

namespace rich_text::binary {

namespace {

// The codes of format changes for letters, paragraphs, rows and pages.
namespace code {
// A pair such as old_left_indent and left_indent shares a case below and sets the same field, so
// whichever comes last in the list counts.
enum : std::uint32_t {
    deleted = 0x0800,  // deleted as a tracked change
    form_data = 0x0806,
    bold = 0x0835,
    italic = 0x0836,
    struck = 0x0837,
    hidden = 0x083C,
    special = 0x0855,
    complex_bold = 0x085C,
    complex_italic = 0x085D,
    highlight = 0x2A0C,
    underline = 0x2A3E,
    colour_number = 0x2A42,
    raise = 0x2A48,
    raise_by = 0x4845,
    letter_style = 0x4A30,
    struck_twice = 0x2A53,
    size = 0x4A43,
    face = 0x4A4F,
    asian_face = 0x4A50,
    complex_face = 0x4A5E,
    complex_size = 0x4A61,
    colour = 0x6870,
    picture_place = 0x6A03,
    symbol = 0x6A09,
    ground = 0xCA71,
    align = 0x2403,
    align_logically = 0x2461,
    stay_with_next = 0x2406,
    begin_page = 0x2407,
    in_table = 0x2416,
    end_row = 0x2417,
    right_to_left = 0x2441,
    end_inner_row = 0x244C,
    list_level = 0x260A,
    list = 0x460B,
    spacing = 0x6412,
    old_more_changes = 0x6645,
    more_changes = 0x6646,
    table_depth = 0x6649,
    old_right_indent = 0x840E,
    old_left_indent = 0x840F,
    old_first_indent = 0x8411,
    right_indent = 0x845D,
    left_indent = 0x845E,
    first_indent = 0x8460,
    space_before = 0xA413,
    space_after = 0xA414,
    tabs = 0xC60D,
    tabs_with_tolerance = 0xC615,
    heading_row = 0x3404,
    row_height = 0x9407,
    cell_gap = 0x9602,
    cells = 0xD608,
    cell_padding = 0xD632,
    row_padding = 0xD634,
    cell_grounds = 0xD612,
    old_cell_grounds = 0xD609,
    row_borders = 0xD605,
    section_begin = 0x3009,
    first_page_differs = 0x300A,
    page_top = 0x9023,
    page_bottom = 0x9024,
    header_place = 0xB017,
    footer_place = 0xB018,
    page_width = 0xB01F,
    page_height = 0xB020,
    page_left = 0xB021,
    page_right = 0xB022,
};
}  // namespace code

// The counts come from single bytes of the file, which can tell up to 255. These limits bound what
// one paragraph can hold.
constexpr std::size_t most_tabs = 64, most_cells = 64;

// Returns the colour with this number; 0 is the window's text colour.
draw::colour colour_of_number(std::uint32_t number) {
    // The place in this array is the number in the file: 1 is black, 6 is red. Numbers from 17 on
    // are unknown and give the same as 0.
    constexpr draw::colour colours[] = {
        draw::transparent, {0, 0, 0},     {0, 0, 255},     {0, 255, 255},   {0, 255, 0},     {255, 0, 255},
        {255, 0, 0},       {255, 255, 0}, {255, 255, 255}, {0, 0, 128},     {0, 128, 128},   {0, 128, 0},
        {128, 0, 128},     {128, 0, 0},   {128, 128, 0},   {128, 128, 128}, {192, 192, 192},
    };
    return number < std::size(colours) ? colours[number] : draw::transparent;
}

// A single bit set in the highest byte is enough to make the colour automatic, which becomes
// transparent here. Otherwise the lower three bytes are the colour.
draw::colour colour_of(std::uint32_t told) {
    constexpr std::uint32_t automatic = 0xFF000000;
    return told & automatic ? draw::transparent : draw::colour::of_number(told);
}

// Sets a switch from one byte: 0 is off, 0x80 copies the style, 0x81 is its opposite, and other
// values are on. With a bold style, 0x81 therefore gives plain letters. The former value of `to`
// plays no part.
void switch_(bool& to, std::string_view told, bool in_style) {
    constexpr std::uint32_t as_style = 0x80, other_than_style = 0x81;
    const std::uint32_t value = number_at(told, 0, 1);
    to = value == as_style ? in_style : value == other_than_style ? !in_style : value != 0;
}

// The file counts in half points: 24 is 12 points. The limits 2 and 600 mean 1 to 300 points.
// Multiplying before halving keeps odd sizes such as 21, which is 10.5 points, from losing their
// half early.
std::int32_t size_of(std::string_view told) {
    return std::clamp<std::int32_t>(static_cast<std::int32_t>(number_at(told, 0, 2)), 2, 600) *
           units_per_point / 2;
}

// A number beyond the list of fonts gives an empty face instead of reading outside it.
face_name face_of(const faces& all, std::string_view told) {
    const std::size_t number = number_at(told, 0, 2);
    return number < all.size() ? all[number] : face_name();
}

// The data lists removed tab stops first, then added ones.
void change_tabs(std::vector<tab_stop>& tabs, std::string_view told, bool has_tolerance) {
    // The data holds a count, that many places of two bytes, with tolerances another two bytes for
    // each, then the count of added stops, their places, and one byte of kind for each.
    const std::size_t removed = number_at(told, 0, 1);
    for (std::size_t each = 0; each < removed; ++each) {
        const std::int32_t place = length_of(signed_at(told, 1 + each * 2));
        // Places are compared loosely, because a stop to remove need not be told exactly. The same
        // 25 twips apply to both forms of the data; tolerances in it are merely stepped over.
        std::erase_if(tabs,
                      [&](const tab_stop& of) { return std::abs(of.place - place) <= 25 * units_per_twip; });
    }
    // With two removed stops the added ones begin at 1 + 2 * 2 = 5, or at 1 + 2 * 4 = 9 when there
    // are tolerances.
    const std::size_t begin = 1 + removed * (has_tolerance ? 4 : 2), added = number_at(told, begin, 1);
    for (std::size_t each = 0; each < added && tabs.size() < most_tabs; ++each) {
        // Bits 0 to 2 of the kind are the alignment, bits 3 to 5 choose the leader. A kind of 0x0A
        // is alignment 2 with dots, since 0x0A >> 3 is 1.
        constexpr char16_t leaders[] = {0, u'.', u'-', u'_', u'_', u'·', 0, 0};
        const std::uint32_t kind = number_at(told, begin + 1 + added * 2 + each, 1);
        // Skipping here also keeps the cast below within 0 to 3. `each` still advances, so places
        // and kinds stay in step.
        if ((kind & 7) > 3) continue;  // a vertical line
        tabs.push_back({length_of(signed_at(told, begin + 1 + each * 2)),
                        static_cast<tab_stop::kind>(kind & 7), leaders[kind >> 3 & 7]});
    }
    // Added stops were put behind those already there, so the order by place has to be restored.
    std::sort(tabs.begin(), tabs.end(),
              [](const tab_stop& a, const tab_stop& b) { return a.place < b.place; });
}

line_spacing spacing_of(std::string_view told) {
    using kind = line_spacing::kind;
    // Two bytes of height come first, then two that tell whether the height is a multiple of
    // single spacing, counted in 240ths.
    const std::int32_t height = signed_at(told, 0);
    // Adding 120, half of the divisor, rounds to the nearest percent: 259 gives (25900 + 120) /
    // 240 = 108. Results stay within 1 and 1000.
    if (number_at(told, 2, 2)) return {kind::percent, std::clamp((height * 100 + 120) / 240, 1, 1000)};
    if (height == 0) return {};
    // The sign chooses the kind: -240 is exactly 12 points, 240 is at least 12 points.
    return {height < 0 ? kind::exact : kind::at_least, length_of(std::abs(height))};
}

// The cell has no border, not even that of its row.
constexpr std::int32_t no_border = -1;

// The width of the result has three meanings: 0 leaves the side to the row's border, no_border
// refuses even that, and a positive width is a border of its own. put_row_borders relies on
// telling them apart.
border border_of(std::string_view told) {
    constexpr std::uint32_t untold = 0, none = 0xFF;
    border made;
    const std::uint32_t kind = number_at(told, 1, 1);
    if (kind == none) made.width = no_border;
    if (kind == none || kind == untold) return made;
    // The file counts in eighths of a point, so 4 is half a point. The least width is 1, because 0
    // would read as "untold" and let the row's border take over.
    made.width = std::max<std::int32_t>(number_at(told, 0, 1) * units_per_point / 8, 1);
    const draw::colour colour = colour_of_number(number_at(told, 2, 1));
    // A border with the automatic colour, or with an unknown number, has to be visible, so it is
    // drawn black.
    made.colour = colour.clear() ? draw::black : colour;
    return made;
}

// Replaces the cells and the left edge of the row. The data is a count, then one edge more than
// there are cells, two bytes each, then 20 bytes for each cell.
void define_cells(paragraph_look& to, std::string_view told) {
    const std::size_t count = std::min<std::size_t>(number_at(told, 0, 1), most_cells);
    // The place of the cells is worked out from the count as told, not from the limited one, since
    // the edges of surplus cells are in the data too. For three cells it is 1 + 4 * 2 = 9.
    const std::size_t edges = 1, cells = 1 + (number_at(told, 0, 1) + 1) * 2, cell_size = 20;
    // Both lists are emptied together, and the loop adds to both, so that `joined` has one entry
    // for each cell at the same index.
    to.cells.clear();
    to.joined.clear();
    to.row.left = length_of(signed_at(told, edges));
    for (std::size_t each = 0; each < count; ++each) {
        const std::string_view one = part_of(told, cells + each * cell_size, cell_size);
        const std::uint32_t flags = number_at(one, 0, 2);
        table_cell made;
        // A width is the distance between neighbouring edges; edges in falling order give 0
        // instead of a negative width.
        made.width =
            length_of(std::max(signed_at(told, edges + each * 2 + 2) - signed_at(told, edges + each * 2), 0));
        // Bits 5 and 6 tell about joining with the cell above, bits 7 and 8 the place of the text.
        // Flags of 0xA0 thus mean a cell that joins the one above, with place 1.
        made.joins_above = (flags >> 5 & 3) == 1;
        // Two bits can hold 3, which is taken as 2 to keep the cast in range.
        made.text = static_cast<table_cell::place>(std::min(flags >> 7 & 3, 2U));
        made.top = border_of(part_of(one, 4, 4));
        made.left = border_of(part_of(one, 8, 4));
        made.bottom = border_of(part_of(one, 12, 4));
        made.right = border_of(part_of(one, 16, 4));
        to.cells.push_back(made);
        to.joined.push_back((flags & 3) == 2);
    }
}

// The older list has the number of the ground's colour in bits 5 to 9.
void set_old_grounds(paragraph_look& to, std::string_view told) {
    // Grounds that are already set stay, so the newer list wins in either order: it overwrites
    // when it comes later and is left alone when it came first. A value of 0xC0 has colour 0xC0 >>
    // 5 = 6, red.
    for (std::size_t each = 0; each < std::min(told.size() / 2, to.cells.size()); ++each)
        if (to.cells[each].ground.clear())
            to.cells[each].ground = colour_of_number(number_at(told, each * 2, 2) >> 5 & 31);
}

// A row keeps one value for the space above and one for the left side, while the data may come
// several times for different cells.
void set_padding(table_row& to, std::string_view told) {
    constexpr std::uint32_t above = 1, left = 2, in_twips = 3;
    const std::uint32_t sides = number_at(told, 2, 1);
    const std::int32_t width = length_of(std::max(signed_at(told, 4), 0));
    // Widths in other units are ignored, because length_of would misread them as twips.
    if (number_at(told, 3, 1) != in_twips) return;
    // The largest width told so far counts, so that no cell gets less room than it asks for.
    if (sides & above) to.space = std::max(to.space, width);
    if (sides & left) to.padding = std::max(to.padding, width);
}

// Each entry has ten bytes, and the ground is the colour at its bytes 4 to 7. Entries beyond the
// defined cells are dropped, so this does nothing before define_cells has run.
void set_grounds(paragraph_look& to, std::string_view told) {
    constexpr std::size_t size = 10;
    for (std::size_t each = 0; each < std::min(told.size() / size, to.cells.size()); ++each)
        to.cells[each].ground = colour_of(number_at(told, each * size + 4, 4));
}

}  // namespace

std::int32_t length_of(std::int32_t twips) { return twips * units_per_twip; }

// `style` must be another object than `to`: a switch that says "the same as the style" would
// otherwise be compared with a value that an earlier change in this list has altered.
void apply(letter_look& to, std::string_view changes, const letter_look& style, const faces& all) {
    text_format& format = to.format;
    for_changes(changes, [&](std::uint32_t change, std::string_view told) {
        switch (change) {
            case code::bold: return switch_(format.bold, told, style.format.bold);
            case code::italic: return switch_(format.italic, told, style.format.italic);
            case code::struck:
            case code::struck_twice: return switch_(format.struck, told, style.format.struck);
            case code::hidden: return switch_(to.is_hidden, told, style.is_hidden);
            // Unlike `hidden`, a zero here changes nothing, so text that is hidden for another
            // reason does not reappear.
            case code::deleted: to.is_hidden |= number_at(told, 0, 1) != 0; return;
            // The style's number is merely noted. Its own changes are not applied here.
            case code::letter_style: to.style = number_at(told, 0, 2); return;
            case code::special: to.is_special = number_at(told, 0, 1) != 0; return;
            case code::form_data: to.is_form = number_at(told, 0, 1) != 0; return;
            case code::underline: format.underlined = number_at(told, 0, 1) != 0; return;
            case code::size: format.size = size_of(told); return;
            case code::raise:
                format.raised = static_cast<raising>(std::min(number_at(told, 0, 1), 2U));
                return;
            // Only the direction is kept, not the distance: 6 becomes superscript, -6 subscript,
            // and 0 puts the letters back on the line.
            case code::raise_by: {
                const std::int32_t by = signed_at(told, 0);
                format.raised = by > 0 ? raising::superscript : by < 0 ? raising::subscript : raising::none;
                return;
            }
            case code::colour_number: format.colour = colour_of_number(number_at(told, 0, 1)); return;
            case code::colour: format.colour = colour_of(number_at(told, 0, 4)); return;
            case code::highlight: format.ground = colour_of_number(number_at(told, 0, 1)); return;
            // The ground is the second colour in the data, behind the four bytes of the first.
            case code::ground: format.ground = colour_of(number_at(told, 4, 4)); return;
            case code::face: format.face = face_of(all, told); return;
            // is_told records that this script has settings of its own, which an empty face or a
            // switch turned off could not show.
            case code::asian_face: to.asian.is_told = true, to.asian.face = face_of(all, told); return;
            case code::picture_place: to.is_special = true, to.picture = number_at(told, 0, 4); return;
            // The font's number is in the first two bytes, which face_of reads, and the letter in
            // that font is in the next two.
            case code::symbol:
                to.is_special = true;
                to.symbol_face = face_of(all, told);
                to.symbol = static_cast<char16_t>(number_at(told, 2, 2));
                return;
            case code::complex_bold:
                to.complex.is_told = true;
                return switch_(to.complex.bold, told, style.complex.bold);
            case code::complex_italic:
                to.complex.is_told = true;
                return switch_(to.complex.italic, told, style.complex.italic);
            case code::complex_face: to.complex.is_told = true, to.complex.face = face_of(all, told); return;
            case code::complex_size: to.complex.is_told = true, to.complex.size = size_of(told); return;
            default: return;
        }
    });
}

// The changes build on what `to` already holds, such as the look of a style, so the caller decides
// the precedence by the order of its calls.
void apply(paragraph_look& to, std::string_view changes) {
    paragraph_format& format = to.format;
    for_changes(changes, [&](std::uint32_t change, std::string_view told) {
        constexpr alignment alignments[] = {alignment::left, alignment::centre, alignment::right,
                                            alignment::justified};
        const auto flag = [&] { return number_at(told, 0, 1) != 0; };
        const auto length = [&] { return length_of(signed_at(told, 0)); };
        switch (change) {
            case code::align:
            case code::align_logically:
                // Values above 3 count as justified, which keeps the index inside the array.
                format.alignment = alignments[std::min(number_at(told, 0, 1), 3U)];
                // The last alignment told decides this as well. Left and right cannot be swapped
                // yet, because right_to_left may still follow in the list.
                to.aligns_logically = change == code::align_logically;
                return;
            case code::old_left_indent:
            case code::left_indent: format.left_indent = length(); return;
            case code::old_right_indent:
            case code::right_indent: format.right_indent = length(); return;
            case code::old_first_indent:
            case code::first_indent: format.first_indent = length(); return;
            case code::spacing: format.spacing = spacing_of(told); return;
            case code::space_before: format.space_before = std::max(length(), 0); return;
            case code::space_after: format.space_after = std::max(length(), 0); return;
            case code::tabs: return change_tabs(format.tabs.change(), told, false);
            case code::tabs_with_tolerance: return change_tabs(format.tabs.change(), told, true);
            case code::begin_page: format.begins_page = flag(); return;
            case code::stay_with_next: format.stays_with_next = flag(); return;
            case code::right_to_left: format.right_to_left = flag(); return;
            // Levels count from 0, so 8 is the last of the nine that a list has.
            case code::list_level: to.level = std::min(number_at(told, 0, 1), 8U); return;
            case code::list: to.list = number_at(told, 0, 2); return;
            case code::in_table: to.in_table = flag(); return;
            case code::end_row: to.ends_row = flag(); return;
            case code::table_depth: to.depth = static_cast<std::int32_t>(number_at(told, 0, 4)); return;
            case code::end_inner_row: to.ends_inner_row = flag(); return;
            case code::old_more_changes:
            // Only the offset is stored. The caller has to fetch the changes there and apply them
            // in a further call.
            case code::more_changes: to.more_changes = number_at(told, 0, 4); return;
            case code::cells: return define_cells(to, told);
            case code::cell_padding:
            case code::row_padding: return set_padding(to.row, told);
            case code::cell_grounds: return set_grounds(to, told);
            case code::old_cell_grounds: return set_old_grounds(to, told);
            case code::row_borders:
                // These stay apart from the cells for now, since the cells may be defined later in
                // the list.
                for (std::size_t side = 0; side < to.borders.size(); ++side)
                    to.borders[side] = border_of(part_of(told, side * 4, 4));
                return;
            // This replaces the padding, whereas set_padding can only raise it, so the order of
            // the two matters.
            case code::cell_gap: to.row.padding = std::max(length(), 0); return;
            case code::row_height: to.row.height = length(); return;
            case code::heading_row: to.row.is_heading = flag(); return;
            default: return;
        }
    });
}

// The row has six borders: top, left, bottom, right, and the inner horizontal and vertical ones.
void put_row_borders(paragraph_look& to) {
    // The order of the two steps matters: the row's border may itself be no_border, and has to
    // become 0 after it was copied. A second run would go wrong, because a refused border is then
    // 0 and would be filled from the row.
    const auto set = [](border& side, const border& other) {
        if (!side.width) side = other;
        if (side.width == no_border) side.width = 0;
    };
    // Of three cells, the first has the row's left border, the last its right one, and the sides
    // between them the inner vertical one.
    for (std::size_t each = 0; each < to.cells.size(); ++each) {
        table_cell& cell = to.cells[each];
        set(cell.top, to.borders[0]);
        set(cell.left, to.borders[each ? 5 : 1]);
        set(cell.bottom, to.borders[2]);
        set(cell.right, to.borders[each + 1 < to.cells.size() ? 5 : 3]);
    }
}

void apply(page_setup& to, std::string_view changes) {
    for_changes(changes, [&](std::uint32_t change, std::string_view told) {
        // The sign is dropped, so -1440 and 1440 both mean one inch. This is worked out before the
        // code is known, and unused for those that are not lengths.
        const std::int32_t length = length_of(std::abs(signed_at(told, 0)));
        switch (change) {
            case code::page_width:
                to.width = length;
                // The width alone marks the size as told; a height without a width leaves has_size
                // as it was.
                to.has_size = true;
                return;
            case code::page_height: to.height = length; return;
            case code::page_left: to.left = length; return;
            case code::page_right: to.right = length; return;
            case code::page_top: to.top = length; return;
            case code::page_bottom: to.bottom = length; return;
            case code::header_place: to.header = length; return;
            case code::footer_place: to.footer = length; return;
            case code::first_page_differs: to.first_differs = number_at(told, 0, 1) != 0; return;
            default: return;
        }
    });
}

// A section that does not tell how it begins starts a new page; a zero keeps it on the same one.
// When told twice, the last counts.
bool section_begins_page(std::string_view changes) {
    constexpr std::uint32_t on_same_page = 0;
    bool begins = true;
    for_changes(changes, [&](std::uint32_t change, std::string_view told) {
        if (change == code::section_begin) begins = number_at(told, 0, 1) != on_same_page;
    });
    return begins;
}

}  // namespace rich_text::binary

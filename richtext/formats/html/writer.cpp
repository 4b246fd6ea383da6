// Writes HTML as one file. All formats are attributes of the elements, since programs ignore style sheets
// when the user pastes HTML.
#include <algorithm>
#include <utility>

#include "../formats.h"
#include "../picturefiles.h"
#include "richtext/document/tables.h"
#include "shr/base64.h"
#include "win/utf8.h"

namespace rich_text {

namespace {

// The fraction has two digits, which fits a point of 100 units: -1205 then becomes "-12.05pt". The
// sign is written apart because the division gives 0 for sizes below a point and would lose it.
std::string points(std::int32_t units) {
    const std::int32_t size = std::abs(units), part = size % units_per_point;
    std::string text = (units < 0 ? "-" : "") + std::to_string(size / units_per_point);
    if (part) text += (part < 10 ? ".0" : ".") + std::to_string(part);
    return text + "pt";
}

std::string shown(draw::colour which) {
    constexpr char digits[] = "0123456789abcdef";
    std::string text = "#";
    for (const std::uint8_t each : {which.red, which.green, which.blue})
        (text += digits[each >> 4]) += digits[each & 15];
    return text;
}

// Works on single bytes of UTF-8, where the bytes of longer sequences are all above ASCII and
// cannot be taken for one of these signs. Quotes are replaced too, so the result also fits in an
// attribute in double quotes.
std::string escaped(std::u16string_view text) {
    std::string made;
    for (const char each : win::to_utf8(text)) {
        switch (each) {
            case '&': made += "&amp;"; break;
            case '<': made += "&lt;"; break;
            case '>': made += "&gt;"; break;
            case '"': made += "&quot;"; break;
            default: made += each;
        }
    }
    return made;
}

std::string style_of(const border& of, const char* side) {
    return of.width
               ? std::string("border-") + side + ":" + points(of.width) + " solid " + shown(of.colour) + ";"
               : "";
}

// The margins follow the order of CSS: top, right, bottom, left. The array of alignments must keep
// the order of the enum `alignment`, whose value is the index.
std::string style_of(const paragraph_format& of) {
    constexpr const char* alignments[] = {"left", "center", "right", "justify"};
    std::string style = "margin:" + points(of.space_before) + ' ' + points(of.right_indent) + ' ' +
                        points(of.space_after) + ' ' + points(of.left_indent) + ';';
    if (of.first_indent) style += "text-indent:" + points(of.first_indent) + ';';
    // Left is the default just for text from left to right. In a paragraph from right to left it
    // must be written, or the text would move to the right.
    if (of.alignment != alignment::left || of.right_to_left)
        style += std::string("text-align:") + alignments[static_cast<std::size_t>(of.alignment)] + ';';
    // The amount is a percentage for one kind and a length for the others, so the unit depends on
    // the kind.
    if (of.spacing.is != line_spacing::kind::percent)
        style += "line-height:" + points(of.spacing.amount) + ';';
    else
        style += "line-height:" + std::to_string(of.spacing.amount) + "%;";
    if (of.begins_page) style += "page-break-before:always;";
    if (of.stays_with_next) style += "page-break-after:avoid;";
    return style;
}

// Whether the text has blanks that HTML would collapse.
bool has_more_blanks(const std::u16string& text) {
    // Starts as true so that a blank at the very beginning counts, and the value left at the end
    // tells of a trailing one. Thus " a", "a " and two blanks in a row give true, while "a b"
    // gives false. A tab counts even when it stands alone.
    bool was_blank = true;
    for (const char16_t each : text) {
        const bool is_blank = each == u' ' || each == line_end;
        if (each == u'\t' || (is_blank && was_blank)) return true;
        was_blank = is_blank;
    }
    return was_blank && !text.empty();
}

// Returns the left and right edges of all cells of a table, sorted.
std::vector<std::int32_t> edges_of(const story& in, const paragraphs& table) {
    // These edges are the columns of the HTML table. A row with widths 100 and 200 and one with
    // 150 and 150, both from 0, give 0, 100, 150 and 300, which makes three columns although each
    // row has two cells.
    std::vector<std::int32_t> edges;
    for (std::size_t number = table.begin; number < table.end; number = row_around(in, number).end) {
        std::int32_t edge = in[number]->row->left;
        edges.push_back(edge);
        for (const table_cell& each : in[number]->row->cells) edges.push_back(edge += each.width);
    }
    std::sort(edges.begin(), edges.end());
    edges.erase(std::unique(edges.begin(), edges.end()), edges.end());
    return edges;
}

std::string lines_of(std::u16string_view text) {
    std::string made;
    while (!text.empty()) {
        // The last line has no line end, so find returns npos, which is cut to the size here; the
        // prefix removed below is limited for the same reason. A line end at the end of the text
        // still gives a break.
        const std::size_t line = std::min(text.find(line_end), text.size());
        made += escaped(text.substr(0, line));
        if (line < text.size()) made += "<br>";
        text.remove_prefix(std::min(line + 1, text.size()));
    }
    return made;
}

std::string shown(const inset& which) {
    // The 1 is what programs show that do not know this element; the others put in the real
    // number.
    if (which.is == inset::kind::page_number)
        return "<sdfield type=\"page\" subtype=\"random\" format=\"page\">1</sdfield>";
    if (which.is == inset::kind::page_count)
        return "<sdfield type=\"docstat\" subtype=\"page\" format=\"page\">1</sdfield>";
    // Bitmaps and unknown kinds are called png because they are converted below. A new
    // picture_kind needs an entry at its place here.
    constexpr const char* types[] = {"png", "jpeg", "png", "emf", "wmf", "png"};  // by picture_kind
    const std::string_view file = which.bytes.view();
    const picture_kind kind = kind_of_picture(file);
    const bool is_kept = kind == picture_kind::png || kind == picture_kind::jpeg || is_metafile(kind);
    return std::string("<img src=\"data:image/") + types[static_cast<std::size_t>(kind)] + ";base64," +
           shr::to_base64(is_kept ? file : png_of_picture(file)) + "\" style=\"width:" + points(which.width) +
           ";height:" + points(which.height) + "\">";
}

class writer {
  public:
    explicit writer(const contents& from) : from_(from) {}

    std::string write();

  private:
    void put_band(band which, const char* title);
    void put_story(const story& written);
    void put_table(const story& in, const paragraphs& table);
    void put_row(const story& in, const paragraphs& row, std::size_t table_end,
                 const std::vector<std::int32_t>& edges);
    void put_paragraph(const paragraph& written);
    void put_part(const paragraph& of, std::size_t begin, std::size_t end);
    void put_run(const std::string& inner, const text_format& with);

    // Held by reference, so the contents must outlive the writer.
    const contents& from_;
    // The put methods append to this and never go back, so the order of their calls is the order
    // in the file.
    std::string text_;
};

std::string writer::write() {
    const page_setup& page = from_.page;
    // Assigns rather than appends, so writing starts afresh. Page size and margins have no element
    // whose attribute could hold them, which is why they stand in a style sheet.
    text_ = "<!DOCTYPE html>\n<html>\n<head>\n<meta charset=\"utf-8\">\n<style>\n@page { size: " +
            points(page.width) + ' ' + points(page.height) + "; margin-left: " + points(page.left) +
            "; margin-right: " + points(page.right) + "; margin-top: " + points(page.top) +
            "; margin-bottom: " + points(page.bottom) +
            " }\ntable { border-collapse: collapse }\n</style>\n</head>\n<body>\n";
    // Other programs recognise headers and footers when they are the first and last elements.
    put_band(band::header, "header");
    put_band(band::first_header, "first header");
    put_story(from_.of(band::body));
    put_band(band::first_footer, "first footer");
    put_band(band::footer, "footer");
    return text_ += "</body>\n</html>\n";
}

void writer::put_band(band which, const char* title) {
    // An empty band leaves no element at all, so a document without headers begins with its body
    // text.
    if (is_empty(from_.of(which))) return;
    ((text_ += "<div title=\"") += title) += "\">\n";
    put_story(from_.of(which));
    text_ += "</div>\n";
}

// Paragraphs of a table follow each other in the story and are told by their row. At the first one
// the whole table is written, and the index moves to its last paragraph, from which the loop steps
// on.
void writer::put_story(const story& written) {
    for (std::size_t number = 0; number < written.size(); ++number) {
        if (!written[number]->row) {
            put_paragraph(*written[number]);
            continue;
        }
        const paragraphs table = table_around(written, number);
        put_table(written, table);
        number = table.end - 1;
    }
}

void writer::put_table(const story& in, const paragraphs& table) {
    // Taken from all rows before the first is written, since the colspan of a cell depends on
    // edges in rows further down.
    const std::vector<std::int32_t> edges = edges_of(in, table);
    text_ += "<table cellspacing=\"0\" cellpadding=\"0\" style=\"margin-left:" +
             points(in[table.begin]->row->left) + "\">\n";
    for (std::size_t number = table.begin; number < table.end;) {
        const paragraphs row = row_around(in, number);
        const bool is_heading = in[number]->row->is_heading;
        if (is_heading) text_ += "<thead>";
        put_row(in, row, table.end, edges);
        if (is_heading) text_ += "</thead>\n";
        number = row.end;
    }
    text_ += "</table>\n";
}

// `table_end` is needed to look below the row for cells that join this one. The row's own cells
// are placed by adding up widths from its left edge, in the same way as edges_of does, so each
// edge is found exactly in `edges`.
void writer::put_row(const story& in, const paragraphs& row, std::size_t table_end,
                     const std::vector<std::int32_t>& edges) {
    const table_row& its = *in[row.begin]->row;
    const auto column = [&](std::int32_t edge) {
        return std::lower_bound(edges.begin(), edges.end(), edge) - edges.begin();
    };
    std::int32_t edge = its.left;
    text_ += "<tr>\n";
    for (std::size_t number = row.begin; number < row.end;) {
        const paragraphs cell = cell_around(in, number);
        const table_cell& look = its.cells[in[number]->cell];
        // `left` gets the old edge, and `edge` moves on to the right side of the cell. This and
        // the step to the next cell must come before joined cells are skipped, or the cells after
        // them would be placed too far left.
        const std::int32_t left = std::exchange(edge, edge + look.width);
        number = cell.end;
        if (look.joins_above) continue;
        std::size_t rows = 1;
        // Goes down row by row while a cell that joins the one above starts at the same edge. With
        // two such rows below, `rows` ends at 3. The joined cells themselves write nothing, as the
        // rowspan takes their place.
        for (std::size_t below = row.end; below < table_end && is_joined_at(*in[below]->row, left); ++rows)
            below = row_around(in, below).end;
        text_ += "<td";
        if (rows > 1) text_ += " rowspan=\"" + std::to_string(rows) + '"';
        // Counts the columns between the two edges. With the edges 0, 100, 150 and 300, a cell
        // from 100 to 300 lies between the indexes 1 and 3 and gets a colspan of 2.
        if (const auto columns = column(edge) - column(left); columns > 1)
            text_ += " colspan=\"" + std::to_string(columns) + '"';
        // In CSS the width leaves out the padding, while the width of a cell in the story includes
        // it. reader::widths_of adds both sides again when it reads the file. A cell narrower than
        // its padding gets 0, as a negative width would be invalid.
        text_ += " style=\"width:" + points(std::max(look.width - 2 * its.padding, 0)) +
                 ";padding:" + points(its.space) + ' ' + points(its.padding) + ';';
        // HTML centres the text of a cell vertically by default, so just the other two places are
        // written.
        if (look.text == table_cell::place::top) text_ += "vertical-align:top;";
        if (look.text == table_cell::place::bottom) text_ += "vertical-align:bottom;";
        if (!look.ground.clear()) text_ += "background:" + shown(look.ground) + ';';
        text_ += style_of(look.left, "left") + style_of(look.top, "top") + style_of(look.right, "right") +
                 style_of(look.bottom, "bottom") + "\">\n";
        for (std::size_t each = cell.begin; each < cell.end; ++each) put_paragraph(*in[each]);
        text_ += "</td>\n";
    }
    text_ += "</tr>\n";
}

// Needs at least one run even if the text is empty, since the format of the last run gives an
// empty paragraph its height through the added line break.
void writer::put_paragraph(const paragraph& written) {
    text_ += written.format.right_to_left ? "<p dir=\"rtl\" style=\"" : "<p style=\"";
    text_ += style_of(written.format);
    if (has_more_blanks(written.text)) text_ += "white-space:pre-wrap;";
    text_ += "\">";
    // `at` is the end of what has been written. The fields must be sorted and must not overlap:
    // with 10 units of text and a field from 3 to 6, the parts are 0 to 3, 3 to 6 inside the
    // field's element, and 6 to 10.
    std::size_t at = 0;
    for (const field& each : written.fields) {
        put_part(written, at, each.begin);
        text_ += "<span data-field=\"" + escaped(each.name) + "\">";
        put_part(written, each.begin, each.end);
        text_ += "</span>";
        at = each.end;
    }
    put_part(written, at, written.text.size());
    // HTML ignores a line end before the end of the paragraph, so another one is added.
    if (written.text.empty() || written.text.back() == line_end) put_run("<br>", written.runs.back().format);
    text_ += "</p>\n";
}

void writer::put_part(const paragraph& of, std::size_t begin, std::size_t end) {
    for_runs(of, begin, end, [&](const text_format& format, std::u16string_view text) {
        if (!format.inset) return put_run(lines_of(text), format);
        // Each unit of such a run stands for one inset, so a run of two units writes the picture
        // twice.
        for (std::size_t unit = 0; unit < text.size(); ++unit) put_run(shown(*format.inset), format);
    });
}

// `inner` is already HTML and is not escaped again; callers pass text through lines_of first.
void writer::put_run(const std::string& inner, const text_format& with) {
    text_ += "<span style=\"";
    if (!with.face.text().empty()) text_ += "font-family:'" + escaped(with.face.text()) + "';";
    text_ += "font-size:" + points(with.size) + ';';
    if (!with.colour.clear()) text_ += "color:" + shown(with.colour) + ';';
    if (!with.ground.clear()) text_ += "background:" + shown(with.ground) + ';';
    text_ += "\">";
    std::string end;
    const auto mark = [&](bool is_set, const std::string& element) {
        if (!is_set) return;
        text_ += '<' + element + '>';
        // Closing tags are put in front of the earlier ones, so elements close in the reverse
        // order of opening: for bold and italic text, the italic one closes first.
        end = "</" + element + '>' + end;
    };
    mark(with.bold, "b");
    mark(with.italic, "i");
    mark(with.underlined, "u");
    mark(with.struck, "s");
    mark(with.raised == raising::superscript, "sup");
    mark(with.raised == raising::subscript, "sub");
    text_ += inner + end + "</span>";
}

}  // namespace

std::string write_html(const contents& from) { return writer(from).write(); }

}  // namespace rich_text

// Writes RTF as office programs expect it: plain ASCII, and the whole format with each run.
#include <algorithm>
#include <map>
#include <utility>

#include "../fieldcodes.h"
#include "../formats.h"
#include "../letters.h"
#include "../picturefiles.h"
#include "richtext/document/tables.h"

namespace rich_text {

namespace {

// Rounds to the nearest twip, with halves away from zero, so a length and its negative give the
// same size.
std::int32_t twips(std::int32_t units) {
    return (units + (units < 0 ? -units_per_twip : units_per_twip) / 2) / units_per_twip;
}

const char* leader_word(char16_t leader) {
    switch (leader) {
        case u'.': return "\\tldot";
        case u'·': return "\\tlmdot";
        case u'-': return "\\tlhyph";
        case u'_': return "\\tlul";
        case u'=': return "\\tleq";
        default: return "";
    }
}

// Writes the text before the tables that RTF wants in front of it, since fonts and colours get
// their numbers when the text first uses them. A writer serves for one call of write: text_,
// fonts_ and colours_ aren't cleared after it. It keeps a reference, so the contents must outlive
// it.
class writer {
  public:
    writer(const contents& from, extent what) : from_(from), what_(what) {}

    std::string write();

  private:
    void number(const char* word, std::int32_t value) { (text_ += word) += std::to_string(value); }
    // Leaves out 0, to which \pard and \trowd have reset the value already.
    void length(const char* word, std::int32_t units) {
        if (units) number(word, twips(units));
    }
    std::int32_t font(const face_name& face) { return place(fonts_, std::u16string(face.text())); }
    std::int32_t colour(draw::colour which) {
        // Number 0 is the automatic colour, an empty entry at the head of the colour table. Places
        // start at 0, so the first colour used becomes 1.
        return which.clear() ? 0 : place(colours_, which.number()) + 1;
    }
    template <class Key>
    static std::int32_t place(std::map<Key, std::int32_t>& in, const Key& key) {
        // An existing key keeps its place. The size is read before the insertion, so places run
        // from 0 without gaps.
        return in.try_emplace(key, static_cast<std::int32_t>(in.size())).first->second;
    }

    void put_page();
    void put_band(band which, const char* word);
    void put_story(const story& written, extent what);
    void put_row(const story& in, std::size_t paragraph);
    void put_border(const char* word, const border& written);
    void put_paragraph(const paragraph& written);
    void put_format(const paragraph_format& written);
    void put_format(const text_format& written);
    void put_part(const paragraph& of, std::size_t begin, std::size_t end);
    void put_inset(const inset& shown);
    void put_picture(const inset& shown);
    void put_letters(std::u16string_view text);
    void put_tables();  // fonts and colours, collected while the text was written

    const contents& from_;
    const extent what_;
    std::string text_;
    bool has_scripts_ = false;  // whether the paragraph has complex or Asian letters
    std::map<std::u16string, std::int32_t> fonts_;
    std::map<std::uint32_t, std::int32_t> colours_;
};

std::string writer::write() {
    if (what_ == extent::document) put_page();
    put_story(from_.of(band::body), what_);
    // Takes the text out, so that put_tables can use the same helpers on an empty text_. The last
    // brace closes the group that put_tables opens.
    const std::string text = std::exchange(text_, {});
    put_tables();
    return text_ + text + "}";
}

void writer::put_tables() {
    // The map is sorted by name, but the table has to follow the numbers already written in the
    // text.
    std::vector<std::u16string_view> fonts(fonts_.size());
    for (const auto& [name, place] : fonts_) fonts[place] = name;
    text_ += "{\\rtf1\\ansi\\ansicpg1252\\deff0\n{\\fonttbl";
    for (std::size_t each = 0; each < fonts.size(); ++each) {
        number("{\\f", static_cast<std::int32_t>(each));
        text_ += "\\fnil\\fcharset0 ";
        put_letters(fonts[each]);
        text_ += ";}";
    }
    std::vector<std::uint32_t> colours(colours_.size());
    for (const auto& [number, place] : colours_) colours[place] = number;
    text_ += "}\n{\\colortbl;";
    for (const std::uint32_t each : colours) {
        const draw::colour its = draw::colour::of_number(each);
        number("\\red", its.red);
        number("\\green", its.green);
        number("\\blue", its.blue);
        text_ += ';';
    }
    text_ += "}\n";
}

void writer::put_page() {
    const page_setup& page = from_.page;
    if (page.has_size) {
        number("\\paperw", twips(page.width));
        number("\\paperh", twips(page.height));
    }
    // Margins are written even when they are 0, since RTF has other defaults for them.
    for (const auto& [word, units] :
         {std::pair("\\margl", page.left), std::pair("\\margr", page.right), std::pair("\\margt", page.top),
          std::pair("\\margb", page.bottom), std::pair("\\headery", page.header),
          std::pair("\\footery", page.footer)})
        number(word, twips(units));
    if (page.first_differs) text_ += "\\titlepg";
    text_ += '\n';
    put_band(band::header, "{\\header");
    put_band(band::footer, "{\\footer");
    put_band(band::first_header, "{\\headerf");
    put_band(band::first_footer, "{\\footerf");
}

void writer::put_band(band which, const char* word) {
    if (is_empty(from_.of(which))) return;
    text_ += word;
    put_story(from_.of(which), extent::document);
    text_ += "}\n";
}

// Paragraphs of a row share one table_row, so a change of the pointer marks where a row begins or
// ends, and two rows that look alike stay apart. A cell ends with \cell in place of \par.
void writer::put_story(const story& written, extent what) {
    for (std::size_t number = 0; number < written.size(); ++number) {
        const paragraph& each = *written[number];
        const paragraph* next = number + 1 < written.size() ? written[number + 1].get() : nullptr;
        const bool begins_row = each.row && (!number || written[number - 1]->row != each.row);
        const bool ends_row = each.row && (!next || next->row != each.row);
        if (begins_row) put_row(written, number);
        put_paragraph(each);
        // The last paragraph of a piece gets no \par, which would be read back as one more, empty
        // paragraph.
        if (each.row && (ends_row || next->cell != each.cell))
            text_ += "\\cell";
        else if (next || what == extent::document)
            text_ += "\\par";
        if (ends_row) text_ += "\\row";
        text_ += '\n';
    }
}

void writer::put_row(const story& in, std::size_t paragraph) {
    const table_row& row = *in[paragraph]->row;
    const std::size_t end = row_around(in, paragraph).end;
    const table_row* below = end < in.size() ? in[end]->row.get() : nullptr;
    text_ += "\\trowd";
    length("\\trgaph", row.padding);
    for (const char* side : {"t", "b"})
        if (row.space)
            text_ += std::string("\\trpaddf") + side + "3\\trpadd" + side + std::to_string(twips(row.space));
    length("\\trleft", row.left);
    length("\\trrh", row.height);
    if (row.is_heading) text_ += "\\trhdr";
    std::int32_t edge = row.left;
    for (const table_cell& each : row.cells) {
        // Here edge is still the left edge of the cell. If a cell of the row below joins upwards
        // at this edge, this cell is the first of the merged ones and has to say so.
        if (each.joins_above)
            text_ += "\\clvmrg";
        else if (below && is_joined_at(*below, edge))
            text_ += "\\clvmgf";
        put_border("\\clbrdrl", each.left);
        put_border("\\clbrdrt", each.top);
        put_border("\\clbrdrr", each.right);
        put_border("\\clbrdrb", each.bottom);
        if (!each.ground.clear()) number("\\clcbpat", colour(each.ground));
        if (each.text == table_cell::place::middle) text_ += "\\clvertalc";
        if (each.text == table_cell::place::bottom) text_ += "\\clvertalb";
        // Ends the definition of the cell, so the words above come first. The exact widths are
        // added up and each edge is rounded by itself, so rounding errors don't grow along the
        // row.
        number("\\cellx", twips(edge += each.width));
    }
}

void writer::put_border(const char* word, const border& written) {
    if (!written.width) return;
    text_ += word;
    // The style comes first: \brdrw in the reader changes a border that already has a width from
    // its style.
    text_ += "\\brdrs";
    // A border thinner than half a twip would otherwise be written as 0 and vanish.
    number("\\brdrw", std::max(twips(written.width), 1));
    number("\\brdrcf", colour(written.colour));
}

void writer::put_paragraph(const paragraph& written) {
    text_ += "\\pard";
    if (written.row) text_ += "\\intbl";
    put_format(written.format);
    // put_format looks at this for each run, so it must be known before the first one. Other
    // paragraphs are spared the words for more scripts.
    has_scripts_ = std::any_of(written.text.begin(), written.text.end(), [](char16_t each) {
        return script_of(each) == script::complex || script_of(each) == script::asian;
    });
    std::size_t at = 0;
    // Writes the text before the field, then the field's text as its result. As at moves to the
    // end of each field, fields must be in order and must not overlap.
    for (const field& each : written.fields) {
        put_part(written, at, each.begin);
        text_ += "{\\field{\\*\\fldinst MERGEFIELD ";
        put_letters(quoted_field_name(each.name));
        text_ += "}{\\fldrslt";
        // An empty field has no run that could carry its format.
        if (each.begin == each.end) put_format(each.format);
        put_part(written, each.begin, each.end);
        text_ += "}}";
        at = each.end;
    }
    put_part(written, at, written.text.size());
    // An empty paragraph has no text for put_part, so its first run gives the format and thus the
    // height of the empty line. Such a run must exist.
    if (written.text.empty()) put_format(written.runs.front().format);
}

void writer::put_part(const paragraph& of, std::size_t begin, std::size_t end) {
    for_runs(of, begin, end, [&](const text_format& format, std::u16string_view text) {
        // Raised text gets a group of its own: otherwise office programs take it for a note's number, and
        // lose what follows.
        const bool is_raised = format.raised != raising::none;
        if (is_raised) text_ += '{';
        put_format(format);
        if (format.inset) {
            // Equal insets side by side can share a run, in which each unit of the text stands for
            // one of them.
            for (std::size_t unit = 0; unit < text.size(); ++unit) put_inset(*format.inset);
        } else {
            // This space ends the last control word and isn't part of the text.
            text_ += ' ';
            put_letters(text);
        }
        if (is_raised) text_ += '}';
    });
}

void writer::put_format(const paragraph_format& written) {
    // Indexed by the value of alignment, so the order must match. The first needs no word after
    // \pard.
    constexpr const char* alignments[] = {"", "\\qc", "\\qr", "\\qj"};
    text_ += alignments[static_cast<std::size_t>(written.alignment)];
    length("\\li", written.left_indent);
    length("\\ri", written.right_indent);
    length("\\fi", written.first_indent);
    length("\\sb", written.space_before);
    length("\\sa", written.space_after);
    const line_spacing& spacing = written.spacing;
    if (spacing.is == line_spacing::kind::percent) {
        // \sl counts 240 for a single line, so 150 percent becomes \sl360. 100 percent is what
        // \pard gives anyway.
        if (spacing.amount != 100) number("\\sl", (spacing.amount * 240 + 50) / 100), text_ += "\\slmult1";
    } else {
        // Negative means exactly this height, positive at least this height. 0 would mean the
        // default spacing, hence the minimum of one twip.
        const std::int32_t height = std::max(twips(spacing.amount), 1);
        number("\\sl", spacing.is == line_spacing::kind::exact ? -height : height);
        text_ += "\\slmult0";
    }
    for (const tab_stop& each : written.tabs) {
        constexpr const char* kinds[] = {"", "\\tqc", "\\tqr", "\\tqdec"};
        text_ += kinds[static_cast<std::size_t>(each.is)];
        text_ += leader_word(each.leader);
        number("\\tx", twips(each.place));
    }
    if (written.begins_page) text_ += "\\pagebb";
    if (written.stays_with_next) text_ += "\\keepn";
    if (written.right_to_left) text_ += "\\rtlpar";
}

void writer::put_format(const text_format& written) {
    // Rounds to half points: 10.5 points become \fs21.
    const std::int32_t face = font(written.face),
                       size = (written.size * 2 + units_per_point / 2) / units_per_point;
    // Resets the format, so just what differs from the defaults has to follow.
    text_ += "\\plain";
    // RTF keeps font, size and style of complex and Asian letters apart. They get the same values
    // here, and \ltrch\loch then goes back to western letters.
    for (const char* script : {"\\rtlch", "\\dbch"}) {
        if (!has_scripts_) break;
        text_ += script;
        number("\\af", face);
        number("\\afs", size);
        if (written.bold) text_ += "\\ab";
        if (written.italic) text_ += "\\ai";
    }
    if (has_scripts_) text_ += "\\ltrch\\loch";
    number("\\f", face);
    number("\\fs", size);
    if (written.bold) text_ += "\\b";
    if (written.italic) text_ += "\\i";
    if (written.underlined) text_ += "\\ul";
    if (written.struck) text_ += "\\strike";
    if (written.raised == raising::superscript) text_ += "\\super";
    if (written.raised == raising::subscript) text_ += "\\sub";
    if (!written.colour.clear()) number("\\cf", colour(written.colour));
    if (!written.ground.clear()) number("\\chcbpat", colour(written.ground));
}

void writer::put_inset(const inset& shown) {
    switch (shown.is) {
        case inset::kind::picture: return put_picture(shown);
        case inset::kind::page_number: text_ += "{\\field{\\*\\fldinst PAGE}{\\fldrslt 1}}"; return;
        case inset::kind::page_count: text_ += "{\\field{\\*\\fldinst NUMPAGES}{\\fldrslt 1}}"; return;
    }
}

void writer::put_picture(const inset& shown) {
    std::string_view bytes = shown.bytes.view();
    // Must live as long as bytes, which is a view of it after a conversion.
    std::string converted;
    text_ += "{\\pict";
    switch (kind_of_picture(bytes)) {
        case picture_kind::png: text_ += "\\pngblip"; break;
        case picture_kind::jpeg: text_ += "\\jpegblip"; break;
        case picture_kind::enhanced_metafile: text_ += "\\emfblip"; break;
        case picture_kind::metafile:
            text_ += "\\wmetafile8";
            bytes = metafile_without_header(bytes);
            break;
        default: text_ += "\\pngblip"; bytes = converted = png_of_picture(bytes);
    }
    number("\\picwgoal", twips(shown.width));
    number("\\pichgoal", twips(shown.height));
    text_ += '\n';
    constexpr std::size_t in_a_line = 64;
    for (std::size_t place = 0; place < bytes.size(); ++place) {
        constexpr char digits[] = "0123456789abcdef";
        // Unsigned, as a negative char would give an index outside digits. The byte 0xE4 becomes
        // "e4".
        const unsigned char each = bytes[place];
        (text_ += digits[each >> 4]) += digits[each & 15];
        if (place % in_a_line == in_a_line - 1) text_ += '\n';
    }
    text_ += '}';
}

// Words such as \tab end with a space, or a letter behind them would become part of the word;
// symbols such as \~ need none.
void writer::put_letters(std::u16string_view text) {
    for (const char16_t each : text) {
        switch (each) {
            case u'\\': text_ += "\\\\"; break;
            case u'{': text_ += "\\{"; break;
            case u'}': text_ += "\\}"; break;
            case u'\t': text_ += "\\tab "; break;
            case line_end: text_ += "\\line "; break;
            case u'\xA0': text_ += "\\~"; break;
            case u'\xAD': text_ += "\\-"; break;
            case u'\x2011': text_ += "\\_"; break;
            default:
                if (each >= u' ' && each < 0x7F)
                    text_ += static_cast<char>(each);
                else
                    number("\\u", static_cast<std::int16_t>(each)), text_ += '?';
        }
    }
}

}  // namespace

std::string write_rtf(const contents& from, extent what) { return writer(from, what).write(); }

}  // namespace rich_text

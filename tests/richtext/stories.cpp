/*
 * Turns stories into compact strings, so that tests can compare whole documents at once. Contents
 * are described band by band, a band paragraph by paragraph, and a paragraph unit by unit, each
 * level calling the shown() of the level below. Default formats give no marks, so plain text reads
 * as itself. The functions share no state.
 */
#include "stories.h"

#include "win/utf8.h"

namespace tests {

namespace {

using namespace rich_text;

// The marks come in a fixed order, so equal formats give equal strings; the paragraph's
// description relies on that to notice a change of format. A size other than 1200 follows the
// letters behind a space, or stands alone if there are none.
std::string shown(const text_format& of) {
    std::string marks;
    if (of.bold) marks += 'b';
    if (of.italic) marks += 'i';
    if (of.underlined) marks += 'u';
    if (of.struck) marks += 's';
    if (of.raised == raising::superscript) marks += '^';
    if (of.raised == raising::subscript) marks += '_';
    if (!of.colour.clear()) marks += '#' + std::to_string(of.colour.number());
    if (!of.ground.clear()) marks += '@' + std::to_string(of.ground.number());
    if (of.size != 1200)
        marks += (marks.empty() ? "" : " ") + std::to_string(of.size / units_per_point) + "pt";
    return marks;
}

std::string shown(const paragraph_format& of) {
    // Indexed by the number of the alignment, so the order must match that of the enumeration.
    constexpr const char* alignments[] = {"", "centre ", "right ", "justified "};
    std::string marks = alignments[static_cast<std::size_t>(of.alignment)];
    // Zero is the default and leaves no mark; the space at the end separates this mark from the
    // next.
    const auto add = [&](const char* name, std::int32_t value) {
        if (value) marks += name + std::to_string(value) + ' ';
    };
    add("left ", of.left_indent);
    add("right ", of.right_indent);
    add("first ", of.first_indent);
    add("before ", of.space_before);
    add("after ", of.space_after);
    if (of.spacing != line_spacing{})
        marks += "lines " + std::to_string(static_cast<int>(of.spacing.is)) + ':' +
                 std::to_string(of.spacing.amount) + ' ';
    // The leader stands right behind the letter of the kind, with a space in its place when there
    // is none: "tab 3600l  tab 7200r." has two spaces after the l, one for the leader and one as
    // separator.
    for (const tab_stop& each : of.tabs)
        marks += "tab " + std::to_string(each.place) + "lcrd"[static_cast<int>(each.is)] +
                 static_cast<char>(each.leader ? each.leader : ' ') + ' ';
    if (of.begins_page) marks += "page ";
    if (of.stays_with_next) marks += "stays ";
    if (of.right_to_left) marks += "rtl ";
    // Drops the last separator. The check is needed because pop_back() on an empty string is
    // undefined.
    if (!marks.empty()) marks.pop_back();
    return marks;
}

// Needs a unit inside the text. An inset is described in place of the character that carries it,
// so it is tested first.
std::string letters(const paragraph& of, std::size_t unit) {
    const text_format& format = format_of(of, unit);
    if (format.inset && format.inset->is == inset::kind::page_number) return "<page>";
    if (format.inset && format.inset->is == inset::kind::page_count) return "<pages>";
    if (format.inset)
        return "<picture " + std::to_string(format.inset->width) + 'x' +
               std::to_string(format.inset->height) + ">";
    const char16_t each = of.text[unit];
    if (each == line_end) return "/";
    if (each == u'\t') return "~";
    // Both halves of a surrogate pair are written with the second one.
    if (each >= 0xD800 && each < 0xDC00) return "";
    // With 😀 in units 3 and 4, unit 3 gives nothing and unit 4 converts the two units from 3 on. A
    // second half at the very start has nothing before it and is converted alone.
    const bool is_second = each >= 0xDC00 && each < 0xE000 && unit > 0;
    return win::to_utf8(std::u16string_view(of.text).substr(unit - is_second, 1 + is_second));
}

}  // namespace

// The loop runs one step past the last letter, so that fields which end or stand there are
// described too.
std::string shown(const paragraph& of) {
    std::string text = shown(of.format);
    if (!text.empty()) text = '[' + text + ']';
    std::string marks;
    for (std::size_t unit = 0; unit <= of.text.size(); ++unit) {
        // Ends are written before beginnings, so neighbouring fields give "}{" and do not look
        // nested. Empty fields are left to the next loop.
        for (const field& each : of.fields)
            if (each.end == unit && each.begin < unit) text += '}';
        for (const field& each : of.fields) {
            if (each.begin != unit) continue;
            text += '{' + win::to_utf8(each.name) + ':';
            // An empty field has no letters to show its format, so the marks follow the colon: a
            // bold one reads "{a:b}".
            if (each.end == unit) text += shown(each.format) + '}';
        }
        if (unit == of.text.size()) break;
        // Marks are written only where they change, and "<>" tells of the return to the default
        // format, as in "<b>x<bu>y<>z".
        const std::string next = shown(format_of(of, unit));
        if (next != marks) text += '<' + next + '>';
        marks = next;
        text += letters(of, unit);
    }
    return text;
}

std::string shown(const story& of) {
    std::string text;
    for (std::size_t number = 0; number < of.size(); ++number) {
        const paragraph& each = *of[number];
        text += shown(each);
        const paragraph* next = number + 1 < of.size() ? of[number + 1].get() : nullptr;
        // Rows are compared by identity, not by content. A paragraph in a row must have one after
        // it, which fault_of in stories.h demands of a document by refusing a table at its end.
        if (each.row && next->row != each.row)
            text += "||";
        else if (each.row && next->cell != each.cell)
            text += '|';
        else if (next)
            text += "¶";
    }
    return text;
}

std::string shown(const contents& of) {
    std::string text;
    for (const band each : all_bands) {
        std::string story = shown(of.of(each));
        // The sign ¶ takes two bytes in UTF-8, hence the 2.
        for (std::size_t at = 0; (at = story.find("¶", at)) != story.npos;) story.replace(at, 2, "\n");
        // The closing line is written for an empty band too, so each band keeps its place in the
        // expected file.
        text += story + "\n--\n";
    }
    return text;
}

}  // namespace tests

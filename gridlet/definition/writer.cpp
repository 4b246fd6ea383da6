// Writes definitions and descriptions of their parts. Computed fields are written before the bands, which
// only name them, so that all fields keep their numbers wherever they are shown.
#include <algorithm>

#include "definition.h"
#include "shr/textview.h"

namespace gridlet {

namespace {

std::u16string in_quotes(std::u16string_view text) {
    std::u16string made = u"\"";
    for (const char16_t unit : text) {
        constexpr std::u16string_view escaped = u"\"~\n\r\t", letters = u"\"~nrt";
        const std::size_t place = escaped.find(unit);
        if (place != escaped.npos) made += u'~';
        made += place == escaped.npos ? unit : letters[place];
    }
    return made += u'"';
}

// Puts an expression that ends with one of these words into parentheses: the reader would otherwise take the
// property behind it for the name of a function.
std::u16string apart(std::u16string_view expression) {
    for (const std::u16string_view word : {u"post", u"dynamic", u"event"})
        if (expression.size() >= word.size() &&
            same_name(expression.substr(expression.size() - word.size()), word))
            return u"(" + std::u16string(expression) + u")";
    return std::u16string(expression);
}

// Writes either the properties for things in a band, or all others.
void write_properties(std::u16string& line, const element& of, bool in_band) {
    for (const auto& [each, value] : of.set) {
        const property_row& row = row_of(each);
        if (((row.of & kinds::shown) == kinds::shown) != in_band || each == property::band) continue;
        if (each == property::value || (each == property::text && of.kind & kinds::drawn)) continue;
        (line += u' ') += row.name;
        if (row.takes == property_value::yes_or_no && value == u"yes") continue;
        const bool is_expression = row.takes == property_value::expression;
        (line += u' ') += row.takes == property_value::text ? in_quotes(value)
                          : is_expression                   ? apart(value)
                                                            : value;
    }
}

// Returns the beginning of the element's line, before its properties.
std::u16string head_of(const element& of) {
    if (of.kind == kinds::whole) return of.name;
    std::u16string head =
        of.kind & (kinds::column | kinds::document) ? name_of(of.type) : std::u16string(word_of(of.kind));
    (head += u' ') += of.name;
    if (!of[property::value].empty()) (head += u" = ") += apart(of[property::value]);
    if (of.kind & kinds::drawn && of.set.contains(property::text))
        (head += u' ') += in_quotes(of[property::text]);
    return head;
}

std::u16string whole_line_of(const element& of) {
    std::u16string line = head_of(of);
    write_properties(line, of, false);
    write_properties(line, of, true);
    return line;
}

void write_select(std::u16string& text, const definition& given) {
    text += u"retrieve";
    for (const argument& each : given.arguments) {
        text += &each == &given.arguments.front() ? u" (" : u", ";
        text += name_of(each.type) + u" " + each.name + (each.is_array ? u"[]" : u"");
    }
    if (!given.arguments.empty()) text += u')';
    text += u"\n    " + given.select + u";\nend retrieve\n";
}

void write_band(std::u16string& text, const definition& given, const band& each) {
    text += u"\n" + each.name();
    if (each.height) text += u" " + shr::digits(each.height);
    if (!each.background.empty()) text += u" background " + each.background;
    text += u'\n';
    for (const std::size_t place : each.shown) {
        const element& shown = given.elements[place];
        std::u16string line = shown.kind & kinds::drawn ? head_of(shown) : shown.name;
        if (shown.kind & kinds::drawn) write_properties(line, shown, false);
        write_properties(line, shown, true);
        text += u"    " + line + u"\n";
    }
    text += u"end " + each.kind + u"\n";
}

}  // namespace

std::u16string write(const definition& given) {
    std::u16string text;
    if (!given.whole.set.empty()) text += whole_line_of(given.whole) + u"\n";
    if (!given.table.empty()) text += u"update " + given.table + u"\n";
    if (!given.select.empty()) write_select(text, given);
    text += text.empty() ? u"" : u"\n";
    for (const element& each : given.elements) {
        if (each.kind & kinds::drawn) continue;
        std::u16string line = head_of(each);
        write_properties(line, each, false);
        if (!each.set.contains(property::band)) write_properties(line, each, true);
        text += line + u"\n";
    }
    for (const std::u16string& each : given.groups) text += u"group " + each + u"\n";
    if (const auto& cross = given.crosstab)
        text += u"crosstab " + cross->row + u" by " + cross->column + u" " + cross->expression + u"\n";
    for (const band& each : given.bands) write_band(text, given, each);
    if (!given.document.empty()) text += u"\ndocument\n" + given.document + u"\nend document\n";
    return text;
}

std::optional<std::u16string> describe(const definition& given, std::u16string_view what) {
    constexpr std::u16string_view blanks = u" \t";
    what.remove_prefix(std::min(what.find_first_not_of(blanks), what.size()));
    const std::u16string_view name = what.substr(0, what.find_first_of(blanks));
    what.remove_prefix(name.size());
    what.remove_prefix(std::min(what.find_first_not_of(blanks), what.size()));
    what = what.substr(0, what.find_last_not_of(blanks) + 1);
    const bool is_whole = same_name(name, u"gridlet");
    if (what.empty() && same_name(name, u"definition")) return write(given);
    const element* found = is_whole ? &given.whole : given.find(name);
    if (!found) return {};
    if (what.empty()) return whole_line_of(*found);
    if (is_whole && same_name(what, u"select")) return given.select;
    if (is_whole && same_name(what, u"table")) return given.table;
    if (is_whole && same_name(what, u"document")) return given.document;
    if (found->kind & (kinds::column | kinds::document) && same_name(what, u"type"))
        return name_of(found->type);
    const property_row* row = find_property(shr::folded(what), found->kind);
    if (!row) return {};
    return std::u16string((*found)[row->property]);
}

}  // namespace gridlet

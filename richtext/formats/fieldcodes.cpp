#include "fieldcodes.h"

#include <algorithm>

#include "richtext/document/fields.h"
#include "storybuilder.h"

namespace rich_text {

namespace {

bool is_blank(char16_t unit) { return unit <= u' '; }

void skip_blanks(std::u16string_view& from) {
    from.remove_prefix(std::find_if_not(from.begin(), from.end(), is_blank) - from.begin());
}

// Returns the next word, or the next text in quotes, where \ escapes quotes and itself.
std::u16string take_word(std::u16string_view& from) {
    skip_blanks(from);
    const bool is_quoted = from.starts_with(u'"');
    if (is_quoted) from.remove_prefix(1);
    std::u16string word;
    while (!from.empty() && (is_quoted ? from.front() != u'"' : !is_blank(from.front()))) {
        if (is_quoted && from.front() == u'\\' && from.size() > 1) from.remove_prefix(1);
        word += from.front();
        from.remove_prefix(1);
    }
    if (is_quoted && !from.empty()) from.remove_prefix(1);
    return word;
}

// Without quotes, the name ends before a switch such as \*.
std::u16string take_name(std::u16string_view from) {
    skip_blanks(from);
    if (from.starts_with(u'"')) return take_word(from);
    from = from.substr(0, from.find(u'\\'));
    while (!from.empty() && is_blank(from.back())) from.remove_suffix(1);
    return std::u16string(from);
}

}  // namespace

field_code read_field_code(std::u16string_view code, std::u16string_view form_name) {
    const std::u16string type = take_word(code);
    const auto is = [&](std::u16string_view name) { return is_same_name(type, name); };
    field_code read;
    if (is(u"PAGE")) read.number = inset_of_number(inset::kind::page_number);
    if (is(u"NUMPAGES")) read.number = inset_of_number(inset::kind::page_count);
    if (is(u"MERGEFIELD")) read.name = take_name(code);
    if (is(u"FORMTEXT")) read.name = form_name;
    // A macro button shows a text, which the user clicks to type there. It follows the macro's name.
    if (is(u"MACROBUTTON") && !take_word(code).empty())
        read.text = code.substr(std::min<std::size_t>(1, code.size()));
    return read;
}

std::u16string quoted_field_name(std::u16string_view name) {
    if (name.find_first_of(u" \"\\") == name.npos) return std::u16string(name);
    std::u16string made = u"\"";
    for (const char16_t each : name) {
        if (each == u'"' || each == u'\\') made += u'\\';
        made += each;
    }
    return made += u'"';
}

}  // namespace rich_text

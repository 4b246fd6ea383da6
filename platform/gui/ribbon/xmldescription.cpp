// Descriptions as XML: types are elements, values are attributes.
#include <string>

#include "gui/ribbon/description.h"
#include "shr/textview.h"
#include "win/utf8.h"

namespace gui::ribbon {

namespace {

// Whether no XML text can have this character.
bool is_unwritable(char32_t character) {
    return (character < U' ' && character != U'\n' && character != U'\t' && character != U'\r') ||
           (character >= 0xD800 && character < 0xE000) || character == 0xFFFE || character == 0xFFFF;
}

// Line ends and tabs that stand as they are become blanks when they are read.
void append_value(std::u16string& to, std::u16string_view text, bool only_ascii) {
    for (char32_t character : win::characters(text)) {
        if (is_unwritable(character)) character = 0xFFFD;
        if (character < U' ' || character == U'&' || character == U'<' || character == U'"' ||
            (only_ascii && character >= 0x80))
            to += u"&#" + shr::digits(character) + u";";
        else
            to += win::units({&character, 1});
    }
}

void write(std::u16string& to, const element& from, bool only_ascii, std::size_t depth) {
    to.append(depth * 2, u' ');
    to += u'<' + from.type;
    for (const element::value& each : from.values) {
        to += u' ' + each.name + u"=\"";
        append_value(to, each.text, only_ascii);
        to += u'"';
    }
    to += from.below.empty() ? u"/>\n" : u">\n";
    for (const element& each : from.below) write(to, each, only_ascii, depth + 1);
    if (from.below.empty()) return;
    to.append(depth * 2, u' ');
    to += u"</" + from.type + u">\n";
}

element element_of(const shr::xml::reader& from) {
    element made{win::from_utf8(from.name()), {}, {}};
    for (const auto& [name, value] : from.attributes())
        made.values.push_back({win::from_utf8(name), win::from_utf8(value)});
    return made;
}

// Reads what lies below the last element. Returns false when the text ends before that does.
bool read_below(shr::xml::reader& from, element& to, int depth) {
    for (;;) switch (from.next()) {
            case shr::xml::piece::element: {
                element next = element_of(from);
                if (!read_below(from, next, depth + 1)) return false;
                if (depth < deepest_element) to.below.push_back(std::move(next));
                break;
            }
            case shr::xml::piece::element_end: return true;
            case shr::xml::piece::text: break;
            default: return false;
        }
}

}  // namespace

std::string write_xml(const element& root, shr::encoding how) {
    std::u16string text;
    write(text, root, how == shr::encoding::ansi, 0);
    std::string bytes;
    return shr::encode(how, text, bytes) ? bytes : std::string();
}

std::optional<element> read_xml(std::string_view bytes, shr::xml::encoding of) {
    shr::xml::reader given(bytes, shr::xml::type_name::refused, of);
    if (given.next() != shr::xml::piece::element) return std::nullopt;
    element root = element_of(given);
    const bool is_good =
        root.type == root_type && read_below(given, root, 0) && given.next() == shr::xml::piece::end;
    return is_good ? std::optional(std::move(root)) : std::nullopt;
}

}  // namespace gui::ribbon

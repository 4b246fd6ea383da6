// Writes the attributes, events and functions of all visible classes into docs/controls.md, behind the line
// with the marker.
//
//     make_controls_page FOLDER-OF-DECLARATIONS PAGE
//     make_controls_page FOLDER-OF-DECLARATIONS PAGE check      fails when that would change the page
#include <deque>
#include <map>
#include <sstream>

#include "files.h"
#include "numbers.h"
#include "pagecalls.h"

using namespace classes;
using namespace std::string_literals;

namespace {

constexpr std::string_view marker =
    "<!-- What follows is made of runtime/classes by: build release controls_page -->\n";

bool is_seen(const numbered_class* each) {
    while (each && each->declared->name != u"graphicobject") each = each->ancestor;
    return each;
}

// Whether programs use only descendants of the class, never the class itself.
bool is_abstract(const numbered_class& each) {
    constexpr std::u16string_view abstract[] = {u"graphicobject", u"windowbase", u"dragobject",
                                                u"drawingobject", u"structure"};
    return std::ranges::count(abstract, std::u16string_view(each.declared->name));
}

bool is_for_people(const field& each) {
    return !each.is_hidden && !each.is_private && !each.name.starts_with(u"unused");
}

// Returns the value as a program would write it.
std::string value_of(const std::u16string& type, const std::u16string& value) {
    if (type == u"string") return "\"" + narrow(value) + "\"";
    return value.starts_with(u"0x") ? std::to_string(std::stoll(narrow(value), nullptr, 0)) : narrow(value);
}

// Leaves out `kept_`, which marks the field for the initial value of an attribute.
std::u16string_view shown_name(const field& each) {
    constexpr std::u16string_view kept = u"kept_";
    return std::u16string_view(each.name).substr(each.name.starts_with(kept) ? kept.size() : 0);
}

std::string text_of(const field& each) {
    return narrow(std::u16string(shown_name(each))) + (each.type.is_array ? "[]" : "") +
           (each.initial ? " = " + value_of(each.type.name, *each.initial) : "");
}

constexpr std::size_t widest = 100;

// Writes several fields of one type on a line. A field with a note has a line of its own.
void write_fields(std::ostream& out, const std::vector<const member*>& fields) {
    std::vector<std::u16string> types;
    for (const member* each : fields)
        if (const auto& type = std::get<field>(each->fact).type.name; !std::ranges::count(types, type))
            types.push_back(type);
    for (const std::u16string& type : types) {
        {
            lines_of_one lines(out, narrow(type), widest);
            for (const member* each : fields)
                if (const auto& one = std::get<field>(each->fact);
                    one.type.name == type && each->note.empty())
                    lines.add(text_of(one));
        }
        for (const member* each : fields) {
            const auto& one = std::get<field>(each->fact);
            if (one.type.name != type || each->note.empty()) continue;
            std::string line = narrow(type) + " " + text_of(one);
            line.resize(std::max<std::size_t>(line.size() + 1, 40), ' ');
            out << "    " << line << "// " << each->note << "\n";
        }
    }
}

// Returns the attributes that functions read and write, other than the given ones, as if they were fields.
std::deque<member> other_attributes(const class_declaration& declared,
                                    const std::vector<const member*>& given) {
    std::deque<member> found;
    for (const member& one : declared.members) {
        auto* own = std::get_if<attribute>(&one.fact);
        if (!own) continue;
        const bool is_given = std::ranges::any_of(given, [&](const member* shown) {
            return shown_name(std::get<field>(shown->fact)) == own->name;
        });
        if (!is_given) found.push_back({one.where, field{.name = own->name, .type = own->type}, one.note});
    }
    return found;
}

void write_class(std::ostream& out, const numbered_class& each, const page_calls& calls) {
    const class_declaration& declared = *each.declared;
    out << "\n## " << narrow(declared.name) << "\n\n";
    std::vector<const member*> fields;
    bool has_font = false;
    std::string begins;
    for (const member& one : declared.members) {
        if (auto* value = std::get_if<initial_value>(&one.fact))
            begins +=
                (begins.empty() ? "" : ", ") + narrow(value->field) + " = " + value_of(u"", value->value);
        auto* own = std::get_if<field>(&one.fact);
        if (!own || !is_for_people(*own)) continue;
        one.group == u"font" ? void(has_font = true) : fields.push_back(&one);
    }
    const std::deque<member> others = other_attributes(declared, fields);
    for (const member& one : others) fields.push_back(&one);

    std::string intro = has_font ? "It has a font. " : "";
    if (!is_abstract(*each.ancestor)) intro += "It has all that `" + narrow(declared.ancestor) + "` has. ";
    if (each.ancestor->declared->name == u"dragobject") intro += calls.told_as_missing(declared);
    if (!intro.empty()) out << intro.substr(0, intro.size() - 1) << "\n\n";
    if (!begins.empty()) out << "    " << begins << "\n";
    write_fields(out, fields);
    calls.write(out, declared);
}

std::vector<const member*> fields_of(const declarations& all, std::u16string_view name) {
    std::vector<const member*> fields;
    auto take = [&](const std::vector<member>& members) {
        for (const member& each : members)
            if (auto* one = std::get_if<field>(&each.fact); one && is_for_people(*one))
                fields.push_back(&each);
    };
    for (const class_declaration& each : all.classes)
        if (each.name == name) take(each.members);
    for (const member_group& each : all.groups)
        if (each.name == name) take(each.members);
    return fields;
}

std::string page(const declarations& all, const std::vector<std::unique_ptr<numbered_class>>& numbered,
                 const page_calls& calls) {
    std::ostringstream out;
    const std::pair<const char*, const char16_t*> common[] = {
        {"Everything that people see", u"graphicobject"},
        {"Everything that has a place", u"windowbase"},
        {"Controls and user objects", u"dragobject"},
        {"Lines and shapes", u"drawingobject"},
        {"Fonts", u"font"}};
    for (const auto& [title, name] : common) {
        out << "\n## " << title << "\n\n";
        write_fields(out, fields_of(all, name));
        for (const class_declaration& each : all.classes) {
            if (each.name == name) calls.write(out, each);
            if (name == u"dragobject"s && each.name == u"commandbutton") calls.write_events(out, each, true);
        }
    }
    std::map<std::u16string, const numbered_class*> sorted;
    for (const auto& each : numbered)
        if (is_seen(each.get()) && !is_abstract(*each)) sorted[each->declared->name] = each.get();
    for (const auto& [name, each] : sorted) write_class(out, *each, calls);
    std::string text = out.str();
    out << "\n## Structures\n";
    for (const auto& each : numbered)
        if (each->ancestor && each->ancestor->declared->name == u"structure" &&
            names_type(text, narrow(each->declared->name)))
            write_class(out, *each, calls);
    text = out.str();
    out << "\n## Items of enumerations\n\n";
    write_enumerations(out, all, text);
    return out.str();
}

}  // namespace

int main(int count, char** arguments) {
    declarations all = read_system_types(arguments[1]);
    const auto numbered = number_classes(all);
    if (int failure = report_mistakes(all, arguments[1])) return failure;
    const std::string before = read_file(arguments[2]);
    const std::size_t end = before.find(marker);
    if (end == before.npos) {
        std::fprintf(stderr, "%s lacks the line %s", arguments[2], marker.data());
        return 1;
    }
    const std::string text = before.substr(0, end + marker.size()) + page(all, numbered, page_calls(all));
    if (count > 3) {
        if (text != before)
            std::fprintf(stderr, "%s is out of date: build release controls_page\n", arguments[2]);
        return text != before;
    }
    std::ofstream(arguments[2], std::ios::binary) << text;
    return 0;
}

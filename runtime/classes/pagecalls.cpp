#include "pagecalls.h"

#include <algorithm>

namespace classes {

namespace {

constexpr std::u16string_view common_events[] = {u"constructor", u"destructor", u"getfocus",  u"losefocus",
                                                 u"rbuttondown", u"other",      u"dragenter", u"dragwithin",
                                                 u"dragleave",   u"dragdrop"};
std::string text_of(const argument& each) {
    std::string text;
    if (each.mode == pass_reference) text = "ref ";
    if (each.mode == pass_readonly) text = "readonly ";
    for (const type_choice& type : each.types)
        text += (&type == &each.types[0] ? "" : "|") + narrow(type.name);
    if (each.mode == pass_variable) return text + " ...";
    if (!each.name.empty()) text += " " + narrow(each.name);
    return text + (each.types[0].is_array ? "[]" : "");
}

// Puts brackets around the arguments that a call may leave out.
std::string text_of(const std::vector<argument>& arguments) {
    std::string text, closing;
    for (const argument& each : arguments) {
        if (each.call_may_end_before) {
            text += text.empty() ? "[" : " [";
            closing += "]";
        }
        if (&each != &arguments[0]) text += ", ";
        text += text_of(each);
    }
    return "(" + text + closing + ")";
}

template <typename Fact>
std::vector<const Fact*> all_of(const class_declaration& declared) {
    std::vector<const Fact*> found;
    for (const member& each : declared.members)
        if (auto* fact = std::get_if<Fact>(&each.fact); fact && !each.note.starts_with("always"))
            found.push_back(fact);  // leaves out what always returns the same
    return found;
}

}  // namespace

std::optional<std::string> page_calls::text_of_event(const event& each) const {
    const std::string name = narrow(each.name);
    if (each.shape) return name + text_of(each.shape->arguments);
    auto known = std::ranges::find(all_.events, each.token, &system_event::name);
    if (known == all_.events.end() || known->is_never_raised) return std::nullopt;
    return known->arguments.empty() ? name : name + " " + text_of(known->arguments);
}

// Whether all controls share the event. Drag events of lists have an argument more, for the item.
bool page_calls::is_common(const event& each) const {
    if (!std::ranges::count(common_events, each.name)) return false;
    const auto known = std::ranges::find(all_.events, each.token, &system_event::name);
    return known == all_.events.end() || known->arguments.size() < 2 || each.name == u"rbuttondown" ||
           each.name == u"other";
}

void page_calls::write_events(std::ostream& out, const class_declaration& declared, bool common) const {
    lines_of_one lines(out, "event");
    for (const event* each : all_of<event>(declared))
        if (is_common(*each) == common)
            if (auto text = text_of_event(*each)) lines.add(*text);
}

std::string page_calls::told_as_missing(const class_declaration& declared) const {
    std::string names;
    for (const std::u16string_view name : common_events)
        if (std::ranges::none_of(all_of<event>(declared),
                                 [&](const event* each) { return each->name == name; }))
            names += (names.empty() ? "`" : ", `") + narrow(std::u16string(name)) + "`";
    return names.empty() ? "" : "It lacks these events that others have: " + names + ". ";
}

void page_calls::write(std::ostream& out, const class_declaration& declared) const {
    write_events(out, declared, false);
    std::vector<const function*> functions = all_of<function>(declared);
    while (!functions.empty()) {
        const std::u16string result = functions[0]->shape.result.name;
        lines_of_one lines(out, result == u"void" ? "subroutine" : "function " + narrow(result));
        std::erase_if(functions, [&](const function* each) {
            if (each->shape.result.name != result) return false;
            lines.add(narrow(each->name) + " " + text_of(each->shape.arguments));
            return true;
        });
    }
}

// Finds the type at the start of a line with fields, and in front of arguments.
bool names_type(std::string_view page, const std::string& name) {
    for (std::size_t at = 0; (at = page.find(name, at)) != page.npos; at += name.size()) {
        const std::size_t begin = page.rfind('\n', at) + 1;
        const std::string_view before = page.substr(begin, at - begin),
                               behind = page.substr(at + name.size());
        const auto open = std::ranges::count(before, '(') - std::ranges::count(before, ')');
        if (before == "    " && behind.starts_with(' ')) return true;
        const bool begins = before.ends_with("(") || before.ends_with(", ") || before.ends_with("[") ||
                            before.ends_with("ref ");
        if (open > 0 && begins && std::string_view(" ,)").find(behind[0]) != behind.npos) return true;
    }
    return false;
}

void write_enumerations(std::ostream& out, const declarations& all, std::string_view page) {
    for (const enumeration& each : all.enumerations) {
        if (!names_type(page, narrow(each.name))) continue;
        lines_of_one line(out, narrow(each.name) + ":");
        for (const enumeration::item& item : each.items) line.add(narrow(item.name));
    }
}

}  // namespace classes

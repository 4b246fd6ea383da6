#include "tables.h"

#include <algorithm>
#include <map>
#include <set>
#include <sstream>

namespace classes {

namespace {

bool is_seen(const numbered_class& each) {
    if (each.declared->name == u"application") return true;
    for (const numbered_class* level = &each; level; level = level->ancestor)
        if (level->declared->name == u"graphicobject") return true;
    return false;
}

// Returns the facts of one kind about a class, those of its ancestors first.
template <typename Fact>
std::vector<std::pair<const Fact*, const source_line*>> facts_of(const numbered_class& of) {
    std::vector<std::pair<const Fact*, const source_line*>> all;
    if (of.ancestor) all = facts_of<Fact>(*of.ancestor);
    for (const member& each : of.declared->members)
        if (auto* fact = std::get_if<Fact>(&each.fact)) all.push_back({fact, &each.where});
    return all;
}

class table_writer {
  public:
    table_writer(declarations& all, const numbered_classes& numbered) : all_(all), numbered_(numbered) {}

    std::string run() {
        write_messages();
        write_event_names();
        write_kinds();
        write_classes();
        return out_.str();
    }

  private:
    void write_messages() {
        out_ << "constexpr code_row message_rows[] = {\n";
        for (const system_event& each : all_.events)
            if (!each.message.empty()) write_code(each.message, each.name);
        out_ << "};\n";
    }

    void write_code(const std::string& number, const std::u16string& event) {
        out_ << "    {" << number << ", " << narrow(event) << "},\n";
    }

    // The item eventNAME stands for the event NAME of whatever class.
    void write_event_names() {
        constexpr std::u16string_view prefix = u"event";
        std::map<int, std::string> names;
        for (const enumeration& each : all_.enumerations)
            if (each.name == u"trigevent")
                for (const enumeration::item& item : each.items)
                    names[item.value] = narrow(item.name.substr(prefix.size()));
        out_ << "constexpr named_value events_by_value[] = {\n";
        for (const auto& [value, name] : names) out_ << "    {" << value << ", u\"" << name << "\"},\n";
        out_ << "};\n";
    }

    void write_kinds() {
        out_ << "constexpr code_row code_rows[] = {\n";
        std::ostringstream rows;
        std::size_t count = 0;
        for (const control_kind& each : all_.kinds) {
            rows << "    {" << count << ", " << each.codes.size() << ", " << each.messages.size();
            for (const char* ending :
                 {"dragenter", "dragwithin", "dragleave", "dragdrop", "setfocus", "killfocus"})
                rows << ", " << code_for(each, ending);
            rows << "},  // " << narrow(each.name) << "\n";
            for (const std::vector<control_kind::row>& list : {each.codes, each.messages})
                for (const control_kind::row& row : list) {
                    check_event(row);
                    write_code(row.number, row.event);
                    ++count;
                }
        }
        out_ << "};\nconstexpr kind_row kind_rows[] = {\n" << rows.str() << "};\n";
    }

    // Returns the code that the runtime sends for an event. Codes with a name come from the control itself.
    static std::string code_for(const control_kind& kind, std::string_view ending) {
        for (const control_kind::row& each : kind.codes)
            if (narrow(each.event).ends_with(ending) && std::isdigit(each.number[0])) return each.number;
        return "control_kind::no_code";
    }

    void check_event(const control_kind::row& row) {
        auto is_it = [&](const system_event& each) { return each.name == row.event; };
        if (std::ranges::none_of(all_.events, is_it))
            all_.mistakes.push_back(row.where.with("there is no such system event"));
    }

    void write_classes() {
        std::ostringstream styles, attributes, classes;
        std::size_t style_count = 0, attribute_count = 0;
        out_ << "constexpr std::uint32_t style_bits[] = {\n";
        for (const auto& each : numbered_) {
            if (!is_seen(*each)) continue;
            const std::size_t first_style = style_count, first_attribute = attribute_count;
            for (const auto& [field, where] : facts_of<classes::field>(*each)) {
                attributes << "    attribute::" << (field->is_hidden ? "none_" : identifier(field->name))
                           << ",\n";
                ++attribute_count;
                for (const style_rule& rule : field->styles) {
                    write_style(styles, *field, rule);
                    ++style_count;
                }
            }
            const auto controls = facts_of<control>(*each);
            const control made = controls.empty() ? control{} : *controls.back().first;
            classes << "    {" << *each->declared->id << ", "
                    << (made.name.empty() ? "nullptr" : "u\"" + made.name + "\"") << ", " << made.styles[0]
                    << ", " << made.styles[1] << ", " << made.styles[2] << ", " << kind_of(*each) << ", "
                    << first_style << ", " << style_count - first_style << ", " << first_attribute << ", "
                    << attribute_count - first_attribute << "},  // " << narrow(each->declared->name) << "\n";
        }
        out_ << "};\nconstexpr style_row style_rows[] = {\n"
             << styles.str() << "};\nconstexpr attribute attribute_rows[] = {\n"
             << attributes.str() << "};\nconstexpr class_row class_rows[] = {\n"
             << classes.str() << "};\n";
    }

    void write_style(std::ostream& styles, const field& of, const style_rule& rule) {
        styles << "    {" << *of.number << ", style_word::" << rule.word << ", " << rule.is_of_truth << ", "
               << bit_count_ << ", " << rule.bits.size() << "},\n";
        for (const std::string& each : rule.bits) out_ << "    " << each << ",\n";
        bit_count_ += rule.bits.size();
    }

    // Returns the index of the class's kind of control, or -1.
    std::ptrdiff_t kind_of(const numbered_class& of) {
        const auto uses = facts_of<use_of_kind>(of);
        if (uses.empty()) return check_events(of, nullptr), -1;
        const auto& [use, where] = uses.back();
        auto found = std::ranges::find(all_.kinds, use->kind, &control_kind::name);
        if (found == all_.kinds.end()) {
            all_.mistakes.push_back(where->with("there is no such kind of controls"));
            return -1;
        }
        check_events(of, &*found);
        return found - all_.kinds.begin();
    }

    // Reports declared events that nothing raises.
    void check_events(const numbered_class& of, const control_kind* kind) {
        for (const member& each : of.declared->members) {
            auto* declared = std::get_if<event>(&each.fact);
            if (!declared || declared->token.empty()) continue;
            auto known = std::ranges::find(all_.events, declared->token, &system_event::name);
            if (known == all_.events.end()) continue;  // reported when the class gets its slots
            auto is_it = [&](const control_kind::row& row) { return row.event == declared->token; };
            bool happens = known->is_fired || known->is_never_raised || !known->message.empty() ||
                           (kind && (std::ranges::any_of(kind->codes, is_it) ||
                                     std::ranges::any_of(kind->messages, is_it)));
            if (!happens) all_.mistakes.push_back(each.where.with("nothing raises this event"));
        }
    }

    declarations& all_;
    const numbered_classes& numbered_;
    std::ostringstream out_;
    std::size_t bit_count_ = 0;
};

}  // namespace

std::string identifier(std::u16string_view text) {
    static const std::set<std::string> taken{
        "alignas",   "alignof",   "and",       "asm",      "auto",     "bitand",   "bitor",   "bool",
        "break",     "case",      "catch",     "char",     "class",    "compl",    "concept", "const",
        "consteval", "constexpr", "constinit", "continue", "decltype", "default",  "delete",  "do",
        "double",    "else",      "enum",      "explicit", "export",   "extern",   "false",   "float",
        "for",       "friend",    "goto",      "if",       "inline",   "int",      "long",    "mutable",
        "namespace", "new",       "noexcept",  "not",      "nullptr",  "operator", "or",      "private",
        "protected", "public",    "register",  "requires", "return",   "short",    "signed",  "sizeof",
        "static",    "struct",    "switch",    "template", "this",     "throw",    "true",    "try",
        "typedef",   "typeid",    "typename",  "union",    "unsigned", "using",    "virtual", "void",
        "volatile",  "while",     "xor"};
    std::string plain = narrow(text);
    return taken.contains(plain) ? plain + "_" : plain;
}

std::string attribute_header(const numbered_classes& numbered) {
    std::set<std::string> names;
    for (const auto& each : numbered)
        if (is_seen(*each))
            for (const auto& [field, where] : facts_of<classes::field>(*each))
                if (!field->is_hidden) names.insert(identifier(field->name));
    std::ostringstream out;
    out << "// Made by the build of runtime/classes/*.txt: the names of all fields of what people see.\n"
           "#pragma once\n\n#include <cstdint>\n\nenum class attribute : std::uint16_t {\n";
    for (const std::string& each : names) out << "    " << each << ",\n";
    out << "    none_  // of a field without a use\n};\n";
    return out.str();
}

std::string class_tables(declarations& all, const numbered_classes& numbered) {
    return table_writer(all, numbered).run();
}

std::string subsystem_tables(const numbered_classes& numbered) {
    std::set<std::string> family_names, backing_names;
    std::ostringstream families, backings;
    for (const auto& each : numbered) {
        const std::string id = "    {system_type::" + identifier(each->declared->name) + "::id, ";
        if (const auto used = facts_of<use_of_family>(*each); !used.empty()) {
            family_names.insert(used.back().first->name);
            families << id << used.back().first->name << "},\n";
        }
        const auto behind = facts_of<use_of_backing>(*each);
        if (behind.empty()) continue;
        backings << id << "{";
        for (auto next = behind.rbegin(); next != behind.rend(); ++next) {
            backing_names.insert(next->first->name);
            backings << (next == behind.rbegin() ? "" : ", ") << "backing::" << next->first->name;
        }
        backings << "}},\n";
    }
    std::ostringstream out;
    for (const std::string& each : family_names) out << "const control_family& " << each << "();\n";
    out << "namespace backing {\n";
    for (const std::string& each : backing_names) out << "const object_backing& " << each << "();\n";
    out << "}  // namespace backing\nconstexpr family_row families[] = {\n"
        << families.str() << "};\nconstexpr backing_row backings[] = {\n"
        << backings.str() << "};\n";
    return out.str();
}

}  // namespace classes

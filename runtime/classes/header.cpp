// Writes what the sources of the runtime know of the system classes: systemtypes.h and systemtypes/, with a
// name for every number; systemevents.inc, with the tables of the system events; objectitems.inc, which tells
// the item of the enumeration "object" that stands for a class; classattributes.h and classtables.inc, behind
// classtables.h; subsystems.inc, behind subsystems.cpp; and gridlet.def, for include/gridlet.h.
//
//     make_type_header FOLDER-OF-DECLARATIONS FOLDER-FOR-THE-FILES FOLDER-FOR-GRIDLET.DEF
#include <map>
#include <set>
#include <sstream>

#include "files.h"
#include "operations.h"
#include "slots.h"
#include "tables.h"

using namespace classes;

namespace {

// Goes to the top of systemtypes.h only; the headers of the single class texts begin with the
// shorter text below.
constexpr char introduction[] =
    R"(// Made by the build of runtime/classes/*.txt. The numbers of system types, as in
//
//     system_type::window::id
//     system_type::window::field::title      inherited ones, too
//     system_type::window::slot::open        of events, and of functions that have one form
//     system_type::alignment::item::left
//     ovm_clicked                            system events
//
// A name that C++ has taken ends in an underscore. Sources include the headers of the class texts that they
// need, so that a new class compiles little again.
#pragma once

)";
constexpr char beginning[] = R"(// Made by the build of runtime/classes/*.txt; see systemtypes.h.
#pragma once

#include <cstdint>

)";

using constants = std::vector<std::pair<std::u16string, int>>;

// Writes an unnamed enumeration, so that the constants belong directly to the struct or namespace
// around it. Without constants it writes nothing, since an unnamed enumeration without items is no
// valid declaration.
void write_constants(std::ostream& out, const char* indent, const char* type, const constants& all) {
    if (all.empty()) return;
    out << indent << "enum : " << type << " {\n";
    for (const auto& [name, value] : all)
        out << indent << "    " << identifier(name) << " = " << value << ",\n";
    out << indent << "};\n";
}

// The struct derives from the struct of the same kind in the ancestor, which is how inherited
// names are found without being written again. It is written even when it has no constants,
// because descendants name it as their base.
void write_members(std::ostream& out, const numbered_class& from, const char* kind, const constants& all) {
    out << "    struct " << kind;
    if (from.ancestor) out << " : " << identifier(from.ancestor->declared->name) << "::" << kind;
    out << " {\n";
    write_constants(out, "        ", "std::uint16_t", all);
    out << "    };\n";
}

// Gives the class's own fields, without those that only fill gaps. The numbers must have been set
// by number_classes before, as they are read without a test.
constants fields_of(const numbered_class& from) {
    constants all;
    for (const member& each : from.declared->members)
        if (auto* one = std::get_if<field>(&each.fact); one && !one->is_hidden)
            all.push_back({one->name, *one->number});
    return all;
}

// Counts the forms of a name over all slots, inherited ones included, but returns own prototypes
// only. If the ancestor has f(long) and the class adds f(string), f has two forms and gets no
// constant here. If the class declares f(long) again, it takes the inherited slot, the count stays
// 1 and the constant is written.
constants slots_of(const numbered_class& from) {
    std::map<std::u16string, int> forms;
    for (const prototype* each : from.slots) ++forms[each->name];
    constants all;
    for (const prototype& each : from.prototypes)
        if (!each.is_hidden && forms[each.name] == 1) all.push_back({each.name, *each.slot});
    return all;
}

// A class counts as open when it or one of its ancestors is declared so.
bool is_open(const numbered_class* each) {
    for (; each; each = each->ancestor)
        if (each->declared->is_open) return true;
    return false;
}

// The rows refer to constants of the generated structs, so this table has to follow the includes
// of all class headers. Each open class needs a slot constant invokemethod, its own or an
// inherited one, or the generated header does not compile.
void write_open_classes(std::ostream& out, const std::vector<std::unique_ptr<numbered_class>>& numbered) {
    out << "// Classes that look members up while programs run, and what calls these "
           "(objmgr/openclasses.h).\n"
           "struct open_class {\n    std::uint16_t id, invokemethod;\n};\n"
           "inline constexpr open_class open_classes[] = {\n";
    for (const auto& each : numbered) {
        const std::string name = "system_type::" + identifier(each->declared->name);
        if (is_open(each.get())) out << "    {" << name << "::id, " << name << "::slot::invokemethod},\n";
    }
    out << "};\n\n";
}

// For keycode the struct keeps its id, but its item struct stays empty.
void write_enumeration(std::ostream& out, const enumeration& from) {
    constants items;
    // Native code has the keys by other names (gui/keys.h).
    if (from.name != u"keycode")
        for (const enumeration::item& item : from.items) items.push_back({item.name, item.value});
    out << "struct " << identifier(from.name) << " {\n    static constexpr std::uint16_t id = " << *from.id
        << ";\n    struct item {\n";
    write_constants(out, "        ", "std::int16_t", items);
    out << "    };\n};\n";
}

// The id is read without a test; check_types reports a class without one, and main stops at
// mistakes before it gets here.
void write_class(std::ostream& out, const numbered_class& from) {
    out << "struct " << identifier(from.declared->name)
        << " {\n    static constexpr std::uint16_t id = " << *from.declared->id << ";\n";
    write_members(out, from, "field", fields_of(from));
    write_members(out, from, "slot", slots_of(from));
    out << "};\n";
}

// Returns systemtypes/NAME.h for each NAME.txt by path, and systemtypes.h with all of them.
std::map<std::string, std::string> headers(const declarations& all,
                                           const std::vector<std::unique_ptr<numbered_class>>& numbered,
                                           const std::filesystem::path& folder) {
    struct part {
        std::set<std::string> needs;
        std::ostringstream types;
    };
    std::map<std::string, part> parts;  // by the name of the class text
    // Creates a part for each text, so that one without any types gets a header too.
    for (const std::filesystem::path& each : texts_in(folder)) parts[each.filename()];
    for (const enumeration& each : all.enumerations) write_enumeration(parts[each.where.file].types, each);
    // Ancestors come before descendants in `numbered`, so within one header a base struct is
    // complete before another derives from it.
    for (const auto& each : numbered) {
        part& own = parts[each->declared->where.file];
        if (each->ancestor) own.needs.insert(each->ancestor->declared->where.file);
        write_class(own.types, *each);
    }

    const auto path_of = [](const std::string& text) {
        return std::filesystem::path("systemtypes/" + text).replace_extension(".h").string();
    };
    std::map<std::string, std::string> written;
    std::ostringstream every;
    every << introduction;
    for (const auto& [name, own] : parts) {
        std::ostringstream out;
        out << beginning;
        // A class and its ancestor often stand in the same text, and a header need not include
        // itself.
        for (const std::string& each : own.needs)
            if (each != name) out << "#include \"" << path_of(each) << "\"\n";
        out << "\nnamespace system_type {\n\n" << own.types.str() << "\n}  // namespace system_type\n";
        written[path_of(name)] = out.str();
        every << "#include \"" << path_of(name) << "\"\n";
    }
    every << '\n';
    write_open_classes(every, numbered);
    written["systemtypes.h"] = every.str();

    // The name "-" marks a token without an event; it keeps its row in the event table but gets no
    // constant.
    constants tokens;
    for (const system_event& each : all.events)
        if (each.name != u"-") tokens.push_back({each.name, each.token});
    std::ostringstream events;
    write_constants(events, "", "std::uint16_t", tokens);
    // Appended behind the closed namespace, so the tokens are global names, unlike the types.
    written[path_of("events.txt")] += events.str();
    return written;
}

// Writes three tables: {name, number of arguments, index of the first one} by token, {type, by reference,
// name, source}, and {name, token} sorted by code units.
std::string event_tables(declarations& all) {
    // An argument type found among these names is written as the id of a system type, any other as
    // a constant type_NAME.
    std::set<std::u16string> types;
    for (const enumeration& each : all.enumerations) types.insert(each.name);
    for (const class_declaration& each : all.classes) types.insert(each.name);
    std::ostringstream events, arguments;
    std::size_t count = 0;
    for (const system_event& each : all.events) {
        // The rows carry no token and are found by position, so the distance from the first event
        // must equal the token.
        if (each.token != &each - all.events.data())
            all.mistakes.push_back("token " + std::to_string(each.token) + " is not in its place");
        std::string name = each.name == u"-" ? "nullptr" : "u\"" + narrow(each.name) + "\"";
        // `count` is still the sum of the arguments before this event. Events with 2, 0 and 3
        // arguments get the first indexes 0, 2 and 2.
        events << "    {" << name << ", " << each.arguments.size() << ", " << count << "},\n";
        count += each.arguments.size();
        for (const argument& one : each.arguments) {
            const std::u16string& type = one.types[0].name;
            std::string code =
                types.contains(type) ? "system_type::" + identifier(type) + "::id" : "type_" + narrow(type);
            arguments << "    {" << code << ", " << (one.mode == pass_reference ? "true" : "false") << ", u\""
                      << narrow(one.name) << "\", argument_source::" << one.source << "},\n";
        }
    }
    // The map sorts by char16_t values, which gives the order by code units that the third table
    // promises.
    std::map<std::u16string, int> sorted;
    for (const system_event& each : all.events)
        if (each.name != u"-") sorted.emplace(each.name, each.token);
    std::ostringstream names;
    for (const auto& [name, token] : sorted) names << "    {u\"" << narrow(name) << "\", " << token << "},\n";
    return "constexpr event_row events[] = {\n" + events.str() +
           "};\nconstexpr event_argument arguments[] = {\n" + arguments.str() +
           "};\nconstexpr named_event names[] = {\n" + names.str() + "};\n";
}

// Writes cases of a switch over class ids. The item of the class NAME, where it has one, is objectNAME.
std::string object_items(const declarations& all) {
    // Collects the items of "object" by name first; a class whose name with "object" in front is
    // not among them gets no case.
    std::map<std::u16string, int> items;
    for (const enumeration& each : all.enumerations)
        if (each.name == u"object")
            for (const enumeration::item& item : each.items) items.emplace(item.name, item.value);
    std::ostringstream cases;
    for (const class_declaration& each : all.classes)
        if (auto item = items.find(u"object" + each.name); item != items.end())
            cases << "case " << *each.id << ": return " << item->second << ";\n";
    return cases.str();
}

// An unchanged file keeps its time, so that nothing is compiled again.
void write_file(const std::filesystem::path& path, const std::string& text) {
    // A file that does not exist reads as empty text, so it differs from any text that is not
    // empty and gets written. The folder must exist already, as the stream does not create it.
    if (read_file(path) != text) std::ofstream(path, std::ios::binary) << text;
}

}  // namespace

// Expects all three folders as arguments. The texts are read and numbered first, then checked, and
// files are written only when there are no mistakes, so a failed run leaves the earlier output as
// it was.
int main(int, char** arguments) {
    std::filesystem::path folder = arguments[1], target = arguments[2], shared = arguments[3];
    declarations all = read_system_types(folder);
    // The numbered classes point into `all`, so `all.classes` must not grow or move from here on.
    auto numbered = number_classes(all);
    check_slots(all, numbered, read_file(folder / "slots.list"));
    // Built before the mistakes are reported, because event_tables adds some of its own.
    std::string tables = event_tables(all);
    std::string classes = class_tables(all, numbered);
    std::string subsystems = subsystem_tables(numbered);
    std::string gridlets = gridlet_list(all);
    if (int failure = report_mistakes(all, folder)) return failure;
    std::filesystem::create_directories(target / "systemtypes");
    // Headers and object items read ids and numbers without a test, so they are made only after
    // the report found nothing.
    for (const auto& [name, text] : headers(all, numbered, folder)) write_file(target / name, text);
    write_file(target / "systemevents.inc", tables);
    write_file(target / "objectitems.inc", object_items(all));
    write_file(target / "classattributes.h", attribute_header(numbered));
    write_file(target / "classtables.inc", classes);
    write_file(target / "subsystems.inc", subsystems);
    std::filesystem::create_directories(shared);
    write_file(shared / "gridlet.def", gridlets);
    return 0;
}

#include "operations.h"

#include <algorithm>
#include <map>
#include <set>
#include <sstream>

#include "tables.h"

namespace classes {

namespace {

constexpr char introduction[] =
    R"(// Made by the build of runtime/classes/*.txt. What scripts ask of a Gridlet, and the events of Gridlets:
//
//     OPERATION(exported function, name, type for scripts, type, (parameters))
//     EVENT(name, number)
)";

// Whether gridlet.def lists the function. Gridlets lack the others, or the runtime calls them in its own way.
bool is_of_engine(std::string_view exported) {
    constexpr std::string_view others[] = {"Ink",
                                           "HTMLAction",
                                           "SetWSObject",
                                           "GetItemString",
                                           "fnGenerateResultSet",
                                           "GetItemFormatted",
                                           "UnformattedString"};
    return std::ranges::none_of(others, [&](auto each) { return exported.find(each) != exported.npos; });
}

// Turns a name such as fngtGetSQLPreview into get_sql_preview.
std::string operation_name(std::string_view exported) {
    exported.remove_prefix(exported.starts_with("fngt") ? 4 : 2);
    const auto is_capital = [&](std::size_t at) { return exported[at] >= 'A' && exported[at] <= 'Z'; };
    std::string name;
    for (std::size_t i = 0; i < exported.size(); ++i) {
        const bool ends_capitals = i + 1 < exported.size() && !is_capital(i + 1);
        if (i && is_capital(i) && (!is_capital(i - 1) || ends_capitals)) name += '_';
        name += is_capital(i) ? static_cast<char>(exported[i] - 'A' + 'a') : exported[i];
    }
    return name;
}

// Returns the type in C++; empty for types that the list can't express.
std::string plain_type(const std::vector<type_choice>& types) {
    static const std::map<std::u16string, std::string> known{
        {u"int", "std::int32_t"},          {u"long", "std::int32_t"},        {u"boolean", "bool"},
        {u"string", "std::u16string"},     {u"gridletbuffer", "buffer"},     {u"itemstatus", "status"},
        {u"columnborder", "std::int32_t"}, {u"kernobject", "other_gridlet"}, {u"textstyle", "std::int32_t"},
        {u"alignment", "std::int32_t"}};
    if (types.size() == 2 && types[0].name == u"string" && types[1].name == u"int") return "column_place";
    auto found = known.find(types[0].name);
    return types.size() == 1 && !types[0].is_array && found != known.end() ? found->second : "";
}

std::string parameter_type(const argument& given, bool is_optional) {
    std::string type = plain_type(given.types);
    if (type.empty() || given.mode == pass_variable) return "";
    if (given.mode == pass_reference) return is_optional ? "" : type + "&";
    if (type == "std::u16string") type += "_view";
    return is_optional ? "std::optional<" + type + ">" : type;
}

std::string row_of(const function& from, const std::set<std::u16string>& enumerations) {
    const std::u16string& result = from.shape.result.name;
    std::string type = plain_type({from.shape.result});
    if (type.empty()) return "";
    if (enumerations.contains(result)) type = "std::int32_t";
    std::string row = "OPERATION(" + from.exported + ", " + operation_name(from.exported) + ", " +
                      (enumerations.contains(result) ? "system_type::" + narrow(result) + "::id"
                                                     : "type_" + narrow(result)) +
                      ", " + type;
    bool is_optional = false;
    std::string parameters;
    for (const argument& each : from.shape.arguments) {
        is_optional |= each.call_may_end_before;
        const std::string parameter = parameter_type(each, is_optional);
        if (parameter.empty()) return "";
        parameters += (parameters.empty() ? "" : ", ") + parameter;
    }
    return row + ", (" + parameters + "))\n";
}

}  // namespace

std::string gridlet_list(const declarations& all) {
    std::set<std::u16string> enumerations;
    for (const enumeration& each : all.enumerations) enumerations.insert(each.name);
    std::map<std::u16string, std::uint16_t> tokens;
    for (const system_event& each : all.events) tokens.emplace(each.name, each.token);
    const auto its_class = std::ranges::find(all.classes, u"gridlet", &class_declaration::name);
    std::ostringstream operations, events;
    std::map<std::string, int> forms;
    for (const member& each : its_class->members)
        if (auto* one = std::get_if<function>(&each.fact)) ++forms[one->exported];
    for (const member& each : its_class->members) {
        auto* called = std::get_if<function>(&each.fact);
        if (called && each.group == u"gridletfunctions" && forms[called->exported] == 1 &&
            is_of_engine(called->exported))
            operations << row_of(*called, enumerations);
        auto* happens = std::get_if<event>(&each.fact);
        if (happens && happens->token.starts_with(u"ovm_gt"))
            events << "EVENT(" << identifier(happens->name) << ", " << tokens[happens->token] << ")\n";
    }
    std::ostringstream out;
    out << introduction << "#ifdef OPERATION\n"
        << operations.str() << "#endif\n#ifdef EVENT\n"
        << events.str() << "#endif\n";
    return out.str();
}

}  // namespace classes

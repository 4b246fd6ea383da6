// Describes components in IDL. What can't be expressed there is named in a comment.
#include <algorithm>
#include <set>
#include <vector>

#include "../binding/exceptions.h"
#include "../binding/operations.h"
#include "../binding/values.h"
#include "appserver/server.h"
#include "members.h"
#include "objmgr/classes.h"
#include "objmgr/linker.h"
#include "objmgr/localsession.h"
#include "shr/textview.h"
#include "systemtypes/gridlet.h"
#include "systemtypes/remote.h"
#include "win/utf8.h"

namespace appserver {

using namespace objmgr;

namespace {

// The declarations that all components use.
constexpr char common[] = R"(module Rbx {
    exception OVUserException { string text; };
};
module SessionManager {
    interface _Factory { Object create() raises (::Rbx::OVUserException); };
    interface Session { Object lookup(in string name); };
    interface Manager { Session createSession(in string user, in string password); };
};
module TabularResults {
    typedef sequence<octet> Bytes;
    struct Moment { double day; double part; };
    struct Column {
        unsigned long flags;
        unsigned long length, precision;
        string name, label;
        long type;
        sequence<octet> bits, tinies;
        sequence<Bytes> decimals, binaries;
        sequence<string> texts;
        sequence<long> longs;
        sequence<short> shorts;
        sequence<double> doubles;
        sequence<float> floats;
        sequence<double> days, parts;
        sequence<Moment> moments;
        sequence<octet> nulls;
    };
    struct ResultSet { unsigned long rows; sequence<Column> columns; };
};
)";

constexpr std::string_view words[] = {
    "abstract", "any",       "attribute",  "boolean",     "case",      "char",   "component",
    "const",    "consumes",  "context",    "custom",      "default",   "double", "emits",
    "enum",     "eventtype", "exception",  "factory",     "false",     "finder", "fixed",
    "float",    "getraises", "home",       "import",      "in",        "inout",  "interface",
    "local",    "long",      "module",     "multiple",    "native",    "object", "octet",
    "oneway",   "out",       "primarykey", "private",     "provides",  "public", "publishes",
    "raises",   "readonly",  "sequence",   "setraises",   "short",     "string", "struct",
    "supports", "switch",    "true",       "truncatable", "typedef",   "typeid", "typeprefix",
    "union",    "unsigned",  "uses",       "valuebase",   "valuetype", "void",   "wchar",
    "wstring"};

// Returns the name as an identifier of IDL; empty when it can't be one.
std::string identifier(const std::string& name) {
    const auto is_letter = [](char each) { return (each | 0x20) >= 'a' && (each | 0x20) <= 'z'; };
    const bool is_one = !name.empty() && is_letter(name[0]) && std::ranges::all_of(name, [&](char each) {
        return is_letter(each) || each == '_' || (each >= '0' && each <= '9');
    });
    if (!is_one) return {};
    return std::ranges::find(words, win::to_utf8(shr::folded(win::from_utf8(name)))) == std::end(words)
               ? name
               : "_" + name;
}

// IDL does not distinguish case.
bool is_same(const std::string& a, const std::string& b) {
    return shr::same_name(win::from_utf8(a), win::from_utf8(b));
}

class idl_writer {
  public:
    idl_writer(COB_THIS* session, const std::string& application)
        : session_(session),
          application_(application),
          module_(identifier(application)),
          hosted_(hosted_classes(session)) {
        for (const char* const taken : {"CORBA", "Rbx", "SessionManager", "TabularResults"})
            if (is_same(module_, taken)) module_ += "_";
    }

    std::string write() {
        if (module_.empty()) return {};
        std::string interfaces, forward;
        for (const auto& [handle, name] : hosted_) {
            const std::string called = identifier(win::to_utf8(name));
            if (called.empty()) {
                interfaces += "    // " + win::to_utf8(name) + " has no form here\n";
                continue;
            }
            forward += "    interface " + called + ";\n" + id_of(called);
            interfaces += "    interface " + called + " {\n" +
                          members_of(*runtime_class_of(session_, handle), win::to_utf8(name)) + "    };\n";
        }
        return common + ("module " + module_) +
               " {\n"
               "    typedef sequence<octet> Decimal;  // the number as text, -12.50\n"
               "    typedef sequence<octet> Blob;\n"
               "    typedef double Date;  // the day since 1858-11-17\n"
               "    typedef double Time;  // the part of the day\n"
               "    struct DateTime { double day; double part; };\n" +
               forward + types_ + interfaces + "};\n";
    }

  private:
    std::string scoped(const std::string& name) const { return "::" + module_ + "::" + name; }
    // Returns a #pragma with the id that servers know, when the module has another name than the application.
    std::string id_of(const std::string& name) const {
        if (module_ == identifier(application_)) return {};
        const std::string plain = name.substr(name.starts_with('_'));
        return "#pragma ID " + plain + " \"IDL:" + application_ + "/" + plain + ":1.0\"\n";
    }
    // In C++, a member of an interface hides a type of the same name, so the type gets a second name.
    std::string visible(const std::string& type) {
        if (!type.starts_with(scoped(""))) return type;
        const std::string name = type.substr(scoped("").size());
        if (!members_.contains(shr::folded(win::from_utf8(name)))) return type;
        if (known_.insert(name + "_type").second) types_ += "    typedef " + type + " " + name + "_type;\n";
        return type + "_type";
    }

    // These functions return an empty text when the type can't be sent.
    std::string type_of(const declared_place& place) {
        if (!find_not_carried(session_, by_call(), place).empty()) return {};
        if (!place.is_array) return type_of_item(place);
        const std::string item = type_of_item(place);
        std::string name = item.substr(item.rfind(':') + 1), bounds;
        if (item.empty()) return {};
        std::ranges::replace(name, ' ', '_');
        name = name.substr(name.starts_with('_')) + "_list";
        for (const ob_array_bound& each : place.bounds) {
            const std::string extent = std::to_string(each.upper - each.lower + 1);
            if (each.lower < 0) return {};
            name += "_" + extent;
            bounds += "[" + extent + "]";
        }
        while (ob_get_local_session(session_)->getRuntimeClass(win::from_utf8(name).c_str())) name += "_";
        if (known_.insert(name).second)
            types_ += "    typedef " + (bounds.empty() ? "sequence<" + item + ">" : item) + " " + name +
                      bounds + ";\n";
        return scoped(name);
    }

    std::string type_of_item(const declared_place& place) {
        switch (place.type) {
            case type_void: return "void";
            case type_int: return "short";
            case type_uint: return "unsigned short";
            case type_long: return "long";
            case type_longptr:
            case type_ulong: return "unsigned long";
            case type_longlong: return "long long";
            case type_real: return "float";
            case type_double: return "double";
            case type_boolean: return "boolean";
            case type_byte: return "octet";
            case type_char: return "char";
            case type_string: return "string";
            case type_blob: return scoped("Blob");
            case type_decimal: return scoped("Decimal");
            case type_date: return scoped("Date");
            case type_time: return scoped("Time");
            case type_datetime: return scoped("DateTime");
        }
        return is_class_type(place.type) ? type_of_class(class_declared(session_, place.group, place.type))
                                         : std::string();
    }

    std::string type_of_class(ob_class_hndl declared) {
        using namespace system_type;
        if (declared == no_class_handle) return {};
        if (ob_is_class_enum(session_, declared)) return "long";
        switch (ob_get_system_class(session_, declared)) {
            case corbaunion::id: return {};
            case resultset::id:
            case adoresultset::id: return "::TabularResults::ResultSet";
            case resultsets::id:
                if (known_.insert("ResultSets").second)
                    types_ += "    typedef sequence<::TabularResults::ResultSet> ResultSets;\n";
                return scoped("ResultSets");
        }
        const OB_RUNTIME_CLASS* const its_class = runtime_class_of(session_, declared);
        if (!its_class) return {};
        if (obIsClassAutoinstantiate(session_, declared))
            return define("struct", *its_class, its_class->record->ext->first_user_field);
        const auto hosted = hosted_.find(declared);
        const std::string name = hosted == hosted_.end() ? "" : identifier(win::to_utf8(hosted->second));
        return name.empty() ? "Object" : scoped(name);
    }

    // Defines a struct or an exception, after the types of its members, and returns its name.
    std::string define(const std::string& kind, const OB_RUNTIME_CLASS& its_class, std::uint32_t first) {
        const std::string name = identifier(win::to_utf8(its_class.class_name));
        if (const auto found = defined_.find(name); found != defined_.end()) {
            if (begun_.empty() || begun_.back() != name) return found->second;
            if (known_.insert("struct " + name).second) types_ += "    struct " + name + ";\n";
            return scoped(name);
        }
        const auto former = std::tuple(types_, known_, defined_);
        defined_[name] = {};
        begun_.push_back(name);  // until the struct is complete, only its own members may have lists of it
        std::string members;
        bool is_whole = !name.empty();
        each_own_field(session_, its_class, [&](std::uint16_t number, const ob_field_info& field) {
            if (number < first) return;
            const std::string type = type_of(place_of_field(session_, field)),
                              called = identifier(win::to_utf8(field.name));
            is_whole = is_whole && !type.empty() && !called.empty();
            members += " " + type + " " + called + (called == name ? "_;" : ";");
        });
        begun_.pop_back();
        if (!is_whole || (members.empty() && kind == "struct")) {
            std::tie(types_, known_, defined_) = former;
            defined_[name] = {};
            return {};
        }
        types_ +=
            "    " + kind + " " + name + " {" + members + " };\n" + (kind == "exception" ? id_of(name) : "");
        return defined_[name] = scoped(name);
    }

    std::string members_of(const OB_RUNTIME_CLASS& its_class, const std::string& class_name) {
        const component_members known(session_, its_class);
        members_.clear();
        each_own_field(session_, its_class, [&](std::uint16_t, const ob_field_info& field) {
            members_.insert(shr::folded(field.name));
        });
        for (const auto& [slot, routine] : public_routines(session_, its_class))
            members_.insert(shr::folded(win::from_utf8(plain_operation_name(routine))));
        std::string text = "        void remove();  // the client needs it no more\n";
        const auto add = [&](const std::string& line, const std::string& name) {
            text += "        " + (line.empty() ? "// " + name + " has no form here" : line + ";") + "\n";
        };
        each_own_field(session_, its_class, [&](std::uint16_t, const ob_field_info& field) {
            if (!is_for_others(field) || field.read_access != access_public) return;
            const std::string name = win::to_utf8(field.name),
                              type = type_of(place_of_field(session_, field)), called = identifier(name);
            const bool is_taken = name == class_name || name == ending_operation;
            const char* const kind =
                field.write_access == access_public ? "attribute " : "readonly attribute ";
            add(type.empty() || called.empty() || is_taken ? "" : kind + visible(type) + " " + called, name);
        });
        for (const auto& [slot, routine] : public_routines(session_, its_class)) {
            const std::string plain = plain_operation_name(routine);
            const std::optional<member> found = known.find(plain);
            const bool is_plain = found && found->number == slot && plain != class_name &&
                                  !known.find("_get_" + plain) && !known.find("_set_" + plain);
            add(operation(routine, identifier(is_plain ? plain : operation_name(routine))), plain);
        }
        return text;
    }

    std::string operation(const ob_called_routine& routine, const std::string& name) {
        const ob_prototype& prototype = routine.prototype();
        const std::string result = type_of(declared_place::of_result(routine.group, prototype));
        if (name.empty() || result.empty()) return {};
        std::string text = visible(result) + " " + name + "(";
        const ob_prototype_argument* const arguments = arguments_of(routine.group, prototype);
        for (std::size_t i = 0; i < prototype.argument_count(); ++i) {
            const ob_prototype_argument& each = arguments[i];
            const std::string type = type_of(declared_place::of_parameter(routine.group, each));
            if (type.empty() || each.mode() == pass_variable) return {};
            const std::string called = identifier(win::to_utf8(parameter_name(routine.group, each)));
            text += (i ? ", " : "") +
                    std::string(each.mode() != pass_reference ? "in "
                                : is_out(routine, each)       ? "out "
                                                              : "inout ") +
                    visible(type) + " " + (called.empty() ? "value" + std::to_string(i + 1) : called);
        }
        return text + ") raises (::Rbx::OVUserException" + exceptions_of(routine) + ")";
    }

    // Runtime errors are left out, since they arrive as Rbx::OVUserException.
    std::string exceptions_of(const ob_called_routine& routine) {
        std::string text;
        for (const ob_class_hndl each : classes_thrown(session_, routine)) {
            const OB_RUNTIME_CLASS* const its_class = runtime_class_of(session_, each);
            if (!its_class || its_class->descends_from(system_type::runtimeerror::id)) continue;
            const std::string name =
                define("exception", *its_class, first_exception_member(session_, its_class));
            if (!name.empty()) text += ", " + name;
        }
        return text;
    }

    COB_THIS* const session_;
    const std::string application_;
    std::string module_;
    const std::map<ob_class_hndl, std::u16string> hosted_;
    std::string types_;
    std::set<std::string> known_;
    std::vector<std::string> begun_;
    std::set<std::u16string> members_;  // member names of the current interface
    std::map<std::string, std::string> defined_;
};

}  // namespace

std::string write_idl(COB_THIS* session, const std::string& application) {
    return idl_writer(session, application).write();
}

}  // namespace appserver

/*
 * Turns what a component tells of its type into lines to show, script text for them, and events
 * declared in a script class. Both members_of functions and declare_events get the description
 * through ask_for_description, which guards the calls into the component. members_in then sorts
 * the members into properties, events and functions, while declare passes an event to
 * ob_new_event. Names and types come from the same helpers in both, so the script text shown for
 * an event agrees with the event that is declared.
 */
#include "ole/classmembers.h"

#include <algorithm>

#include "automation/outsidecall.h"
#include "automation/typenames.h"
#include "automation/valuetypes.h"
#include "com/com.h"
#include "com/describedtype.h"
#include "com/registry.h"
#include "objmgr/prototypes.h"
#include "shr/dynlib.h"
#include "shr/textview.h"
#include "systemtypes/ole.h"
#include "win/module.h"

namespace ole {

namespace {

using com::class_kind, com::member;
using type_description = std::shared_ptr<const com::type_description>;

// The string with this id goes before event names that are taken, and before such parameter names
// too.
constexpr std::uint32_t prefix_of_events = 8042;
// Events that the control in the form has itself.
constexpr std::u16string_view own_events[] = {u"clicked",
                                              u"close",
                                              u"constructor",
                                              u"datachange",
                                              u"destructor",
                                              u"doubleclicked",
                                              u"dragdrop",
                                              u"dragenter",
                                              u"dragleave",
                                              u"dragwithin",
                                              u"error",
                                              u"getfocus",
                                              u"losefocus",
                                              u"other",
                                              u"rbuttondown",
                                              u"rename",
                                              u"save",
                                              u"viewchange",
                                              u"open",
                                              u"externalexception",
                                              u"propertychanged",
                                              u"propertyrequestedit"};
// Fields that a parameter of that name would hide.
constexpr std::u16string_view own_fields[] = {u"taborder",
                                              u"dragicon",
                                              u"dragauto",
                                              u"bringtotop",
                                              u"hscrollbar",
                                              u"vscrollbar",
                                              u"border",
                                              u"objecttype",
                                              u"control",
                                              u"pointer",
                                              u"classname",
                                              u"libraryname",
                                              u"style",
                                              u"unitsperline",
                                              u"linesperpage",
                                              u"unitspercolumn",
                                              u"columnsperpage",
                                              u"borderstyle",
                                              u"x",
                                              u"y",
                                              u"width",
                                              u"height",
                                              u"enabled",
                                              u"visible"};
// Members that every component has, and that are not for scripts.
constexpr std::u16string_view plumbing[] = {u"getidsofnames",  u"gettypeinfo", u"addref", u"gettypeinfocount",
                                            u"queryinterface", u"invoke",      u"release"};

bool is_among(std::span<const std::u16string_view> names, std::u16string_view name) {
    return std::ranges::any_of(names, [name](auto each) { return shr::same_name(each, name); });
}

// The compiler library is loaded at the first question and stays loaded. Without it or its
// function no word counts as reserved.
bool is_reserved(const std::u16string& word) {
    using question = std::uint32_t(const void* context, const char16_t* word);
    static const HMODULE compiler = shr_load_library(u"vazov190.dll");
    static const auto ask = reinterpret_cast<question*>(
        compiler ? shr_get_proc_address(compiler, "cm_is_word_reserved") : nullptr);
    return ask && ask(nullptr, word.c_str());
}

std::u16string declared(std::u16string name, bool is_taken) {
    if (is_taken || is_reserved(name)) name.insert(0, win::find_string(prefix_of_events));
    return name;
}

// Parameters that go both ways carry this flag too, so they also pass by reference.
bool is_variable(const com::parameter& each) { return each.flags & PARAMFLAG_FOUT; }

// The type with which a script declares an argument.
struct script_type {
    std::u16string_view name;
    bool is_array = false;
};
// Goes by the element type, without the flags for arrays and references. An array of VT_UI1
// becomes one blob and not an array, while a single VT_UI1 goes through the switch below. The name
// is a view that callers copy at once.
script_type type_in_script(const com::parameter& of) {
    const VARTYPE type = of.type & VT_TYPEMASK;
    if (of.type & VT_ARRAY) {
        if (type == VT_UI1) return {u"blob"};
        if (type == VT_UI8) return {u"longlong", true};  // larger values don't fit, but are rare
    }
    const bool is_array = of.type & VT_ARRAY;
    switch (const std::uint16_t arrives = automation::type_of_variable(type)) {
        case type_void: return {u"any", is_array};
        case type_int: return {u"int", is_array};
        case type_uint: return {u"uint", is_array};
        case type_ulong: return {u"ulong", is_array};
        case type_char: return {u"char", is_array};
        case system_type::oleobject::id: return {u"oleobject", is_array};
        default: return {ot_get_class_name(nullptr, nullptr, arrives), is_array};
    }
}

std::u16string type_name(VARTYPE type, std::uint16_t flags = 0) {
    // Only vt is set, which is enough for types that need nothing from the union, unlike VT_PTR or
    // VT_USERDEFINED.
    TYPEDESC told{};
    told.vt = type;
    return automation::type_name(nullptr, told, flags);
}

// Returns the parameter's name, or one such as "value2" when it has none.
std::u16string name_of(const member& of, std::size_t place) {
    const std::u16string& name = of.parameters[place].name;
    if (!name.empty()) return declared(name, is_among(own_fields, name));
    std::u16string made = u"value";
    // The number is the place among all parameters, not among the nameless: the third of three is
    // value3 even when the first two have names. A sole nameless parameter is just value.
    if (of.parameters.size() > 1) made += shr::digits(place + 1);
    return made;
}

// text gets a parameter's place and returns what to write for it. Two parameters give "(a, b)",
// none gives "()".
template <class Text>
std::u16string parameters_of(const member& of, Text text) {
    std::u16string all = u"(";
    for (std::size_t i = 0; i < of.parameters.size(); ++i) (all += i ? u", " : u"") += text(i);
    return all + u")";
}

// Shows the member as the library names it, without the prefix that a script may need. A type with
// no name leaves out the space as well.
std::u16string line_of(const member& of, bool is_property) {
    std::u16string line = type_name(of.type);
    if (!line.empty()) line += u' ';
    line += of.name;
    if (is_property) return line;
    return line + parameters_of(of, [&of](std::size_t place) {
               const com::parameter& each = of.parameters[place];
               const std::u16string type = type_name(each.type, each.flags);
               return each.name.empty() ? type : type + u' ' + each.name;
           });
}

// Used for the script text and for the declaration, so both have the same name.
std::u16string event_name(const member& of) { return declared(of.name, is_among(own_events, of.name)); }
// An event changed with an int array items that is passed by reference gives "event changed (ref
// int items[])".
std::u16string event_script(const member& of) {
    return u"event " + event_name(of) + u' ' + parameters_of(of, [&of](std::size_t place) {
               const com::parameter& each = of.parameters[place];
               std::u16string text = is_variable(each) ? u"ref " : u"";
               const script_type type = type_in_script(each);
               text.append(type.name).append(u" ") += name_of(of, place);
               return type.is_array ? text + u"[]" : text;
           });
}

// Interfaces may repeat a member, and the first one stays. The whole line is compared, so
// functions of one name with different parameter lists both remain.
void add(std::vector<shown_member>& to, shown_member what) {
    if (std::ranges::find(to, what.line, &shown_member::line) == to.end()) to.push_back(std::move(what));
}

// The value 2 with the name Large gives the line "enum 2 -- Large" and the script text 2.
std::vector<shown_member> values_of(const member& property) {
    std::vector<shown_member> lines;
    for (const com::named_value& each : property.choices) {
        const std::u16string number = shr::digits(each.value);
        lines.push_back({u"enum " + number + u" -- " + each.name, number});
    }
    return lines;
}

void add_members(const com::type_description& type, class_kind kind, class_members& to) {
    const std::u16string object = object_word_for(kind) + u'.';
    for (const member& each : type.members) {
        // A property that takes parameters is listed as a function, since a script must pass them.
        const bool is_property = !(each.kinds & INVOKE_FUNC) && each.parameters.empty();
        if (each.is_hidden || is_among(plumbing, each.name) || (is_property && each.name.starts_with(u'_')))
            continue;
        // For a control, a property Value has the script text OLECustomControl.object.Value.
        const std::u16string line = line_of(each, is_property), script = object + each.name;
        if (is_property)
            add(to.properties, {line, script, each.name, values_of(each)});
        else
            add(to.functions,
                {line, script + parameters_of(each, [&](std::size_t place) { return name_of(each, place); }),
                 each.name});
    }
}

// Null when the library isn't registered or can't be loaded, which makes description_of turn to an
// object.
com::reference<ITypeInfo> registered_type(const CLSID& id) {
    com::reference<ITypeLib> library;
    com::reference<ITypeInfo> type;
    if (find_library(id, library) == automation::outcome::ok &&
        FAILED(library->GetTypeInfoOfGuid(id, type.receive())))
        (void)library->GetTypeInfo(0, type.receive());  // without a type of that id, the first one counts
    return type;
}

// IProvideClassInfo is asked first, since it tells of the whole class with its event interfaces.
// Objects that lack it or fail to answer are described by com::describe.
type_description description_of(const com::reference<IUnknown>& object) {
    const auto telling = object.as<IProvideClassInfo>();
    com::reference<ITypeInfo> type;
    if (telling && SUCCEEDED(telling->GetClassInfo(type.receive())) && type) return com::description_in(type);
    return com::describe(*object);
}

// The registered library is preferred, as it needs no object. Otherwise an object is created just
// to be asked, and null is returned when that fails.
type_description description_of(const CLSID& id) {
    if (const auto type = registered_type(id)) return com::description_in(type);
    com::reference<IUnknown> object;
    const HRESULT made = CoCreateInstance(id, nullptr, CLSCTX_INPROC_SERVER | CLSCTX_LOCAL_SERVER,
                                          IUnknown::id, object.receive());
    return FAILED(made) ? nullptr : description_of(object);
}

// Both flags must be set: they are 1 and 2, so flags of 3 pass and 2 alone doesn't. That leaves
// out event interfaces other than the default one.
bool is_event_source(const com::type_description::implemented& interface) {
    constexpr std::int32_t source = IMPLTYPEFLAG_FDEFAULT | IMPLTYPEFLAG_FSOURCE;
    return (interface.flags & source) == source;
}

class_members members_in(const com::type_description& type, class_kind kind) {
    class_members found;
    add_members(type, kind, found);
    for (const auto& each : type.interfaces) {
        if (!is_event_source(each)) {
            add_members(*each.type, kind, found);
            continue;
        }
        for (const member& event : each.type->members)
            if (!event.is_hidden) add(found.events, {line_of(event, false), event_script(event), event.name});
    }
    // Sorted once all interfaces are in, by script text with case folded, so the order doesn't
    // depend on where a member came from.
    for (auto* const group : {&found.properties, &found.events, &found.functions})
        std::ranges::sort(*group, {}, [](const shown_member& each) { return shr::folded(each.script); });
    return found;
}

// Returns null when the object does not describe itself, or crashes.
template <class Class>
type_description ask_for_description(const Class& its) {
    type_description type;
    // The argument's type selects the overload of description_of, for a class id or for an object.
    // A type is returned only if the guarded call reports success.
    return automation::call_outside(nullptr, [&] { type = description_of(its); }) ? type : nullptr;
}

bool declare(COB_THIS* session, ob_class_hndl handle, const member& event) {
    std::vector<std::u16string> names, types;
    std::vector<std::uint16_t> modes, arrays;
    for (std::size_t i = 0; i < event.parameters.size(); ++i) {
        const com::parameter& each = event.parameters[i];
        names.push_back(name_of(event, i));
        const script_type type = type_in_script(each);
        types.emplace_back(type.name);
        modes.push_back(is_variable(each) ? pass_reference : pass_value);
        arrays.push_back(type.is_array);
    }
    // The pointers are taken when names and types are complete: growing a vector moves its
    // strings, and short ones keep their text inside themselves.
    std::vector<const char16_t*> given_names, given_types;
    for (const std::u16string& each : names) given_names.push_back(each.c_str());
    for (const std::u16string& each : types) given_types.push_back(each.c_str());
    return ob_new_event(session, handle, event_name(event).c_str(), nullptr, nullptr,
                        static_cast<std::uint32_t>(names.size()), modes.data(), given_types.data(),
                        given_names.data(), arrays.data(), 0) != no_index;
}

}  // namespace

std::u16string_view word_for(class_kind kind) {
    return kind == class_kind::insertable ? u"OLEControl"
           : kind == class_kind::control  ? u"OLECustomControl"
                                          : u"OLEObject";
}

// A control or insertable object sits in a control of the form, so its own members are reached
// through .object; for a programmable one the word itself is the object.
std::u16string object_word_for(class_kind kind) {
    const std::u16string word(word_for(kind));
    return kind == class_kind::programmable ? word : word + u".object";
}

// Returns no_type_library when the class names no library, and type_library_not_loaded when it
// names one that loads in none of the languages tried.
automation::outcome find_library(const CLSID& id, com::reference<ITypeLib>& library) {
    const std::u16string key = com::class_key(id);
    const auto library_id = com::id_of(com::registered_text(key + u"\\TypeLib"));
    if (!library_id) return automation::outcome::no_type_library;
    std::u16string version = com::registered_text(key + u"\\Version");
    if (version.empty()) version = u"1.0";
    // Skips what isn't a digit, so the dot that the minor part begins with doesn't matter: 2.10
    // gives 2 and 10.
    const auto number = [](std::u16string_view text) {
        std::uint16_t value = 0;
        for (const char16_t each : text)
            if (each >= u'0' && each <= u'9') value = static_cast<std::uint16_t>(value * 10 + (each - u'0'));
        return value;
    };
    // Without a dot this is the length, so the minor part is empty and counts as 0; npos would
    // make substr throw.
    const std::size_t dot = std::min(version.find(u'.'), version.size());
    const std::uint16_t major = number(version.substr(0, dot)), minor = number(version.substr(dot));
    constexpr LCID english = 9;
    // The first language that loads wins, from the user's and the system's to the neutral one and
    // then English.
    for (const LCID language : {LOCALE_USER_DEFAULT, LOCALE_SYSTEM_DEFAULT, LCID{0}, english})
        if (SUCCEEDED(LoadRegTypeLib(*library_id, major, minor, language, library.receive())))
            return automation::outcome::ok;
    return automation::outcome::type_library_not_loaded;
}

class_members members_of(const CLSID& id, class_kind kind) {
    const type_description type = ask_for_description(id);
    return type ? members_in(*type, kind) : class_members();
}

class_members members_of(IUnknown& object, class_kind kind) {
    const type_description type = ask_for_description(com::reference(&object));
    return type ? members_in(*type, kind) : class_members();
}

// Makes the same choice as members_in: default event interfaces, without hidden events. Stops at
// the first event that can't be declared, and nothing here takes back those before it. True when
// there are none to declare, false when the object can't be described.
bool declare_events(COB_THIS* session, std::uint32_t class_handle, IUnknown& object) {
    const type_description type = ask_for_description(com::reference(&object));
    return type && std::ranges::all_of(type->interfaces, [&](const auto& interface) {
               return !is_event_source(interface) ||
                      std::ranges::all_of(interface.type->members, [&](const member& each) {
                          return each.is_hidden || declare(session, class_handle, each);
                      });
           });
}

}  // namespace ole

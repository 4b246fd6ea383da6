// Results for functions of the reflection classes. Each function calls one operation of the definition behind
// its object, as a component would. The result is null when there is nothing to give, and when the object has
// no definition or one of another kind. After other failures it is an empty text, false, 0 or, for a long,
// -1.
#pragma once

#include <functional>

#include "definition.h"
#include "interopstring.h"
#include "sysfunc/arguments.h"

namespace reflection {

// Returns the definition of the object whose function runs; null when it has none.
template <typename Interface>
Interface* called_on(COB_THIS* session) {
    return dynamic_cast<Interface*>(QuillonLevelObject::fromInstance(session, session->current_object));
}

template <typename Interface, typename Result>
using question = OVRESULT (Interface::*)(Result*);

inline bool is_nothing(OVRESULT status) { return status == not_found || status == no_items; }

template <typename Interface, typename Result>
OVRESULT ask(COB_THIS* session, question<Interface, Result> asked, Result* result) {
    Interface* definition = called_on<Interface>(session);
    return definition ? (definition->*asked)(result) : OVRESULT{not_found};
}

template <typename Interface>
std::uint32_t give_text(COB_THIS* session, question<Interface, OVIString*> asked) {
    OVIString* told = nullptr;
    OVRESULT status = ask(session, asked, &told);
    auto owner = slots::counted<OVIString>::adopt(told);
    const char16_t* text = nullptr;
    if (told) told->GetString(&text);
    return is_nothing(status) ? sysfunc::give_null(session, type_string)
                              : sysfunc::give_text(session, text ? text : u"");
}

template <typename Interface>
std::uint32_t give_flag(COB_THIS* session, question<Interface, std::uint32_t> asked) {
    std::uint32_t told = 0;
    return is_nothing(ask(session, asked, &told)) ? sysfunc::give_null(session, type_boolean)
                                                  : sysfunc::give_boolean(session, told != 0);
}

template <typename Interface>
std::uint32_t give_ulong(COB_THIS* session, question<Interface, std::uint32_t> asked) {
    std::uint32_t told = 0;
    return is_nothing(ask(session, asked, &told)) ? sysfunc::give_null(session, type_ulong)
                                                  : sysfunc::give_ulong(session, told);
}

template <typename Interface>
std::uint32_t give_long(COB_THIS* session, question<Interface, std::int32_t> asked) {
    std::int32_t told = -1;
    return is_nothing(ask(session, asked, &told)) ? sysfunc::give_null(session, type_long)
                                                  : sysfunc::give_long(session, told);
}

template <typename Interface>
std::uint32_t give_enumerated(COB_THIS* session, std::uint16_t type,
                              question<Interface, std::uint32_t> asked) {
    std::uint32_t told = 0;
    bool is_null = is_nothing(ask(session, asked, &told));
    constexpr std::uint16_t flags = value_word::inline16 | value_flag::enumerated;
    return sysfunc::give(
        session, {told, static_cast<std::uint16_t>(is_null ? flags | value_flag::null : flags), type});
}

// Gives the script object of a definition, or a null of the type. The object may be of a descendant class.
std::uint32_t give_object(COB_THIS* session, std::uint16_t type, OVIUnknown* definition);

template <typename Interface, typename Definition>
std::uint32_t give_definition_of(COB_THIS* session, std::uint16_t type,
                                 question<Interface, Definition*> asked) {
    Definition* told = nullptr;
    ask(session, asked, &told);
    auto owner = slots::counted<Definition>::adopt(told);
    return give_object(session, type, told);
}

// Arrays of definitions. Scripts can also get one item or the bounds alone. `index` counts from 0.
using item_reader = std::function<slots::counted<OVIUnknown>(std::uint32_t index)>;
std::uint32_t give_list(COB_THIS* session, std::uint16_t type, std::uint32_t count, const item_reader& item);
// Reads from the script's arguments how many subscripts there are, and an array of them. Gives the first item
// unless there is exactly one subscript.
std::uint32_t give_item(COB_THIS* session, std::uint32_t count, std::uint16_t type, const item_reader& item);
// Reads the dimension, if the script gives one. The bound of any dimension but the first is -1, since there
// are no others.
std::uint32_t give_bound(COB_THIS* session, std::uint32_t count, const std::function<std::int32_t()>& bound);

}  // namespace reflection

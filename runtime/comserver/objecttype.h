// What an object's class has for components: the one table of members from which slots, type information,
// type libraries and the bus are served.
#pragma once

#include <memory>

#include "com/description.h"
#include "objmgr/carriedtypes.h"
#include "reflect/publicmembers.h"

namespace comserver {

struct object_type {
    reflection::public_members members;
    // Variables, then functions. A member's number is its place. Of several functions with one name the later
    // ones have it behind their name on the bus, as in `price_7`, and in type libraries (typelibraries.cpp).
    std::shared_ptr<const com::type_description> description;

    static object_type of(COB_THIS* session, OB_OBJECT* object);

    // Null for the other kind.
    const reflection::public_variable* variable(DISPID id) const {
        const auto place = static_cast<std::size_t>(id);
        return place < members.variables.size() ? &members.variables[place] : nullptr;
    }
    const reflection::public_function* function(DISPID id) const {
        const std::size_t place = static_cast<std::size_t>(id) - members.variables.size();
        return place < members.functions.size() ? &members.functions[place] : nullptr;
    }
};

// What components get and give.
const objmgr::carrier& by_component();
// VT_EMPTY for what components have no type for.
VARTYPE type_of(COB_THIS* session, const objmgr::declared_place& place);

}  // namespace comserver

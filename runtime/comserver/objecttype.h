// The members of an object's class that components see: one table for calls, type information, type libraries
// and D-Bus.
#pragma once

#include <memory>

#include "com/description.h"
#include "objmgr/carriedtypes.h"
#include "reflect/publicmembers.h"

namespace comserver {

struct object_type {
    reflection::public_members members;
    // Variables, then functions. A member's id is its index. When functions share a name, the later ones have
    // their id behind it: `price_7` on the bus, `price@7` in type libraries.
    std::shared_ptr<const com::type_description> description;

    static object_type of(COB_THIS* session, OB_OBJECT* object);

    // Return null when the id is that of the other kind.
    const reflection::public_variable* variable(DISPID id) const {
        const auto place = static_cast<std::size_t>(id);
        return place < members.variables.size() ? &members.variables[place] : nullptr;
    }
    const reflection::public_function* function(DISPID id) const {
        const std::size_t place = static_cast<std::size_t>(id) - members.variables.size();
        return place < members.functions.size() ? &members.functions[place] : nullptr;
    }
};

// Tells which types components can take and return.
const objmgr::carrier& by_component();
// Returns VT_EMPTY when components have no such type.
VARTYPE type_of(COB_THIS* session, const objmgr::declared_place& place);

}  // namespace comserver

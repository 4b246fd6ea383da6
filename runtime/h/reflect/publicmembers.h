// What native callers and other programs may use of an object: the variables and functions of its class that
// are public, and no events. What the class keeps to itself is not there for them, in whatever way they ask.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "objmgr/calls.h"
#include "objmgr/crossing.h"
#include "objmgr/names.h"

namespace reflection {

struct public_variable {
    std::u16string name;
    std::uint32_t field = no_index;  // none: a constant, or one that functions read and write
    bool can_be_read = false, can_be_written = false, is_constant = false;
    std::u16string reader, writer;  // the functions; empty for none
    objmgr::declared_place place;   // its type
    value_record constant{};        // belongs to the class
};

struct public_function {
    std::u16string name;
    ob_called_routine routine;
    bool is_of_system = false;  // which every object has
};

// The variables and functions in the order of their declaration, inherited ones first, but functions of the
// system's classes last. Fields of these are left out.
struct public_members {
    std::vector<public_variable> variables;
    std::vector<public_function> functions;

    static public_members of(COB_THIS* session, OB_OBJECT* object);
};

// The slot of the public function that takes such arguments best; 65535 for none.
std::uint16_t find_public_function(COB_THIS* session, const OB_RUNTIME_CLASS& its_class, const char16_t* name,
                                   std::span<const value_record> arguments);

// An exception that no script has handled, as its caller is told.
struct left_exception {
    std::u16string class_name;  // of the exception itself
    std::u16string text;        // empty for one without a message
    std::uint32_t number = 0;   // of a runtime error
    // Where it was raised.
    std::u16string group, object, routine;
    std::uint16_t line = 0;
};
// Takes the pending one; the session goes on.
std::optional<left_exception> take_exception(COB_THIS* session);

}  // namespace reflection

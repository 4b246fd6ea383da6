// The members of an object that native callers and other programs may use: the public variables and functions
// of its class, but no events. Such callers can't reach any other member.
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
    std::uint32_t field = no_index;  // 65535 for a constant, or when functions read and write the variable
    bool can_be_read = false, can_be_written = false, is_constant = false;
    std::u16string reader, writer;  // functions that read and write the variable; empty for none
    objmgr::declared_place place;   // the variable's type
    value_record constant{};        // the value of a constant; its data belongs to the class
};

struct public_function {
    std::u16string name;
    ob_called_routine routine;
    bool is_of_system = false;  // a function of a system class
};

// The members in the order of their declaration, inherited ones first. Functions of system classes come last,
// and fields of system classes are left out.
struct public_members {
    std::vector<public_variable> variables;
    std::vector<public_function> functions;

    static public_members of(COB_THIS* session, OB_OBJECT* object);
};

// The slot of the public function that takes such arguments best; 65535 for none.
std::uint16_t find_public_function(COB_THIS* session, const OB_RUNTIME_CLASS& its_class, const char16_t* name,
                                   std::span<const value_record> arguments);

// An exception that no script has handled, for the caller outside.
struct left_exception {
    std::u16string class_name;  // of the exception itself
    std::u16string text;        // empty for one without a message
    std::uint32_t number = 0;   // of a runtime error
    // Where it was raised.
    std::u16string group, object, routine;
    std::uint16_t line = 0;
};
// Takes the pending exception from the session, which can go on then. Returns nothing when there is none.
std::optional<left_exception> take_exception(COB_THIS* session);

}  // namespace reflection

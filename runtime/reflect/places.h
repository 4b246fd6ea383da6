// The numbers by which definitions remember types, classes, routines and variables, and how these are found.
#pragma once

#include "interopdefinitions.h"
#include "objmgr/group.h"

namespace reflection {

// A simple type, an enumeration or a class, by its number in a group. The numbers no_class and no_index stand
// for no type.
struct described_type {
    std::uint16_t group_id = no_index;
    std::uint16_t type = no_class;

    bool is_none() const { return type == no_class || type == no_index; }
    bool operator==(const described_type&) const = default;
};

// The group and the record of a class. The record is null when there is no such class.
struct found_class {
    ob_group* group = nullptr;
    ob_class_entry* record = nullptr;

    explicit operator bool() const { return record != nullptr; }
    described_type place() const { return {group->id, record->header->class_id}; }
    // Null for a class without an ancestor, or when that can't be loaded.
    found_class ancestor(COB_THIS* runtime) const;
    // The class that this one is nested in.
    found_class enclosing(COB_THIS* runtime) const;
};
found_class find_class(COB_THIS* runtime, described_type type);

struct described_routine {
    described_type owner;  // the class that declares it
    std::uint16_t prototype;
    std::uint16_t slot;  // of the virtual table

    bool operator==(const described_routine&) const = default;
};

struct found_routine {
    found_class owner;
    const ob_prototype* prototype = nullptr;

    explicit operator bool() const { return prototype != nullptr; }
    // Null for a routine without a body.
    ob_routine* script() const;
};
found_routine find_routine(COB_THIS* runtime, const described_routine& routine);

// The index counts in the table that declares the variable, or among the arguments.
struct described_variable {
    ov_variable_kind kind;
    described_routine routine;  // of arguments and local variables; for others only its owner counts
    std::uint16_t index;
};

struct found_variable {
    ob_group* group = nullptr;  // whose class numbers `type` uses
    const char16_t* name = nullptr;
    std::uint16_t type = no_class;
    bool is_array = false;
    const ob_arraydef* bounds = nullptr;     // null for an unbounded array, too
    const ob_lookup_entry* entry = nullptr;  // null for arguments
    const ob_prototype_argument* argument = nullptr;
    const ob_conpool* routine_pool = nullptr;

    explicit operator bool() const { return name != nullptr; }
    bool is_bounded() const;
};
found_variable find_variable(COB_THIS* runtime, const described_variable& variable);

// The enumeration items for access levels, by member_access.
inline constexpr std::uint32_t told_access[] = {1, 0, 2, 3};

// Whether the compiler has made the name. No name in a source begins with this unit.
inline bool is_internal(const char16_t* name) { return *name == 1; }

}  // namespace reflection

// Why a class can't be had, though a library has it.
#pragma once

#include <string>

#include "objmgr/session.h"

namespace objmgr {

// What is wrong with a library, when something in it can't be had; else empty. A misfit is told once.
std::u16string library_fault(COB_THIS* session);
// The name of a class that is missing, with that reason behind it if there is one.
std::u16string missing_class(COB_THIS* session, std::u16string name);

// Code may name members of classes that it never asks for, such as those of what a function returns. So those
// of other libraries are compared with what the group was compiled with before its code first runs.
bool has_uncompared_classes(COB_THIS* session, ob_group* group);
// Loads them. False after an error.
[[nodiscard]] bool compare_classes(COB_THIS* session, ob_group* group);

// How many fields the group's code knows of a class of another library, which may have got more since. The
// class is named as the group does. 0 for all others.
std::size_t known_fields(COB_THIS* session, ob_group* group, std::uint16_t class_id);

}  // namespace objmgr

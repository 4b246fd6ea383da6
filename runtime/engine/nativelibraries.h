// Entry points of libraries that a group remembers.
#pragma once

#include "objmgr/group.h"
#include "shr/dllcall.h"
#include "win/module.h"

// A group outlives the runs of the sessions that share it, so each entry keeps its library loaded by itself.
// It does not change once the group has it, and goes with the group.
struct ob_bound_entry {
    void* address = nullptr;
    // These three are only for external functions.
    shr_dllcall_owner signature;
    bool is_unicode = true;
    bool is_packed = false;

    HMODULE module = nullptr;
    ob_bound_entry* next = nullptr;
};

namespace engine {

// Finds the entry's address and gives the entry to the group. Null after the runtime error that the library
// or the name is missing.
ob_bound_entry* bind_entry(COB_THIS* session, ob_group* group, const char16_t* library, const char16_t* name,
                           ob_bound_entry entry = {});

}  // namespace engine

// The library entries that belong to a compiled entry: its source, its resources and its properties. These
// functions take the name of the compiled entry and handle all of them together.
#pragma once

#include <string>
#include <string_view>

#include "objmgr/group.h"

namespace objmgr {

// Entry names; empty where there is no such entry.
struct companions {
    std::u16string source;
    std::u16string resources;  // properties of an application, pictures of a window or user object
    std::u16string properties;
};
companions companions_of(std::u16string_view entry);

// Deletes the entry and its companions from the open library. Returns false when there is no such entry.
bool delete_with_companions(COB_THIS* session, const char16_t* entry);

// The entry that a group was read from. Copied, moved and renamed groups will be saved elsewhere. Empty when
// the group belongs to no library.
struct stored_place {
    std::u16string library;
    std::u16string entry;

    bool operator==(const stored_place&) const = default;
};
stored_place place_of_entry(COB_THIS* session, const ob_group* group);
// Notes in `group`, which will be saved elsewhere, that its contents come from the entry of `from`.
void keep_place_of_entry(COB_THIS* session, const ob_group* from, ob_group* group);

}  // namespace objmgr

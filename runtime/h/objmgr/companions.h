// The library entries that belong to a compiled one: its source, its resources and its properties. What
// stands here deals with them together; each takes the name of the compiled entry.
#pragma once

#include <string>
#include <string_view>

#include "objmgr/group.h"

namespace objmgr {

// Empty names stand for none.
struct companions {
    std::u16string source;
    std::u16string resources;  // properties of an application, pictures of a window or user object
    std::u16string properties;
};
companions companions_of(std::u16string_view entry);

// Deletes them from the open library; false when there is no such entry.
bool delete_with_companions(COB_THIS* session, const char16_t* entry);

// Where a group's entry stands, which is not where it will be saved once it was copied, moved or renamed.
// Empty when the group belongs to no library.
struct stored_place {
    std::u16string library;
    std::u16string entry;

    bool operator==(const stored_place&) const = default;
};
stored_place place_of_entry(COB_THIS* session, const ob_group* group);
// A group that will be saved elsewhere remembers where the entry stands that its contents come from.
void keep_place_of_entry(COB_THIS* session, const ob_group* from, ob_group* group);

}  // namespace objmgr

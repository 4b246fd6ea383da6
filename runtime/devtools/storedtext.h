// Texts in the records of a group.
#pragma once

#include "objmgr/loader.h"

namespace devtools {

// Copies the text into the group's sub-pool and frees the one that the slot had.
void keep_text(COB_THIS* session, ob_group* group, char16_t*& slot, std::uint32_t& slot_length,
               const char16_t* text, std::uint32_t length);

// The record of a class, null when there is none.
struct class_place {
    class_place(COB_THIS* session, ob_class_hndl handle)
        : group(find_group(session, group_of(handle))), id(class_of(handle)) {
        if (group && id != no_class) record = ob_get_class_entry(session, &group, id);
    }

    ob_group* group;
    ob_class_id id;
    ob_class_entry* record = nullptr;
};

}  // namespace devtools

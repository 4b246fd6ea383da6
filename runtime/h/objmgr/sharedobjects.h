// Shared objects: each lives in a session of its own, and all sessions with the same root find it by name,
// without regard to case.
//
// The directory holds one count of the object and one of its session, as each proxy does. So an object that
// has lost its name lives on for those who have it, and its session ends with the last of them.
#pragma once

#include <string>
#include <vector>

#include "objmgr/session.h"

// status::shared_name: the name is taken; no_session, no_shared_object: that could not be made.
ob_status ob_shared_object_register_entry(COB_THIS* session, const char16_t* class_name,
                                          const char16_t* name);
namespace objmgr {
// A new proxy, which nothing holds yet; in the object's own session the object. status::shared_name: there
// is none.
ob_status find_shared_object(COB_THIS* session, const char16_t* name, OB_OBJECT** object);
}  // namespace objmgr
ob_status ob_shared_directory_remove(COB_THIS* session, const char16_t* name);

// In the order of registration.
struct ob_shared_listing {
    std::vector<std::u16string> names;
    std::vector<std::u16string> class_names;
};
namespace objmgr {
ob_shared_listing list_shared_objects(COB_THIS* session);
}

// For a root session: all names go.
OV_EXPORT void ob_SharedObjectCleanup(COB_THIS* session);

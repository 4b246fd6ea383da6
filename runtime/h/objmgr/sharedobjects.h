// Shared objects: each lives in a session of its own, and all sessions with the same root find it by name,
// without regard to case.
//
// The directory holds a reference to the object and one to its session, as each proxy does. So an object
// whose name was removed lives on while it has proxies, and its session ends with the last one.
#pragma once

#include <string>
#include <vector>

#include "objmgr/session.h"

// Makes a session, and the shared object in it. Returns status::shared_name when the name is in use,
// no_session when the session could not be made, and no_shared_object when the object could not.
ob_status ob_shared_object_register_entry(COB_THIS* session, const char16_t* class_name,
                                          const char16_t* name);
namespace objmgr {
// Gives a new proxy without holders, or in the object's own session the object itself. Returns
// status::shared_name when no object has the name.
ob_status find_shared_object(COB_THIS* session, const char16_t* name, OB_OBJECT** object);
}  // namespace objmgr
ob_status ob_shared_directory_remove(COB_THIS* session, const char16_t* name);

// All shared objects, in the order of registration.
struct ob_shared_listing {
    std::vector<std::u16string> names;
    std::vector<std::u16string> class_names;
};
namespace objmgr {
ob_shared_listing list_shared_objects(COB_THIS* session);
}

// Removes all names. For a root session.
OV_EXPORT void ob_SharedObjectCleanup(COB_THIS* session);

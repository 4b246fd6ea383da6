// What servers of all kinds ask of the program that they serve: its classes, its application, its errors.
//
// Only objects that descend from `nonvisualobject`, and from no other system class, travel: native code
// trusts what it finds in all others.
#pragma once

#include "distrib/failures.h"
#include "objmgr/objects.h"
#include "values/value.h"

struct rt_error_record;

namespace distrib {

bool may_travel(COB_THIS* session, const OB_RUNTIME_CLASS* its_class);
// An object for a client, which the holder holds. Only classes of the application's own libraries will do:
// those of the system could do anything here. Null without success; a script may have failed then.
OB_OBJECT* make_for_others(COB_THIS* session, const std::u16string& class_name, value_record& holder);
// The error that a script has ended with, if any. It is not pending any more.
failure take_script_error(COB_THIS* session);
// What a runtime error tells; a null one tells that something went wrong.
failure failure_of(const rt_error_record* error);

// What the application's events "connectionbegin" and "connectionend" are told of the client.
struct connect_texts {
    std::u16string user, password, connect_string;
};
// The result changes when the event has a script.
failure fire_connection_event(COB_THIS* session, std::uint16_t event, const connect_texts& who,
                              std::uint16_t& result);

}  // namespace distrib

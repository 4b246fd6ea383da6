// What all kinds of servers need from their program: its objects, connection events and errors.
//
// Only objects that descend from `nonvisualobject`, and from no other system class, can be passed to other
// programs: native code trusts the fields of all others.
#pragma once

#include "distrib/failures.h"
#include "objmgr/objects.h"
#include "values/value.h"

struct rt_error_record;

namespace distrib {

bool may_travel(COB_THIS* session, const OB_RUNTIME_CLASS* its_class);
// Makes an object for a client, and lets `holder` hold it. Refuses system classes, by which a client could do
// anything on this machine. Returns null after a failure, which may be a script's error.
OB_OBJECT* make_for_others(COB_THIS* session, const std::u16string& class_name, value_record& holder);
// Returns the error that a script has ended with, if any, and clears it in the session.
failure take_script_error(COB_THIS* session);
// Converts a runtime error; null becomes failures::internal.
failure failure_of(const rt_error_record* error);

// The arguments of the application's events "connectionbegin" and "connectionend".
struct connect_texts {
    std::u16string user, password, connect_string;
};
// Changes `result` only when the event has a script.
failure fire_connection_event(COB_THIS* session, std::uint16_t event, const connect_texts& who,
                              std::uint16_t& result);

}  // namespace distrib

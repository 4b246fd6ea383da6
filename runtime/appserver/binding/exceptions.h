// How errors and exceptions of scripts are sent.
//
// A runtime error is sent as the exception below. Its text has the error's text, number and line, and the
// names of group, class and routine, each followed by ";". Other exceptions of scripts are sent as exceptions
// of their class, with the fields as members. The ORB's own exceptions are classes for scripts, too.
#pragma once

#include "distrib/failures.h"
#include "objmgr/calls.h"
#include "recording.h"

namespace appserver {

class component_session;

inline constexpr std::string_view script_error_id = "IDL:Rbx/OVUserException:1.0";

// Returns the first field that is sent. Classes that descend from corbauserexception don't send its field
// "text", unless they have a field "has_text_field".
std::uint32_t first_exception_member(COB_THIS* session, const OB_RUNTIME_CLASS* its_class);
// Returns the classes that the routine declares to throw; none when there is no routine.
std::vector<ob_class_hndl> classes_thrown(COB_THIS* session, const ob_called_routine& routine);

std::string text_of_error(const distrib::failure& error);
distrib::failure error_in_text(std::string_view text);

// Returns the error that scripts get when a call has failed. It names the id of an exception.
distrib::failure failure_of_call(const orb::outcome& outcome);

// Returns false for a runtime error or a proxy, and when a field can't be sent. `module` is the application's
// name.
[[nodiscard]] bool write_exception(COB_THIS* session, OB_OBJECT* exception, const std::string& module,
                                   orb::outcome& outcome, recording& members);
// Makes the exception that the other end names, if the routine declares it or it descends from
// corbauserexception; otherwise returns false. `place` holds the object.
[[nodiscard]] bool read_exception(component_session& objects, const ob_called_routine& routine,
                                  std::string_view id, orb::stream& from, value_record* place);

}  // namespace appserver

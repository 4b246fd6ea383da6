// How errors and exceptions of scripts travel.
//
// A runtime error is the exception below, with one text: its words, number and line, and the names of group,
// class and routine, with a ";" behind each. What a script throws otherwise is an exception of its own class,
// whose fields are the members. Scripts know the ORB's own exceptions as classes, too.
#pragma once

#include "distrib/failures.h"
#include "objmgr/calls.h"
#include "recording.h"

namespace appserver {

class component_session;

inline constexpr std::string_view script_error_id = "IDL:Rbx/OVUserException:1.0";

// The first field that travels. A descendant of corbauserexception has its text for itself, unless it says
// otherwise.
std::uint32_t first_exception_member(COB_THIS* session, const OB_RUNTIME_CLASS* its_class);
// Those that the routine declares to throw; none without a routine.
std::vector<ob_class_hndl> classes_thrown(COB_THIS* session, const ob_called_routine& routine);

std::string text_of_error(const distrib::failure& error);
distrib::failure error_in_text(std::string_view text);

// What scripts are told of a call that failed. An exception without a class here tells its id.
distrib::failure failure_of_call(const orb::outcome& outcome);

// False for a runtime error, and for what can't travel. The module is that of the component.
[[nodiscard]] bool write_exception(COB_THIS* session, OB_OBJECT* exception, const std::string& module,
                                   orb::outcome& outcome, recording& members);
// Made only of what the routine declares to throw, or of descendants of corbauserexception: the other end
// names the class. The place holds the object. False for all others.
[[nodiscard]] bool read_exception(component_session& objects, const ob_called_routine& routine,
                                  std::string_view id, orb::stream& from, value_record* place);

}  // namespace appserver

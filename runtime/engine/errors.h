// What the sources that deal with runtime errors share.
//
// An error record borrows its texts, unless a function says that it owns them: names lie in the pools of
// loaded groups, everything else with the code that made the record.
#pragma once

#include <string>

#include "engine/engine.h"
#include "engine/runstate.h"

namespace engine {

inline constexpr std::uint32_t first_fatal_message = 25000;

// Where the session's running routine is. Without one the group is no_index.
ob_script_line running_line(COB_THIS* session);
// Number and text are left out.
rt_error_record place_of(COB_THIS* session, const ob_script_line& where);
inline rt_error_record running_place(COB_THIS* session) { return place_of(session, running_line(session)); }
// The same with texts that last. Null when classes or lines may change, or there is no memory.
const rt_error_record* known_place(COB_THIS* session, const ob_script_line& where);
// Appends the place to a message, as in " at line 3 in function f of object w_main."
void append_place(COB_THIS* session, const ob_script_line& where, std::u16string& message);
bool tells_place(std::u16string_view message);
// At most 999 characters.
std::u16string message_text(std::uint32_t message);
std::u16string formatted_message(std::uint32_t message, ...);

// For the launcher: the running routine ends here, and no error tells why.
void note_broken_off(COB_THIS* session);

// An own copy in the session's heap; null when memory runs out.
rt_error_record* copy_error(COB_THIS* session, const rt_error_record& error);

// From then on its texts are lasting ones (lastingtexts.h). False when memory runs out.
bool let_last(COB_THIS* session, rt_error_record& error);

// Makes an exception of the class, or of the one that belongs to the number, the session's pending exception.
// False when there is no memory for it.
bool raise_exception(COB_THIS* session, const rt_error_record& error, const char16_t* exception_class);
// The same for the class of the number and an error whose texts last.
bool raise_lasting(COB_THIS* session, const rt_error_record& error);
// What an exception object tells. The texts are the object's. False for objects that are no runtime errors.
bool read_exception(COB_THIS* session, OB_OBJECT* exception, rt_error_record* error);
// What its text leaves out: the library of an extension, or why another program has failed. Behind a line's
// end, or empty.
std::u16string more_about(COB_THIS* session, OB_OBJECT* exception);
// Fills the global variable "error", which the application's event reads. A record has no room for the sign
// that a program's own number may have.
void fill_error_variable(COB_THIS* session, const rt_error_record& error, std::int32_t number);

}  // namespace engine

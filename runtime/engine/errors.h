// What the sources that deal with runtime errors share.
//
// An error record borrows its texts, unless a function says that it owns them: the pools of loaded groups own
// the names, and the code that made the record owns the other texts.
#pragma once

#include <string>

#include "engine/engine.h"
#include "engine/runstate.h"

namespace engine {

inline constexpr std::uint32_t first_fatal_message = 25000;

// Returns where the running script is. The group is no_index when no routine runs.
ob_script_line running_line(COB_THIS* session);
// Returns a record of the place, without number and text.
rt_error_record place_of(COB_THIS* session, const ob_script_line& where);
inline rt_error_record running_place(COB_THIS* session) { return place_of(session, running_line(session)); }
// Returns a place's record from a cache, with texts that last. Null in development, or without memory.
const rt_error_record* known_place(COB_THIS* session, const ob_script_line& where);
// Appends the place to a message, as in " at line 3 in function f of object w_main."
void append_place(COB_THIS* session, const ob_script_line& where, std::u16string& message);
bool tells_place(std::u16string_view message);
// Returns a text of the message table, cut at 999 characters.
std::u16string message_text(std::uint32_t message);
std::u16string formatted_message(std::uint32_t message, ...);

// Notes for the launcher where the running routine ended without an error that tells why.
void note_broken_off(COB_THIS* session);

// Copies a record and its texts into the session's heap. Returns null when memory runs out.
rt_error_record* copy_error(COB_THIS* session, const rt_error_record& error);

// Replaces the record's texts by lasting ones (lastingtexts.h). Returns false when memory runs out.
bool let_last(COB_THIS* session, rt_error_record& error);

// Makes an exception, which is then pending in the session. It has the given class, or the one that belongs
// to the error's number. False when there is no memory for it.
bool raise_exception(COB_THIS* session, const rt_error_record& error, const char16_t* exception_class);
// Raises an error whose texts last, as an exception of the class that belongs to its number.
bool raise_lasting(COB_THIS* session, const rt_error_record& error);
// Reads what an exception tells; the object owns the texts. False for objects that are no runtime errors.
bool read_exception(COB_THIS* session, OB_OBJECT* exception, rt_error_record* error);
// Returns what the exception's text leaves out: the library of an extension, or why another program has
// failed. Begins with a line end, or is empty.
std::u16string more_about(COB_THIS* session, OB_OBJECT* exception);
// Fills the global variable "error", which the event "systemerror" reads. The number is an extra argument
// because a program's own number may be negative, which a record can't hold.
void fill_error_variable(COB_THIS* session, const rt_error_record& error, std::int32_t number);

}  // namespace engine

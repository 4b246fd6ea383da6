// Traces and profiles that a session makes of its run.
#pragma once

#include "objmgr/session.h"

namespace tracing {
// Makes a profile of the session's run, and prints it on standard error at the end.
void profile_run(COB_THIS* session);
// Prints the profile of a recorded trace; `is_told` says whether it could. Returns false for another file.
bool tell_profile(const char* file, bool* is_told);
}  // namespace tracing

// These record a session's activities in a trace file. All return a system_type::tracestatus::item.
OV_EXPORT std::uint32_t ob_open_trace(COB_THIS* session, const char16_t* file, std::uint32_t timer);
OV_EXPORT std::uint32_t ob_begin_trace(COB_THIS* session, const char16_t* section);
OV_EXPORT std::uint32_t ob_end_trace(COB_THIS* session);
OV_EXPORT std::uint32_t ob_enable_event_trace(COB_THIS* session, std::uint32_t kind);
OV_EXPORT std::uint32_t ob_disable_event_trace(COB_THIS* session, std::uint32_t kind);
OV_EXPORT std::uint32_t ob_close_trace(COB_THIS* session);
OV_EXPORT std::uint32_t ob_dump_trace(COB_THIS* session, const char16_t* trace, const char16_t* output);

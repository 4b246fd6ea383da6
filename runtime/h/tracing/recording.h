// Traces and profiles that a session makes of its run.
#pragma once

#include "objmgr/session.h"

namespace tracing {
// Makes a profile of the run, and tells it on standard error in the end.
void profile_run(COB_THIS* session);
// The same for a recorded trace. False when the file is none.
bool tell_profile(const char* file, bool* is_told);
}  // namespace tracing

// The trace that a session writes into a file. All answer a system_type::tracestatus::item.
OV_EXPORT std::uint32_t ob_open_trace(COB_THIS* session, const char16_t* file, std::uint32_t timer);
OV_EXPORT std::uint32_t ob_begin_trace(COB_THIS* session, const char16_t* section);
OV_EXPORT std::uint32_t ob_end_trace(COB_THIS* session);
OV_EXPORT std::uint32_t ob_enable_event_trace(COB_THIS* session, std::uint32_t kind);
OV_EXPORT std::uint32_t ob_disable_event_trace(COB_THIS* session, std::uint32_t kind);
OV_EXPORT std::uint32_t ob_close_trace(COB_THIS* session);
OV_EXPORT std::uint32_t ob_dump_trace(COB_THIS* session, const char16_t* trace, const char16_t* output);

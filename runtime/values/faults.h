// Reports of values that no operation should ever meet.
#pragma once

#include "objmgr/session.h"
#include "objmgr/tracecategories.h"

namespace values {

inline void report_fault(const COB_THIS* session, const char* message, const char* source,
                         std::uint32_t line) {
    trace_line(session, trace::always, "Internal Error: %S", message);
    shr_internal_error(message, source, line);
}

}  // namespace values

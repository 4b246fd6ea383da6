// Trace lines for the values in messages, which the trace option DumpArgs shows.
#pragma once

#include "connectiontrace.h"
#include "values/value.h"

namespace distrib {

// "Write long 5": one line for each value, also of those in arrays and structures.
void trace_value(connection_trace& trace, COB_THIS* session, std::u16string_view verb,
                 const value_record& value);

}  // namespace distrib

#pragma once

#include "export.h"

// Runs an application and gives its exit code. The program is a library file, or a folder of sources, which
// is compiled into the library beside it when something has changed. What goes wrong is told on standard
// error.
OV_EXPORT int FN_RunProgram(const char* program, int count, const char* const* arguments);
// The same, and tells what took the time. A recorded trace is not run, but told alone.
OV_EXPORT int FN_ProfileProgram(const char* program, int count, const char* const* arguments);

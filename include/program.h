#pragma once

#include "export.h"

// Runs an application and gives its exit code. The program is a library file, or a folder of sources, which
// is compiled into the library beside it when something has changed. What goes wrong is told on standard
// error.
OV_EXPORT int FN_RunProgram(const char* program, int count, const char* const* arguments);
// The same, and tells what took the time. A recorded trace is not run, but told alone.
OV_EXPORT int FN_ProfileProgram(const char* program, int count, const char* const* arguments);
// Hosts the program's classes for others until it is told to end. The options are NAME=VALUE, among them
// at=HOST:PORT, and those of the ORB, `-ORBname VALUE`.
OV_EXPORT int FN_ServeProgram(const char* program, int count, const char* const* options);
// Runs the application of the executable that this process is.
OV_EXPORT int FN_RunOwnProgram(int count, const char* const* arguments);
// Writes a program, named as above, as one file. The ending of its name tells what that is: ".ovd" a library
// without sources, ".srx" the source of a proxy for the class of that name, anything else an executable,
// which needs no other file. Answers 0 when it is written.
OV_EXPORT int FN_BuildProgram(const char* file, const char* program);

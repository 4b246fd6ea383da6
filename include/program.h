#pragma once

#include "export.h"

// Runs an application and returns its exit code. The program is a library file, or a folder of sources; these
// are compiled into the library beside the folder when something has changed. Errors are written to stderr.
OV_EXPORT int FN_RunProgram(const char* program, int count, const char* const* arguments);
// Runs a program in the same way, and reports what took the time. For a recorded trace it only reports.
OV_EXPORT int FN_ProfileProgram(const char* program, int count, const char* const* arguments);
// Runs the program's classes as a server until it is told to end. The options are NAME=VALUE, among them
// at=HOST:PORT, and those of the ORB, `-ORBname VALUE`.
OV_EXPORT int FN_ServeProgram(const char* program, int count, const char* const* options);
// Runs the application that is built into the executable of this process.
OV_EXPORT int FN_RunOwnProgram(int count, const char* const* arguments);
// Writes a program, which is named as for FN_RunProgram, to one file. The ending of its name decides what is
// written: ".ovd" a library without sources, ".srx" the source of a proxy for the class of that name, ".idl"
// the interfaces of its components for CORBA clients, anything else an executable that needs no other file.
// Returns 0 on success.
OV_EXPORT int FN_BuildProgram(const char* file, const char* program);

// Programs to hand out: libraries without sources, and executables that hold a program with all it needs.
//
// Whatever is built appears under its name when it is complete. Until then, and after a failure, a file that
// was there stays. What went wrong is in the session's list of link errors.
#pragma once

#include "linker.h"

enum build_progress : std::uint32_t { build_begins = 0, build_adds_entry = 1 };

// Of the session's run flags: traces and profiles are refused.
inline constexpr std::uint32_t run_without_traces = 4;

// Copies the source library to the output, but for sources.
OV_EXPORT std::uint32_t ob_create_library(COB_THIS* session, OB_BUILD_REQUEST* request);
// The named entries into the output library, which is there. What it holds already stays; the buffer, of so
// many bytes, gets a line for each of those.
OV_EXPORT ob_flag ob_copy_lib_entries(COB_THIS* session, OB_BUILD_REQUEST* request, shr_list* names,
                                      char16_t* duplicates, std::uint32_t size);
// Asks the compiler library, which has none for this machine: that is listed as an error, and the answer is
// 0.
ob_flag ob_generate_machine_code(COB_THIS* session, OB_BUILD_REQUEST* request);

// An object that a program needs although nothing names it but texts.
struct OB_BUILD_OBJECT {
    const char16_t* library;
    const char16_t* name;
    std::uint32_t kind;  // its system class
};
// The session's default application with all that it reaches, and for a launcher with the listed objects and
// what these reach. Libraries that the request calls separate stay outside.
OV_EXPORT ob_flag ob_create_executable(COB_THIS* session, OB_BUILD_REQUEST* request, const void*,
                                       std::uint32_t option);
OV_EXPORT ob_flag ob_create_launcher(COB_THIS* session, OB_BUILD_REQUEST* request, shr_list* objects);
// Gives a session without libraries those of an executable, and makes its application the default one. The
// class has the id no_class after a runtime error.
OV_EXPORT ob_class_hndl ob_init_executable(COB_THIS* session, const char16_t* executable);

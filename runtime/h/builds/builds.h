// Programs to hand out: libraries without sources, and executables that hold a program with all it needs.
//
// Whatever is built appears under its name when it is complete. Until then, and after a failure, a file that
// was there stays. What went wrong is in the session's list of link errors.
#pragma once

#include "objmgr/linker.h"

enum build_progress : std::uint32_t { build_begins = 0, build_adds_entry = 1 };

// Copies the source library to the output, but for sources.
OV_EXPORT std::uint32_t ob_create_library(COB_THIS* session, OB_BUILD_REQUEST* request);
// The named entries into the output library, which is there. What it holds already stays; the buffer, of so
// many bytes, gets a line for each of those.
OV_EXPORT ob_flag ob_copy_lib_entries(COB_THIS* session, OB_BUILD_REQUEST* request, shr_list* names,
                                      char16_t* duplicates, std::uint32_t size);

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
// How a library is delivered.
enum class ob_delivery : std::uint32_t {
    separate = 0,              // as a library of its own beside it, which ends in .ovd
    merged = 1,                // what the application reaches
    merged_with_gridlets = 2,  // and all its Gridlets
    gridlets = 3,              // those and its pipelines alone
    everything = 4
};
// Delivers the libraries of the session's default application: all but separate ones together in the target,
// which must not be there yet, with the named user objects and the files that the resource file lists. Gives
// the names of separate libraries, which the caller frees with shr_delete as their list, and of entries that
// several libraries have; that text stays until this thread's next call.
OV_EXPORT std::uint32_t ob_create_consolidated_library(COB_THIS* session, const char16_t* target,
                                                       std::uint32_t count, const char16_t* const* libraries,
                                                       const ob_delivery* kinds, std::uint32_t object_count,
                                                       const char16_t* const* objects,
                                                       const char16_t* resource_file, char16_t*** created,
                                                       std::uint32_t* created_count,
                                                       const char16_t** duplicates);

// What uses what. The library's path is the session's.
struct OB_REPORT_NODE {
    const char16_t* library;  // null for what was not found
    char16_t* name;           // without its extension
    shr_list* children;
    std::uint32_t kind;            // the system class; no_class for what was not found
    std::uint32_t reference_flag;  // bit 11 of the reference that led here
};
// Everything that the session's default application reaches. What several objects name stands below each of
// them, but only the first tells what that names in turn. Null without an application.
OV_EXPORT OB_REPORT_NODE* ob_create_appl_report(COB_THIS* session);
// What one object names itself; null when it can't be had.
OV_EXPORT OB_REPORT_NODE* ob_create_object_report(COB_THIS* session, const char16_t* library,
                                                  const char16_t* name, std::uint16_t kind);
OV_EXPORT void ob_free_appl_report(COB_THIS* session, OB_REPORT_NODE* node);

// Whether the file is one that has been built as a program.
OV_EXPORT bool ob_is_executable(const char16_t* library);

// Gives a session without libraries those of an executable, and makes its application the default one. The
// class has the id no_class after a runtime error.
OV_EXPORT ob_class_hndl ob_init_executable(COB_THIS* session, const char16_t* executable);

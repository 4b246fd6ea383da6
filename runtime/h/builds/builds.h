// Builds programs for users: libraries without sources, and executables that contain a program with all it
// needs.
//
// The output gets its name when it is complete. Until then, and after a failure, an existing file stays.
// Errors are in the session's list of link errors.
#pragma once

#include "objmgr/linker.h"

enum build_progress : std::uint32_t { build_begins = 0, build_adds_entry = 1 };

// Copies the source library, without sources, to the output.
OV_EXPORT std::uint32_t ob_create_library(COB_THIS* session, OB_BUILD_REQUEST* request);
// Copies the named entries, except sources, to the output library, which must exist. Entries that it has
// already aren't replaced, but listed in the buffer `duplicates` of `size` bytes.
OV_EXPORT ob_flag ob_copy_lib_entries(COB_THIS* session, OB_BUILD_REQUEST* request, shr_list* names,
                                      char16_t* duplicates, std::uint32_t size);

// An object that a program needs, but only names in texts.
struct OB_BUILD_OBJECT {
    const char16_t* library;
    const char16_t* name;
    std::uint32_t kind;  // the system class of the object
};
// Build an executable from the session's default application and all that it refers to. ob_create_launcher
// adds the listed objects. Libraries that the request calls separate aren't included.
OV_EXPORT ob_flag ob_create_executable(COB_THIS* session, OB_BUILD_REQUEST* request, const void*,
                                       std::uint32_t option);
OV_EXPORT ob_flag ob_create_launcher(COB_THIS* session, OB_BUILD_REQUEST* request, shr_list* objects);
// How a library is delivered.
enum class ob_delivery : std::uint32_t {
    separate = 0,              // as a library of its own, which ends in .ovd
    merged = 1,                // the entries that the application refers to
    merged_with_gridlets = 2,  // as `merged`, and all Gridlets
    gridlets = 3,              // only Gridlets and pipelines
    everything = 4
};
// Builds the libraries of the session's default application. All but the separate ones are merged into the
// target, which must not exist yet, with the named user objects and the files that the resource file lists.
// `created` gets the names of the separate libraries; the caller frees them and their list with shr_delete.
// `duplicates` gets the names of entries that several libraries have, valid until this thread's next call.
OV_EXPORT std::uint32_t ob_create_consolidated_library(COB_THIS* session, const char16_t* target,
                                                       std::uint32_t count, const char16_t* const* libraries,
                                                       const ob_delivery* kinds, std::uint32_t object_count,
                                                       const char16_t* const* objects,
                                                       const char16_t* resource_file, char16_t*** created,
                                                       std::uint32_t* created_count,
                                                       const char16_t** duplicates);

// A node in the report of what refers to what. The path `library` belongs to the session.
struct OB_REPORT_NODE {
    const char16_t* library;  // null if the name wasn't found
    char16_t* name;           // without its extension
    shr_list* children;
    std::uint32_t kind;            // the system class; no_class if the name wasn't found
    std::uint32_t reference_flag;  // 0x800 if ob_update_glob_class_instflag has marked the reference, else 0
};
// Reports all that the session's default application refers to. A name that several objects refer to is
// listed below each of them, but only the first node has children. Returns null without an application.
OV_EXPORT OB_REPORT_NODE* ob_create_appl_report(COB_THIS* session);
// Reports what one object refers to directly. Returns null when the object can't be loaded.
OV_EXPORT OB_REPORT_NODE* ob_create_object_report(COB_THIS* session, const char16_t* library,
                                                  const char16_t* name, std::uint16_t kind);
OV_EXPORT void ob_free_appl_report(COB_THIS* session, OB_REPORT_NODE* node);

// Whether the file is an executable built from a program.
OV_EXPORT bool ob_is_executable(const char16_t* library);

// Gives a session without libraries those of an executable, and makes its application the default one.
// Returns a class with the id no_class when the file is no executable, or after a runtime error.
OV_EXPORT ob_class_hndl ob_init_executable(COB_THIS* session, const char16_t* executable);

// Imports the classes and global functions that an extension library describes as entries of a library, so
// that scripts can use them. An import changes the library whole or, when anything fails, not at all.
#pragma once

#include <cstdint>

#include "export.h"

struct COB_THIS;

enum import_status : std::int32_t {
    import_done = 0,
    import_not_loaded = 1,
    import_no_description = 2,  // the extension has no OVX_GetDescription
    import_not_understood = 3,  // the description has mistakes, or the extension crashed
    import_not_compiled = 4,    // compiling or storing failed; the session's compiler context has the reasons
};

// For development environments: stores the sources, too. Ancestors and types may be in any library of the
// session. Returns an import_status.
OV_EXPORT std::int32_t ob_convert_ovx_to_native_groups(COB_THIS* session, const char16_t* library,
                                                       const char16_t* extension, std::uint32_t = 0);

// Does an import for a command line: PROGRAM [+] LIBRARY EXTENSION ..., where extensions may be patterns such
// as `lib/*.so`. With "+" an existing library keeps its other entries. Reports on standard output. Returns 1
// when at least one extension was imported, otherwise 0, and the library is as it was.
OV_EXPORT std::int32_t ob_save_dll_to_ovd(std::int32_t count, const char16_t* const* arguments);

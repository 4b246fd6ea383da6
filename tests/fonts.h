// For tests that draw: they have three families of fonts alone, so that widths are exact. Include it in one
// source of the program.
#pragma once

#include <cstdlib>

#include "folders.h"

namespace tests {

inline const int own_fonts = setenv("FONTCONFIG_FILE", test_data("/fonts/fonts.conf").c_str(), 1);

}  // namespace tests

// These libraries keep memory as long as the process lives, and a control that crashes loses its own. The
// driver of PostgreSQL loses its notes of a prepared statement that the server refuses, its manager a search
// path.
extern "C" [[gnu::visibility("default")]] const char* __lsan_default_suppressions() {
    return "leak:libfontconfig\nleak:libpango\nleak:libgobject\nleak:libglib\nleak:libgio\nleak:libcairo\n"
           "leak:libwmf\nleak:fragiletest\nleak:psqlodbcw\nleak:argz_add_sep\n";
}

// Threads hand each other the pools of this one without a lock, which the thread sanitizer can't see.
extern "C" [[gnu::visibility("default")]] const char* __tsan_default_suppressions() {
    return "race:libcairo\n";
}

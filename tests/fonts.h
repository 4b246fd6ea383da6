// With this header, a test program finds only three families of fonts, so that text widths are exact. Include
// it in one source of the program.
#pragma once

#include <cstdlib>

#include "folders.h"

namespace tests {

inline const int own_fonts = setenv("FONTCONFIG_FILE", test_data("/fonts/fonts.conf").c_str(), 1);

}  // namespace tests

// Leaks in libraries: most of these keep memory as long as the process lives. The control in fragiletest
// loses its memory when it crashes, the PostgreSQL driver its record of a prepared statement that the server
// refuses, and the driver manager (argz_add_sep) a search path.
extern "C" [[gnu::visibility("default")]] const char* __lsan_default_suppressions() {
    return "leak:libfontconfig\nleak:libpango\nleak:libgobject\nleak:libglib\nleak:libgio\nleak:libcairo\n"
           "leak:libwmf\nleak:fragiletest\nleak:psqlodbcw\nleak:argz_add_sep\n";
}

// Cairo passes memory pools between threads by atomic operations, which the thread sanitizer can't see.
extern "C" [[gnu::visibility("default")]] const char* __tsan_default_suppressions() {
    return "race:libcairo\n";
}

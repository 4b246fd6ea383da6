#include "win/sqlite.h"

namespace win {

namespace {

const late_library& needed_library() {
    constexpr const char* file = "libsqlite3.so.0";
    static const late_library library(file);
    if (!library) end_without(file);
    return library;
}

}  // namespace

const sqlite_functions& sqlite() {
#define WIN_FOUND(name) .name = LATE_FUNCTION(needed_library(), sqlite3_##name),
    static const sqlite_functions functions{WIN_SQLITE(WIN_FOUND)};
    return functions;
}

}  // namespace win

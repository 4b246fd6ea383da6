// SQLite, in which libraries and the registry are stored: sqlite().step(statement).
//
// It is loaded at its first use and not linked, although every program needs it: foreign libraries bring
// their own SQLite, and would find the names of this one first.
#pragma once

#include <sqlite3.h>

#include "win/latelibrary.h"

namespace win {

#define WIN_SQLITE(f)                                                                                        \
    f(auto_extension) f(bind_blob64) f(bind_double) f(bind_int64) f(bind_null) f(bind_text16) f(bind_text64) \
        f(bind_zeroblob) f(busy_handler) f(busy_timeout) f(changes) f(clear_bindings) f(close)               \
            f(column_blob) f(column_bytes) f(column_bytes16) f(column_count) f(column_int64) f(column_name)  \
                f(column_text16) f(column_type) f(column_value) f(config) f(create_function) f(db_config)    \
                    f(db_readonly) f(deserialize) f(errcode) f(errmsg) f(exec) f(finalize) f(free)           \
                        f(get_autocommit) f(open_v2) f(prepare_v2) f(prepare_v3) f(reset) f(result_error)    \
                            f(serialize) f(step) f(stmt_readonly) f(value_blob) f(value_bytes)               \
                                f(value_double) f(value_int64) f(value_text) f(value_type)
#define WIN_MEMBER(name) decltype(&(sqlite3_##name)) name;
struct sqlite_functions {
    WIN_SQLITE(WIN_MEMBER)
};
#undef WIN_MEMBER

// Ends the program with a message on stderr when SQLite is missing.
const sqlite_functions& sqlite();

}  // namespace win

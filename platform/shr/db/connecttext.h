// From the settings of a connection to the text that ODBC connects with.
//
// No value can add an attribute to that text or change another. Drivers disagree on how a value is quoted,
// and some know no quotes, so a value is written in a form that its driver is known to read, or it is
// refused.
#pragma once

#include "shr/db/odbc.h"

namespace shr::db {

// The parameters that are the layer's own.
struct options {
    bool disables_binding = false;
    bool commits_at_disconnect = true;
    bool is_standard = false;  // what is known of the database is not used
};
options options_in(std::u16string_view parameters);

struct connect_text {
    std::u16string text;
    dialect expected = dialect::standard;
    std::u16string file;  // of SQLite
};
outcome make_connect_text(const settings& wanted, connect_text& made);

// By a name of a driver or a database.
dialect dialect_named(std::u16string_view name);

void hide_login(std::u16string& message, const settings& used);

}  // namespace shr::db

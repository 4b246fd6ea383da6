// Makes the text that ODBC connects with from the settings of a connection.
//
// No value can add an attribute to that text or change another. Drivers disagree on how a value is quoted,
// and some know no quotes, so a value is refused unless it has a form that its driver is known to read.
#pragma once

#include "shr/db/odbc.h"

namespace shr::db {

// The parameters that this layer handles itself.
struct options {
    bool disables_binding = false;
    bool commits_at_disconnect = true;
    bool is_standard = false;  // the database counts as unknown, even if it isn't
};
options options_in(std::u16string_view parameters);

struct connect_text {
    std::u16string text;
    dialect expected = dialect::standard;
    std::u16string file;  // an SQLite file
};
outcome make_connect_text(const settings& wanted, connect_text& made);

// Returns the dialect for the name of a driver or a database.
dialect dialect_named(std::u16string_view name);

void hide_login(std::u16string& message, const settings& used);

}  // namespace shr::db

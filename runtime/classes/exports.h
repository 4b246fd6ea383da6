// The native functions that the declarations name, against those that the runtime has.
//
// Beside each file of declarations stands a list of the functions that are not built yet, NAME.unbuilt. A
// script that calls one of them gets runtime error 20515. A function that is neither there nor on the list is
// a mistake.
#pragma once

#include <map>
#include <set>

#include "files.h"

namespace classes {

using missing_functions = std::map<std::string, std::set<std::string>>;  // by file of declarations

// Mistakes go to the declarations.
void check_exports(declarations& all, const std::filesystem::path& folder, missing_functions& missing);
// How many functions the lists name without need.
std::size_t count_built(const missing_functions& missing, const std::filesystem::path& folder);
// Writes the lists anew, without the functions that are there now.
void write_lists(const missing_functions& missing, const std::filesystem::path& folder);

}  // namespace classes

// Where the tests find their data and the project's sources.
#pragma once

#include <string>
#include <string_view>

std::string test_data(std::string_view below = "");  // "/scripts": a folder or file in tests/data
std::string source_folder(std::string_view below = "");

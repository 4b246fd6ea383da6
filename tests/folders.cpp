// The only source that is compiled with the place of this work tree, so that others find the rest in the
// cache.
#include "folders.h"

std::string test_data(std::string_view below) { return TEST_DATA + std::string(below); }
std::string source_folder(std::string_view below) { return SOURCE_FOLDER + std::string(below); }

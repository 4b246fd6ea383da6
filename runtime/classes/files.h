// The files of this folder, for the programs that the build runs on them.
#pragma once

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <set>
#include <sstream>

#include "reader.h"

namespace classes {

inline std::string read_file(const std::filesystem::path& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

inline std::vector<std::filesystem::path> files_in(const std::filesystem::path& folder,
                                                   const char* extension) {
    std::vector<std::filesystem::path> found;
    for (const auto& each : std::filesystem::directory_iterator(folder))
        if (each.path().extension() == extension) found.push_back(each.path());
    std::sort(found.begin(), found.end());
    return found;
}

// The lines of a list, such as those of what is not built yet.
inline std::set<std::string> read_list(const std::filesystem::path& path) {
    std::istringstream text(read_file(path));
    std::set<std::string> names;
    for (std::string line; std::getline(text, line);) names.insert(line);
    return names;
}

inline constexpr char application_file[] = "application.txt";  // declares a group of its own

inline declarations read_system_types(const std::filesystem::path& folder) {
    declarations all;
    for (const std::filesystem::path& each : files_in(folder, ".txt"))
        if (each.filename() != application_file) read(all, each.filename().string(), read_file(each));
    insert_groups(all);
    return all;
}
inline declarations read_application(const std::filesystem::path& folder) {
    declarations all;
    read(all, application_file, read_file(folder / application_file));
    return all;
}

// The program's exit code.
inline int report_mistakes(const declarations& all, const std::filesystem::path& folder) {
    for (const std::string& each : all.mistakes)
        std::fprintf(stderr, "%s/%s\n", folder.c_str(), each.c_str());
    return all.mistakes.empty() ? 0 : 1;
}

}  // namespace classes

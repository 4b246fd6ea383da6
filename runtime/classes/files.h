// The files of this folder, for the programs that the build runs on them.
#pragma once

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>

#include "reader.h"

namespace classes {

inline std::string read_file(const std::filesystem::path& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

inline std::vector<std::filesystem::path> texts_in(const std::filesystem::path& folder) {
    std::vector<std::filesystem::path> found;
    for (const auto& each : std::filesystem::directory_iterator(folder))
        if (each.path().extension() == ".txt") found.push_back(each.path());
    std::sort(found.begin(), found.end());
    return found;
}

inline constexpr char application_file[] = "application.txt";  // declares a group of its own

inline declarations read_system_types(const std::filesystem::path& folder) {
    declarations all;
    for (const std::filesystem::path& each : texts_in(folder))
        if (each.filename() != application_file) read(all, each.filename().string(), read_file(each));
    insert_groups(all);
    return all;
}
inline declarations read_application(const std::filesystem::path& folder) {
    declarations all;
    read(all, application_file, read_file(folder / application_file));
    return all;
}

// Prints the mistakes and returns the program's exit code.
inline int report_mistakes(const declarations& all, const std::filesystem::path& folder) {
    for (const std::string& each : all.mistakes)
        std::fprintf(stderr, "%s/%s\n", folder.c_str(), each.c_str());
    return all.mistakes.empty() ? 0 : 1;
}

}  // namespace classes

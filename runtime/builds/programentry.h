// The entry in an executable that lists its parts. It consists of 16-bit units; texts end with 0.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace builds {

inline constexpr char16_t program_entry_name[] = u"ob.exe";

struct program_entry {
    bool allows_traces = true;
    std::u16string application;             // the application's entry
    std::vector<std::u16string> libraries;  // files beside the executable
    std::vector<std::u16string> groups;     // entry names by group id; empty for unused ids

    std::u16string write() const;
    // Values that are missing at the end stay empty.
    static program_entry read(std::u16string_view stored);
};

}  // namespace builds

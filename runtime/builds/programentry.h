// The entry of an executable that tells what it is made of. All in it are units of 16 bits; texts end with 0.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace builds {

inline constexpr char16_t program_entry_name[] = u"ob.exe";

struct program_entry {
    bool allows_traces = true;
    std::u16string application;             // its entry
    std::vector<std::u16string> libraries;  // files beside the executable
    std::vector<std::u16string> groups;     // entries by group id; empty where there is none

    std::u16string write() const;
    // What is missing at the end stays empty.
    static program_entry read(std::u16string_view stored);
};

}  // namespace builds

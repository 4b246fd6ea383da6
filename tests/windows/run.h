#pragma once

#include "program.h"
#include "scripts/script.h"

namespace tests {

// Runs a program below tests/data until its last window has gone. Returns -1 when it does not compile, else
// its exit code.
inline int run(const std::filesystem::path& source, const script_program::replacements& replaced = {}) {
    const script_program program(source, replaced);
    return program ? FN_RunProgram(program.library().c_str(), 0, nullptr) : -1;
}

}  // namespace tests

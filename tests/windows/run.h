// A program with windows, run as the launcher runs it.
#pragma once

#include "program.h"
#include "scripts/script.h"

// Its exit code; -1 when it can't be compiled.
inline int run(const std::filesystem::path& source) {
    const script_program program(source);
    return program ? FN_RunProgram(program.library().c_str(), 0, nullptr) : -1;
}

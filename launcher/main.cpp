// Starts an application.
#include <cstdio>

#include "program.h"

int main(int count, char** arguments) {
    if (count < 2) {
        std::fprintf(stderr, "usage: %s PROGRAM [ARGUMENT ...]\n", arguments[0]);
        return 2;
    }
    return FN_RunProgram(arguments[1], count - 2, arguments + 2);
}

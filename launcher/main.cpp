// Runs, profiles, serves or builds a program.
#include <cstdio>
#include <cstring>

#include "program.h"

int main(int count, char** arguments) {
    if (count == 4 && std::strcmp(arguments[1], "--build") == 0)
        return FN_BuildProgram(arguments[2], arguments[3]);
    if (count > 2 && std::strcmp(arguments[1], "--profile") == 0)
        return FN_ProfileProgram(arguments[2], count - 3, arguments + 3);
    if (count > 2 && std::strcmp(arguments[1], "--serve") == 0)
        return FN_ServeProgram(arguments[2], count - 3, arguments + 3);
    if (count < 2 || std::strncmp(arguments[1], "--", 2) == 0) {
        std::fprintf(stderr,
                     "usage: %s PROGRAM [ARGUMENT ...]\n"
                     "       %s --profile PROGRAM [ARGUMENT ...]\n"
                     "       %s --serve PROGRAM [NAME=VALUE ...]\n"
                     "       %s --build FILE PROGRAM\n",
                     arguments[0], arguments[0], arguments[0], arguments[0]);
        return 2;
    }
    return FN_RunProgram(arguments[1], count - 2, arguments + 2);
}

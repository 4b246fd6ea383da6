// Imports extension libraries into a library file.
#include <cstdio>
#include <filesystem>
#include <vector>

#include "extensionimport.h"

int main(int count, char** arguments) {
    if (count < 3) {
        std::fprintf(stderr, "usage: %s [+] LIBRARY EXTENSION ...\n", arguments[0]);
        return 2;
    }
    std::vector<std::u16string> texts;
    for (int i = 0; i < count; ++i) texts.push_back(std::filesystem::path(arguments[i]).u16string());
    std::vector<const char16_t*> given;
    for (const std::u16string& each : texts) given.push_back(each.c_str());
    return ob_save_dll_to_ovd(count, given.data()) ? 0 : 1;
}

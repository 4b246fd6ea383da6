// The path of the work tree is compiled into this source alone, so that ccache can reuse all others in
// another work tree.
#include "folders.h"

#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <system_error>

#include "removefolder.h"

namespace fs = std::filesystem;

std::string test_data(std::string_view below) { return TEST_DATA + std::string(below); }
std::string source_folder(std::string_view below) { return SOURCE_FOLDER + std::string(below); }

// Reads names of folders, and removes the folders when this process and its copies have ended in any way.
constexpr char remover[] = R"(exec >/dev/null 2>&1
trap '' INT TERM
while read -r each; do set -- "$@" "$each"; done
rm -rf "$@")";

temporary_folder::temporary_folder(const fs::path& within) {
    std::string name = within / "orvant-test-XXXXXX";
    if (!mkdtemp(name.data())) throw std::system_error(errno, std::generic_category(), name);
    path_ = name;
    static FILE* const names = popen(remover, "we");
    if (names) dprintf(fileno(names), "%s\n", name.c_str());
}

temporary_folder::~temporary_folder() { remove_folder(path_); }

std::string read_file(const fs::path& path) {
    std::ifstream in(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(in), {}};
}

void write_file(const fs::path& path, std::string_view bytes) {
    std::ofstream(path, std::ios::binary) << bytes;
}

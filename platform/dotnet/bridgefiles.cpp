#include <stdlib.h>

#include <filesystem>
#include <fstream>

#include "dotnet/starting.h"
#include "win/module.h"
#include "win/utf8.h"

namespace dotnet {

namespace {

void write(const std::string& file, std::span<const std::byte> bytes) {
    std::ofstream(file, std::ios::binary)
        .write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
}

}  // namespace

// Without room for them the runtimes say that they can't load the bridge.
bridge_files::bridge_files() {
    const std::span<const std::byte> part = win::registered_module("bridge.dll");
    if (part.empty()) {
        folder_ = win::to_utf8(win::runtime_folder());
        return;
    }
    std::error_code failed;
    folder_ = std::filesystem::temp_directory_path(failed) / "orvant-XXXXXX";
    is_written_ = !failed && mkdtemp(folder_.data());  // for this user alone
    if (!is_written_) return;
    write(assembly(), part);
    write(configuration(), win::registered_module("bridge.runtimeconfig.json"));
}

bridge_files::~bridge_files() {
    std::error_code ignored;
    if (is_written_) std::filesystem::remove_all(folder_, ignored);
}

}  // namespace dotnet

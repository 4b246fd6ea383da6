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

// When the files can't be written, the runtimes report later that they can't load the bridge.
bridge_files::bridge_files() {
    const std::span<const std::byte> part = win::registered_module("bridge.dll");
    if (part.empty()) {
        folder_ = win::to_utf8(win::runtime_folder());
        return;
    }
    folder_ = written_.emplace().path();
    if (!*written_) return;
    write(assembly(), part);
    write(configuration(), win::registered_module("bridge.runtimeconfig.json"));
}

}  // namespace dotnet

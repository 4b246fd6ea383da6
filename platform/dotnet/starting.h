// Starting a runtime with the bridge in it. The caller holds the lock `starting` of runtime.cpp.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "shr/scratchfolder.h"
#include "win/latelibrary.h"

namespace dotnet {

struct cell;

// A runtime's own library, by the few of its functions that are needed.
struct runtime_library {
    explicit runtime_library(const char* file) : library(file) {}

    template <class Function>
    void find(Function*& function, const char* name) {
        function = reinterpret_cast<Function*>(library.find(name));
        complete = complete && function;
    }

    win::late_library library;
    bool complete = true;  // all functions have been found
};

// Memory for what .NET hands out; it stays until this thread's next call. Null when there is none.
void* lend(std::int64_t size);

// Bridge.Start takes the first one and fills in the others.
struct bridge_functions {
    void* (*lend)(std::int64_t size) = dotnet::lend;
    std::int32_t (*load)(const char16_t* path, std::int32_t length, std::int64_t* assembly) = nullptr;
    std::int32_t (*make)(std::int64_t assembly, const char16_t* name, std::int32_t length,
                         const cell* arguments, std::int32_t count, cell* result) = nullptr;
    std::int32_t (*call)(std::int64_t object, std::int32_t member, const char16_t* name, std::int32_t length,
                         std::int32_t* bound, cell* arguments, std::int32_t count, cell* result) = nullptr;
    void (*release)(std::int64_t held) = nullptr;
    std::int32_t (*error)(const char16_t** text) = nullptr;
    std::int32_t (*version)(const char16_t** text) = nullptr;
};

// The bridge's two files. They lie beside the runtime; a program of one file has them in it, and writes them
// to a folder of its own for as long as this object exists.
class bridge_files {
  public:
    bridge_files();

    std::string assembly() const { return folder_ + "/bridge.dll"; }
    std::string configuration() const { return folder_ + "/bridge.runtimeconfig.json"; }

  private:
    std::optional<shr::scratch_folder> written_;
    std::string folder_;
};

// These return an error text; empty when the runtime runs and the functions are there.
std::u16string start_mono(const bridge_files& bridge, bridge_functions& functions);
// Called for each later assembly, too: its configuration must fit the .NET that runs.
std::u16string start_net(const std::string& configuration, const bridge_files& bridge,
                         bridge_functions& functions);

std::u16string newest_net();  // the newest version that is installed

}  // namespace dotnet

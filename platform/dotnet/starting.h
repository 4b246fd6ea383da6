// Starting a runtime with the bridge in it. Whoever calls holds the lock of runtime.cpp.
#pragma once

#include <cstdint>
#include <string>

namespace dotnet {

struct cell;

// What Bridge.Start fills, in its order.
struct bridge_functions {
    std::int32_t (*load)(const char16_t* path, std::int32_t length, std::int64_t* assembly);
    std::int32_t (*make)(std::int64_t assembly, const char16_t* name, std::int32_t length,
                         const cell* arguments, std::int32_t count, cell* result);
    std::int32_t (*call)(std::int64_t object, std::int32_t member, const char16_t* name, std::int32_t length,
                         std::int32_t* bound, cell* arguments, std::int32_t count, cell* result);
    void (*release)(std::int64_t held);
    std::int32_t (*error)(const char16_t** text);
    std::int32_t (*version)(const char16_t** text);
};

// These answer what went wrong; empty when the runtime runs and the functions are there.
std::u16string start_mono(bridge_functions& functions);
// Also for each later assembly: its configuration must fit the .NET that runs.
std::u16string start_net(const std::string& configuration, bridge_functions& functions);

std::string bridge_file(const char* ending);  // ".dll" or ".runtimeconfig.json"
std::u16string newest_net();                  // that is installed

}  // namespace dotnet

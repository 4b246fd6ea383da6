// What a development environment provides that debugs .NET, too: the library `Orvant.Interop.dll` with the
// function "GetExtenedDebugger", which answers one of these, or null.
#pragma once

#include <cstdint>

class outer_debugger {
  public:
    // An application runs in a debugger of scripts.
    virtual void application_starts(std::uint32_t process, const char16_t* folder) = 0;
    // That steps into a call of a .NET method, which comes next.
    virtual void steps_in(const char16_t* assembly_file, const char16_t* class_name, const char16_t* method,
                          std::uint32_t argument_count) = 0;
    virtual void application_ends() = 0;

  protected:
    ~outer_debugger() = default;
};

using get_outer_debugger = outer_debugger*(std::uintptr_t reserved);  // 0

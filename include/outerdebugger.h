// The interface to a debugger of .NET code, which a development environment brings as the library
// `Orvant.Interop.dll`. Its function "GetExtenedDebugger" returns one, or null.
#pragma once

#include <cstdint>

class outer_debugger {
  public:
    // Called when an application starts in a debugger of scripts.
    virtual void application_starts(std::uint32_t process, const char16_t* folder) = 0;
    // Called just before a call of a .NET method into which the debugger of scripts steps.
    virtual void steps_in(const char16_t* assembly_file, const char16_t* class_name, const char16_t* method,
                          std::uint32_t argument_count) = 0;
    virtual void application_ends() = 0;

  protected:
    ~outer_debugger() = default;
};

using get_outer_debugger = outer_debugger*(std::uintptr_t reserved);  // `reserved` is 0

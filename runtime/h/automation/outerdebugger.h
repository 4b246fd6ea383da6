// A plug-in of development environments that debugs .NET, and follows scripts into its methods.
//
// It is `Orvant.Interop.dll`, which the system looks for as any other library when there is something to
// tell: that an application runs in a debugger, and that this steps into a call. The setting `VexaDebug` in
// the section `ov` turns it off.
#pragma once

#include <cstdint>

// Its function "GetExtenedDebugger" answers one of these, or null.
class outer_debugger {
  public:
    virtual void application_starts(std::uint32_t process, const char16_t* folder) = 0;
    virtual void steps_in(const char16_t* assembly_file, const char16_t* class_name, const char16_t* method,
                          std::uint32_t argument_count) = 0;
    virtual void application_ends() = 0;

  protected:
    ~outer_debugger() = default;
};

namespace automation {

// They do nothing without a debugger.
void tell_application_starts();
void tell_application_ends();
// Once for each step.
void tell_step_in(const char16_t* assembly_file, const char16_t* class_name, const char16_t* method,
                  std::uint32_t argument_count);

}  // namespace automation

// Tells a debugger of .NET what scripts do (include/outerdebugger.h). Does nothing without such a debugger,
// or with `VexaDebug=0` in the section `ov` of the settings.
#pragma once

#include <cstdint>

namespace automation {

// Both do something only while a script's debugger runs.
void tell_application_starts();
void tell_application_ends();
// Tells of a call that the script's debugger steps into; once for each step.
void tell_step_in(const char16_t* assembly_file, const char16_t* class_name, const char16_t* method,
                  std::uint32_t argument_count);

}  // namespace automation

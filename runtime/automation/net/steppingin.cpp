#include "automation/steppingin.h"

#include <unistd.h>

#include "automation/outsidecall.h"
#include "engine/debugger.h"
#include "outerdebugger.h"
#include "shr/profile.h"
#include "win/module.h"
#include "win/path.h"

namespace automation {

namespace {

outer_debugger* load() {
    const HMODULE library = LoadLibraryW(u"Orvant.Interop.dll");
    auto* const give =
        library ? reinterpret_cast<get_outer_debugger*>(GetProcAddress(library, "GetExtenedDebugger"))
                : nullptr;
    outer_debugger* given = nullptr;
    if (give) call_outside(nullptr, [&] { given = give(0); });
    return given;
}

template <typename Tell>
void tell(Tell tell_it) {
    if (!shr_profile_get_int(u"ov", u"VexaDebug", 1)) return;
    static outer_debugger* const its = load();
    if (its) call_outside(nullptr, [&] { tell_it(*its); });
}

}  // namespace

void tell_application_starts() {
    if (!OVDebug_GetDebugStatus()) return;
    tell([](outer_debugger& its) {
        its.application_starts(static_cast<std::uint32_t>(getpid()),
                               GetCurrentDirectoryW().value_or(u"").c_str());
    });
}

void tell_application_ends() {
    if (OVDebug_GetDebugStatus()) tell([](outer_debugger& its) { its.application_ends(); });
}

void tell_step_in(const char16_t* assembly_file, const char16_t* class_name, const char16_t* method,
                  std::uint32_t argument_count) {
    if (!OVDebug_GetStepInStatus()) return;
    OVDebug_SetStepInStatus(0);
    tell([&](outer_debugger& its) { its.steps_in(assembly_file, class_name, method, argument_count); });
}

}  // namespace automation

#include <atomic>

#include "engine/debugger.h"

namespace {

constinit std::atomic<std::uint32_t> is_debugged = 0, steps_into = 0;

}  // namespace

std::uint32_t OVDebug_SetDebugStatus(std::uint32_t debugs) { return is_debugged = debugs; }
std::uint32_t OVDebug_GetDebugStatus() { return is_debugged; }
void OVDebug_SetStepInStatus(std::uint32_t steps_in) { steps_into = steps_in; }
std::uint32_t OVDebug_GetStepInStatus() { return steps_into; }

// For the program whose scripts run on a thread: the loops in which that waits for somebody.
#pragma once

#include <atomic>

namespace gui {

// Runs the loops of run_messages_until in surroundings of its own. Set before the program starts.
using loop_runner = void (*)(void (*loop)(void*), void* argument);
extern constinit std::atomic<loop_runner> around_loops;

}  // namespace gui

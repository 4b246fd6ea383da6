// Lets the engine that runs scripts take part in the message loops in which a script's thread waits for the
// user.
#pragma once

#include <atomic>

namespace gui {

// Called with each loop of run_messages_until, which it has to run. Set before the program starts.
using loop_runner = void (*)(void (*loop)(void*), void* argument);
extern constinit std::atomic<loop_runner> around_loops;

}  // namespace gui

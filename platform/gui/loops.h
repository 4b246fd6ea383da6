// Lets the engine take part in the message loops in which a script's thread waits for the user.
#pragma once

#include <atomic>

namespace gui {

// Runs the loops of run_messages_until in surroundings of its own. Set before the program starts.
using loop_runner = void (*)(void (*loop)(void*), void* argument);
extern constinit std::atomic<loop_runner> around_loops;

}  // namespace gui

// Lets the engine that runs scripts take part in the message loops in which a script's thread waits for the
// user. Both are set before the program starts.
#pragma once

#include <atomic>

struct MSG;

namespace gui {

// Called with each loop of run_messages_until, which it has to run.
using loop_runner = void (*)(void (*loop)(void*), void* argument);
extern constinit std::atomic<loop_runner> around_loops;
// Handles each message of these loops, so that a program's shortcuts work there, too.
extern constinit std::atomic<void (*)(const MSG&)> handle_message;

}  // namespace gui

// Runs work that waits for a server, which may take minutes, on a thread of its own. Meanwhile the session's
// thread paints windows and may run scripts, as in calls of other programs.
#pragma once

#include <future>

#include "automation/threads.h"
#include "com/calls.h"
#include "win/signals.h"

namespace services {

template <class Work>
auto ask_server(COB_THIS* session, const Work& work) {
    automation::use_components(session);
    com::outgoing_call waiting;
    auto answer = std::async(std::launch::async, [&] {
        struct told_at_the_end {
            com::outgoing_call& call;
            ~told_at_the_end() { call.answered(); }
        } const end{waiting};
        win::keep_signals_away();
        return work();
    });
    waiting.wait_to_the_end();
    return answer.get();
}

}  // namespace services

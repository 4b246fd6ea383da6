// What asks a server, which may take minutes, runs beside the session's thread. That paints windows
// meanwhile, as in calls of other programs, and scripts may run there.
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

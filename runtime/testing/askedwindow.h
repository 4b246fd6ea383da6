// Runs queries of test tools on the thread that has the window: between two messages, or while it waits.
#pragma once

#include <functional>

#include "app/records/controldata.h"

namespace testing_tools {

// Run a function on the window's thread, or on those of all sessions that may be tested. run_there returns
// false when there is no such session.
bool run_there(HWND window, const std::function<void()>& work);
void run_in_sessions(const std::function<void(COB_THIS* session)>& work);

// Returns the result of `ask` for the window's record, or `otherwise` when there is no record.
template <class Answer, class Ask>
Answer ask_window(HWND window, Answer otherwise, Ask ask) {
    run_there(window, [&] {
        const kept_control record(app::record_of(window));
        if (record && record->object) otherwise = ask(*record);
    });
    return otherwise;
}

}  // namespace testing_tools

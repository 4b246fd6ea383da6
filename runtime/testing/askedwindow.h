// The way of test tools to a window: the thread that has it answers, between its messages or while it waits.
#pragma once

#include <functional>

#include "app/records/controldata.h"

namespace testing_tools {

// Runs on the thread of the window, or on that of each session that may be tested. False when nobody does.
bool run_there(HWND window, const std::function<void()>& work);
void run_in_sessions(const std::function<void(COB_THIS* session)>& work);

// What `ask` gives for the window's record, else `otherwise`.
template <class Answer, class Ask>
Answer ask_window(HWND window, Answer otherwise, Ask ask) {
    run_there(window, [&] {
        const kept_control record(app::record_of(window));
        if (record && record->object) otherwise = ask(*record);
    });
    return otherwise;
}

}  // namespace testing_tools

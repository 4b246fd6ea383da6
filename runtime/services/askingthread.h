// What asks a server, which may take minutes, runs on a thread of its own. Meanwhile the session's thread
// paints windows, as in calls of other programs, and scripts may run there. Whatever these ask comes after
// it.
#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <future>
#include <mutex>
#include <thread>

#include "automation/threads.h"
#include "com/calls.h"
#include "objmgr/attachments.h"
#include "objmgr/session.h"

namespace services {

// A session's own.
class asking_thread {
  public:
    asking_thread() = default;
    ~asking_thread();
    asking_thread(const asking_thread&) = delete;
    asking_thread& operator=(const asking_thread&) = delete;

    template <class Work>
    static auto wait_for(COB_THIS* session, Work work) {
        automation::use_components(session);
        const auto waiting = std::make_shared<com::outgoing_call>();
        const auto task = std::make_shared<std::packaged_task<decltype(work())()>>(std::move(work));
        session->attached->get<asking_thread>().post([waiting, task] {
            (*task)();
            waiting->answered();
        });
        waiting->wait_to_the_end();
        return task->get_future().get();
    }

  private:
    void post(std::function<void()> work);
    void run();

    std::mutex lock_;
    std::condition_variable has_work_;
    std::deque<std::function<void()>> work_;  // an empty one ends the thread
    std::thread thread_;
};

}  // namespace services

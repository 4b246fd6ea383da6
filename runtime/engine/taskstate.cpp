// What the runtime keeps for each thread: its current session, and four words for the engine.
#include "objmgr/session.h"

namespace {

constexpr std::uint32_t info_count = 4;

struct task_state {
    COB_THIS* session = nullptr;
    void* info[info_count] = {};
};

// Each thread has its own copy, so these functions need no lock and see only what their own thread
// has set.
thread_local task_state task;

}  // namespace

COB_THIS* rt_get_current_this() { return task.session; }

std::uint32_t rt_set_current_this(COB_THIS* session) {
    task.session = session;
    return 1;
}

std::uint32_t rt_is_running_exe() { return task.session && task.session->run_mode == mode_run; }

// Slots 0 to 3 exist; for a slot from 4 up this returns null, and the setter returns 0 and stores
// nothing.
void* rt_get_current_task_info(std::uint32_t slot) { return slot < info_count ? task.info[slot] : nullptr; }

std::uint32_t rt_set_current_task_info(std::uint32_t slot, void* word) {
    if (slot >= info_count) return 0;
    task.info[slot] = word;
    return 1;
}

std::uint32_t rt_add_task(COB_THIS* session) { return rt_set_current_this(session); }

// Also clears the four words, which rt_add_task leaves as they are.
std::uint32_t rt_move_thread(COB_THIS* session) {
    task = {session, {}};
    return 1;
}

void rt_clear_thread() { task = {}; }

std::uint32_t rt_free_task() {
    task = {};
    return 1;
}

// This number is no valid slot: the setter above refuses it.
std::uint32_t rt_get_free_task_slot() { return 0xFFFFFFFF; }

// The idle timer. It ticks once a second on the session's thread, and looks how long ago the last input was;
// the message loop notes that time. So the event may come up to a second late.
#include <mutex>
#include <unordered_map>

#include "app/app.h"
#include "app/records/events.h"
#include "systemtypes/base.h"
#include "win/sync.h"

namespace {

constexpr std::int32_t second = 1000;

// Finds the session of a timer. Never destroyed: threads of sessions may outlive the end of the program.
struct idle_table {
    std::mutex lock;
    std::unordered_map<std::uintptr_t, COB_THIS*> sessions;
};
idle_table& table = *new idle_table;

}  // namespace

bool app::arm_idle_timer(COB_THIS* session, std::int32_t seconds) {
    FN_RTDATA* data = session->rtdata;
    if (!data) return false;
    data->last_activity = GetTickCount();
    data->idle_seconds = seconds;
    if (data->idle_armed) return true;
    data->idle_timer = SetTimer(nullptr, 0, second, app::idle_timer_procedure);
    if (!data->idle_timer) return false;
    std::scoped_lock guard(table.lock);
    table.sessions[data->idle_timer] = session;
    data->idle_armed = 1;
    return true;
}

bool app::disarm_idle_timer(COB_THIS* session) {
    FN_RTDATA* data = session->rtdata;
    if (!data || !std::exchange(data->idle_armed, 0)) return false;
    std::scoped_lock guard(table.lock);
    table.sessions.erase(data->idle_timer);
    return KillTimer(nullptr, data->idle_timer);
}

void app::idle_timer_procedure(HWND, std::uint32_t, std::uintptr_t timer, std::uint32_t ticks) {
    std::unique_lock guard(table.lock);
    const auto found = table.sessions.find(timer);
    if (found == table.sessions.end()) return;
    COB_THIS* const session = found->second;
    guard.unlock();
    FN_RTDATA* data = session->rtdata;
    if (static_cast<std::int32_t>(ticks - data->last_activity) / second < data->idle_seconds) return;
    // The count begins again before the event, since its script may call Yield() or Idle().
    data->last_activity = ticks;
    if (!session->stop_requested)
        app::fire_by_slot(session, session->appl_object, system_type::application::slot::idle);
}

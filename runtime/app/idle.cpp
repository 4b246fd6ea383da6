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

// Finds the session of a timer.
class idle_table {
  public:
    void add(std::uintptr_t timer, COB_THIS* session) {
        std::scoped_lock guard(lock_);
        sessions_[timer] = session;
    }
    void remove(std::uintptr_t timer) {
        std::scoped_lock guard(lock_);
        sessions_.erase(timer);
    }
    COB_THIS* find(std::uintptr_t timer) {
        std::scoped_lock guard(lock_);
        auto found = sessions_.find(timer);
        return found == sessions_.end() ? nullptr : found->second;
    }

  private:
    std::mutex lock_;
    std::unordered_map<std::uintptr_t, COB_THIS*> sessions_;
};

// Never destroyed: threads of sessions may outlive the end of the program.
idle_table& the_table() {
    static idle_table& only = *new idle_table;
    return only;
}

}  // namespace

bool app::arm_idle_timer(COB_THIS* session, std::int32_t seconds) {
    FN_RTDATA* data = session->rtdata;
    if (!data) return false;
    data->last_activity = GetTickCount();
    data->idle_seconds = seconds;
    if (data->idle_armed) return true;
    data->idle_timer = SetTimer(nullptr, 0, second, app::idle_timer_procedure);
    if (!data->idle_timer) return false;
    the_table().add(data->idle_timer, session);
    data->idle_armed = 1;
    return true;
}

bool app::disarm_idle_timer(COB_THIS* session) {
    FN_RTDATA* data = session->rtdata;
    if (!data || !std::exchange(data->idle_armed, 0)) return false;
    the_table().remove(data->idle_timer);
    return KillTimer(nullptr, data->idle_timer);
}

void app::idle_timer_procedure(HWND, std::uint32_t, std::uintptr_t timer, std::uint32_t ticks) {
    COB_THIS* session = the_table().find(timer);
    if (!session) return;
    FN_RTDATA* data = session->rtdata;
    if (static_cast<std::int32_t>(ticks - data->last_activity) / second < data->idle_seconds) return;
    // The count begins again before the event, since its script may call Yield() or Idle().
    data->last_activity = ticks;
    if (!session->stop_requested)
        app::fire_by_slot(session, session->appl_object, system_type::application::slot::idle);
}

// Helper applications run beside the application that starts them, each in a session and on a thread of its
// own. The process manager ends them with the program at the latest.
#include <algorithm>
#include <mutex>
#include <string>
#include <vector>

#include "app/app.h"
#include "app/applicationruns.h"
#include "gui/window.h"
#include "objmgr/postedrequest.h"
#include "objmgr/processmanager.h"
#include "objmgr/requestqueue.h"
#include "objmgr/sessionwindows.h"

namespace {

struct helper {
    std::u16string name;
    slots::counted<OB_ILOCAL_SESSION> session;
};

// The helpers that run now. `take_off` returns the session, so that the caller releases it without the lock:
// releasing it may end the session.
std::mutex helpers_lock;
std::vector<helper>& helpers() {
    static auto& all = *new std::vector<helper>;
    return all;
}

slots::counted<OB_ILOCAL_SESSION> take_off(const COB_THIS* session) {
    std::scoped_lock lock(helpers_lock);
    const auto found =
        std::ranges::find(helpers(), session, [](const helper& each) { return each.session->getObThis(); });
    if (found == helpers().end()) return {};
    slots::counted<OB_ILOCAL_SESSION> taken = std::move(found->session);
    helpers().erase(found);
    return taken;
}

// Runs a helper application from beginning to end, on its thread.
class opening : public posted_request {
  public:
    explicit opening(const char16_t* command_line) : command_line_(command_line ? command_line : u"") {}

    ob_status run(COB_THIS* session) override {
        run_application(session, [&] { return app::run_open_event(session, command_line_.c_str()) != 0; });
        app::close_application(session, 1);
        take_off(session);
        return status::ok;
    }
    void cancel(COB_THIS* session) override { take_off(session); }

  private:
    std::u16string command_line_;
};

class showing : public posted_request {
  public:
    ob_status run(COB_THIS* session) override {
        if (const HWND window = FN_RtActiveWnd(session)) BringWindowToTop(window);
        return status::ok;
    }
};

// Brings a running helper to the front. Returns null when no helper of that name has a window.
COB_THIS* show_running(const char16_t* name) {
    std::scoped_lock lock(helpers_lock);
    for (const helper& each : helpers()) {
        COB_THIS* const session = each.session->getObThis();
        if (each.name != name || !session || !windows_of(session)->was_seen) continue;
        const slots::counted<OB_REQUEST> request(slots::make<showing>());
        if (each.session->addRequest(request.get()) >= 0) return session;
    }
    return nullptr;
}

}  // namespace

// A helper doesn't share the system classes of the calling session, since it may outlast that.
COB_THIS* FN_RunHelperApp(HMODULE, const char16_t* application, const char16_t* const* libraries,
                          std::uint32_t count, std::uint32_t host_flags, const char16_t* command_line,
                          COB_THIS*, std::uint32_t* status) {
    *status = helper_started;
    if (COB_THIS* running = show_running(application)) return running;
    *status = helper_no_runtime;
    OB_IPROCESS* manager;
    OB_ILOCAL_SESSION* made;
    if (ob_get_process_mgr(&manager) < 0 ||
        manager->createSessionWith(application, libraries, count, host_flags, &made) < 0)
        return nullptr;
    const auto session = slots::counted<OB_ILOCAL_SESSION>::adopt(made);
    COB_THIS* const context = made->getObThis();
    windows_of(context)->helper = GetActiveWindow();
    const slots::counted<OB_REQUEST> request(slots::make<opening>(command_line));
    {
        std::scoped_lock lock(helpers_lock);
        helpers().push_back({application, slots::counted<OB_ILOCAL_SESSION>(made)});
    }
    if (made->activate() < 0 || made->addRequest(request.get()) < 0) {
        take_off(context);
        return nullptr;
    }
    *status = helper_started;
    return context;
}

void FN_TerminateHelperApps() {
    std::vector<helper> all;
    {
        std::scoped_lock lock(helpers_lock);
        all.swap(helpers());
    }
    for (const helper& each : all) each.session->close();
}

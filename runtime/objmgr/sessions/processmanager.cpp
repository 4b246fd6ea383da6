#include "objmgr/processmanager.h"

#include <condition_variable>
#include <functional>

#include "objmgr/session.h"
#include "objmgr/sharedobjects.h"
#include "sessionobject.h"
#include "win/sync.h"

using namespace objmgr;

namespace {

constexpr std::chrono::milliseconds time_to_finish{2000}, time_to_stop{500};

// While the lock is held, sessions are only counted and asked for their state.
class OB_PROCESS final : public OB_IPROCESS {
  public:
    OB_PROCESS() { InitializeCriticalSection(&lent_section_); }

    void* destroy(std::uint32_t) override {
        slots::counted<OB_ILOCAL_SESSION> primary;
        std::scoped_lock lock(lock_);
        primary = std::move(primary_);
        settings_ = {};
        return this;
    }

    ob_status setInstance(HMODULE host) override {
        std::scoped_lock lock(lock_);
        settings_.host = host;
        return status::ok;
    }

    ob_status createSession(OB_ILOCAL_SESSION** session) override {
        *session = nullptr;
        std::unique_lock lock(lock_);
        slots::counted<OB_ILOCAL_SESSION> parent(primary_.get());
        session_settings settings = settings_;
        lock.unlock();
        return parent ? create(settings, parent.get(), session) : status::fail;
    }

    ob_status createSessionWith(const char16_t* application, const char16_t* const* libraries,
                                std::uint32_t count, std::uint32_t flags,
                                OB_ILOCAL_SESSION** session) override {
        std::unique_lock lock(lock_);
        HMODULE host = settings_.host;
        lock.unlock();
        ob_status result =
            ob_create_local_session(host, application, libraries, count, flags, nullptr, session);
        return result < 0 ? result : enter(nullptr, session);
    }

    void removeSession(OB_ILOCAL_SESSION* session) override {
        std::scoped_lock lock(lock_);
        if (sessions_.erase(static_cast<OB_LOCAL_SESSION*>(session))) removed_.notify_all();
    }

    ob_status registerPrimary(OB_ILOCAL_SESSION* session) override {
        session_settings settings = session_settings::of(session->getObThis());
        std::scoped_lock lock(lock_);
        if (primary_) return status::fail;
        primary_ = slots::counted<OB_ILOCAL_SESSION>(session);
        settings_ = std::move(settings);
        return status::ok;
    }

    ob_status shutdown() override {
        std::unique_lock lock(lock_);
        slots::counted<OB_ILOCAL_SESSION> primary(primary_.get());
        lock.unlock();
        if (primary) primary->close();
        return end_sessions([](const entry&) { return true; }) ? status::ok : status::fail;
    }

    CRITICAL_SECTION* getCriticalSection() override { return &lent_section_; }

    bool is_primary(OB_ILOCAL_SESSION* session) {
        std::scoped_lock lock(lock_);
        return session == primary_.get();
    }

    ob_status create(const session_settings& settings, OB_ILOCAL_SESSION* parent,
                     OB_ILOCAL_SESSION** session) {
        *session = nullptr;
        if (parent->getCloseState() != session_open) return status::fail;
        ob_status result = settings.create(parent, session);
        return result < 0 ? result : enter(parent, session);
    }

    // Returns false when some children have not ended in time.
    bool end_children(const OB_ILOCAL_SESSION* parent) {
        return end_sessions([parent](const entry& each) { return each.parent == parent; });
    }

    // Keeps a closed root session, whose lock and state are still used by children that have not ended.
    void keep_outlived(COB_THIS* record, OB_ILOCAL_SESSION* session) {
        std::scoped_lock lock(lock_);
        outlived_.try_emplace(record, session);
    }

  private:
    struct entry {
        const OB_ILOCAL_SESSION* parent;
        bool is_given_up = false;
    };
    using choice = std::function<bool(const entry&)>;

    // Refuses the child of a parent that has closed meanwhile, and would not wait for it.
    ob_status enter(OB_ILOCAL_SESSION* parent, OB_ILOCAL_SESSION** session) {
        slots::counted<OB_ILOCAL_SESSION> made(std::exchange(*session, nullptr));
        std::scoped_lock lock(lock_);
        if (parent && parent->getCloseState() != session_open) return status::fail;
        sessions_.emplace(static_cast<OB_LOCAL_SESSION*>(made.get()), entry{parent});
        *session = made.release();
        return status::ok;
    }

    // Calls tell() for each chosen session, and waits until they have ended or the time is over.
    template <typename Tell>
    void tell_and_wait(const choice& chosen, Tell tell, std::chrono::milliseconds time) {
        auto is_awaited = [&](const auto& each) { return chosen(each.second) && !each.second.is_given_up; };
        std::vector<slots::counted<OB_LOCAL_SESSION>> told;
        std::unique_lock lock(lock_);
        for (const auto& each : sessions_)
            if (is_awaited(each)) told.emplace_back(each.first);
        lock.unlock();
        for (auto& session : told) tell(*session.get());
        told.clear();
        lock.lock();
        removed_.wait_for(lock, time, [&] { return std::ranges::none_of(sessions_, is_awaited); });
    }

    bool end_sessions(const choice& chosen) {
        tell_and_wait(chosen, std::mem_fn(&OB_LOCAL_SESSION::close), time_to_finish);
        tell_and_wait(chosen, std::mem_fn(&OB_LOCAL_SESSION::interrupt), time_to_stop);
        bool all_ended = true;
        std::scoped_lock lock(lock_);
        for (auto& [session, each] : sessions_) {
            if (!chosen(each)) continue;
            each.is_given_up = true;
            all_ended = false;
        }
        return all_ended;
    }

    std::mutex lock_;
    std::condition_variable removed_;
    slots::counted<OB_ILOCAL_SESSION> primary_;
    session_settings settings_;
    // Not counted: each removes itself when its runtime has ended.
    std::unordered_map<OB_LOCAL_SESSION*, entry> sessions_;
    std::unordered_map<COB_THIS*, slots::counted<OB_ILOCAL_SESSION>> outlived_;
    CRITICAL_SECTION lent_section_;
};

// Never destroyed: threads may still run while the process ends.
OB_PROCESS& process() {
    static OB_PROCESS& manager = *new OB_PROCESS;
    return manager;
}

}  // namespace

ob_status ob_get_process_mgr(OB_IPROCESS** manager) {
    *manager = &process();
    return status::ok;
}

ob_status ob_destroy_process_mgr() { return process().shutdown(); }

void ob_free_process_mgr() { process().destroy(slots::free_memory); }

ob_flag ob_register_session_with_process(COB_THIS* session) {
    bind_to_this_thread(session);
    OB_ILOCAL_SESSION* local = ob_get_local_session(session);
    return local && process().registerPrimary(local) >= 0;
}

ob_status objmgr::make_session_for(COB_THIS* caller, OB_ILOCAL_SESSION** session) {
    OB_ILOCAL_SESSION* root = root_of(caller)->local_session;
    *session = nullptr;
    if (!root) return status::fail;
    return process().is_primary(root) ? process().createSession(session)
                                      : process().create(session_settings::of(caller), root, session);
}

bool objmgr::leave_process(COB_THIS* session) {
    auto* local = static_cast<OB_LOCAL_SESSION*>(session->local_session);
    if (!local) return true;
    // Comes first, so that no child waits for this session, which waits for its children to end.
    local->withdraw();
    ob_SharedObjectCleanup(session);
    if (process().is_primary(local)) {
        (void)ob_destroy_process_mgr();  // the result below covers sessions that have not ended
        ob_free_process_mgr();
    }
    if (process().end_children(local)) return true;
    process().keep_outlived(session, local);
    return false;
}

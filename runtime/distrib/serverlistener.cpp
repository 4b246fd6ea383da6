#include "serverlistener.h"

#include <algorithm>

#include "distrib/listeners.h"
#include "engine/errornumbers.h"
#include "objmgr/crossing.h"
#include "serverend.h"
#include "sessionwork.h"

namespace distrib {

namespace {

// All objects that listen, with their sessions. Only the session's thread may use an object.
struct listening {
    std::mutex lock;
    std::vector<std::pair<COB_THIS*, server_listener*>> all;

    server_listener* find(COB_THIS* session, const void* wanted = nullptr) {
        const std::scoped_lock guard(lock);
        for (const auto& [owner, each] : all)
            if (owner == session && (!wanted || each == wanted)) return each;
        return nullptr;
    }
    void remove(const server_listener* stopped) {
        const std::scoped_lock guard(lock);
        std::erase_if(all, [&](const auto& each) { return each.second == stopped; });
    }
};

// Never destroyed: threads may still run while the process ends.
listening& place() {
    static listening& only = *new listening;
    return only;
}

}  // namespace

void server_listener::leave_object() {
    end();
    if (held_) ob_clear_instance_ref_no_del(session_, &held_);
}

failure server_listener::open() {
    if (listener_) return fail(failures::already_listening);
    const std::u16string_view driver = properties.text(property::driver);
    if (driver.empty()) return fail(failures::missing_property, {u"DriverName"});
    if (same_name(driver, u"Local")) return fail(failures::not_when_local);
    // When a client asks to stop the server, this session's thread does it.
    objmgr::bind_to_this_thread(session_);
    const auto stop_asked = [session = session_, local = ob_get_local_session(session_), self = this] {
        const slots::counted<OB_REQUEST> work(
            slots::make<session_work>(session_work::own, [session, self](COB_THIS*) {
                if (server_listener* const found = place().find(session, self)) found->stop();
            }));
        // A session that refuses the request is ending, and stops its listeners itself.
        if (work && place().find(session, self)) (void)local->addRequest(work.get());
    };
    const std::shared_ptr<listener> made = listener::make(
        trace, [](connection& owner) { return std::make_unique<server_end>(owner); }, stop_asked);
    if (failure error = made->start(properties, idle_limit)) return error;
    listener_ = made;
    held_ = object_;
    ob_insert_instance_ref(session_, object_, &held_);
    const std::scoped_lock guard(place().lock);
    place().all.emplace_back(session_, this);
    return {};
}

void server_listener::start() {
    last_error = open();
    trace->message(trace_connection, error::listening_begins,
                   {0u, properties.text(property::application), properties.text(property::location),
                    properties.text(property::driver), last_error.outcome(), last_error.bits()});
}

void server_listener::end() {
    if (!listener_) return;
    place().remove(this);
    const std::shared_ptr<listener> stopped = std::move(listener_);
    stopped->stop();
    stopped->shut_connections_down();
}

void server_listener::stop() {
    last_error = listener_ ? failure() : fail(failures::not_listening);
    trace->message(trace_connection, error::listening_ends, {0u, last_error.outcome(), last_error.bits()});
    if (!listener_) return;
    end();
    // May destroy this object.
    ob_clear_instance_ref(session_, &held_);
}

bool has_listeners(COB_THIS* session) { return place().find(session); }

void stop_listeners(COB_THIS* session) {
    while (server_listener* const each = place().find(session)) each->stop();
}

}  // namespace distrib

// An object of a component, with a session of its own, and a client who calls it.
//
// The session has no thread: it belongs to whichever thread of the ORB serves a call, one after the other.
#pragma once

#include <mutex>

#include "../binding/callchain.h"
#include "../client/session.h"
#include "appserver/server.h"
#include "call.h"
#include "objmgr/localsession.h"

namespace appserver {

class server;

// A class that is hosted, as `orders/menu_card`.
class component {
  public:
    component(std::u16string class_name, std::string application,
              std::span<const component_property> properties)
        : class_name(std::move(class_name)), application(std::move(application)), properties(properties) {}

    const std::u16string class_name;
    const std::string application;
    const std::span<const component_property> properties;

    std::string name() const;
    std::string repository_id() const { return "IDL:" + name() + ":1.0"; }
    const component_members& members(COB_THIS* session, OB_OBJECT* instance);
    std::optional<member> find(std::string_view operation) const { return members_->find(operation); }

  private:
    std::once_flag once_;
    std::unique_ptr<const component_members> members_;
};

// The calling thread has the session meanwhile, with its heap.
class thread_use {
  public:
    explicit thread_use(COB_THIS* session);
    ~thread_use();
    thread_use(const thread_use&) = delete;
    thread_use& operator=(const thread_use&) = delete;

  private:
    COB_THIS *session_, *former_;
};

// A session like that of the server's program. It ends with this, on the thread that lets it go.
class hosted_session {
  public:
    // Empty when none can be made.
    static hosted_session make();
    hosted_session() = default;
    hosted_session(hosted_session&&) = default;
    hosted_session& operator=(hosted_session&& other) noexcept {
        std::swap(session_, other.session_);
        return *this;
    }
    ~hosted_session();

    explicit operator bool() const { return session_ && session_->getObThis(); }
    COB_THIS* context() const { return session_->getObThis(); }

  private:
    slots::counted<OB_ILOCAL_SESSION> session_;
};

// One that may serve several clients, one after the other.
class hosted_object {
  public:
    // Null when its class is none for others, or a script failed.
    static std::unique_ptr<hosted_object> make(component& made_of);
    ~hosted_object();

    COB_THIS* session() const { return session_.context(); }
    // A script of the class decides; without one it is so. The caller has the thread's use of the session.
    bool activate() { return ask(activates) >= 0; }
    bool deactivate() { return ask(deactivates) >= 0; }
    bool may_be_pooled() { return ask(can_be_pooled) > 0; }

    component& its_component;
    component_session& objects() const { return *objects_.get(); }
    OB_IREMOTE_REFERENCE* reference() const { return reference_.get(); }

  private:
    enum question { activates, deactivates, can_be_pooled };
    hosted_object(component& made_of, hosted_session session);
    bool begin();
    // 0 without a script; a failed one answers -1.
    std::int32_t ask(question event);

    hosted_session session_;
    value_record holder_{};
    slots::counted<component_session> objects_;
    slots::counted<OB_IREMOTE_REFERENCE> reference_;
};

// What a client refers to.
class instance final : public orb::servant, public std::enable_shared_from_this<instance> {
  public:
    instance(server& owner, std::unique_ptr<hosted_object> object);

    std::string repository_id() const override;
    std::unique_ptr<orb::incoming_call> begin(std::string_view operation, const orb::caller& from) override;

    // Since the last call.
    std::chrono::steady_clock::duration idle_time() const;
    // Whoever takes the object out has ended it for the client; null when somebody has. Waits for a call.
    std::unique_ptr<hosted_object> take_object();
    void set_own_reference(orb::handle own) { own_ = own; }
    orb::handle own_reference() const { return own_; }

  private:
    friend class instance_call;

    server& owner_;
    const std::string id_;
    component& component_;
    std::mutex lock_;  // for the object, held during a call
    std::unique_ptr<hosted_object> object_;
    std::atomic<std::chrono::steady_clock::time_point> last_use_;
    orb::handle own_ = 0;
};

}  // namespace appserver

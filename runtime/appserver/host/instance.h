// Instances of components. Each has a client that calls it, and an object with a session of its own.
//
// The session has no thread: the ORB's threads that serve its calls have it one after the other.
#pragma once

#include <mutex>

#include "../binding/awaitedcall.h"
#include "../binding/callchain.h"
#include "../client/session.h"
#include "appserver/server.h"
#include "call.h"
#include "com/threaduse.h"
#include "debugger.h"
#include "objmgr/localsession.h"

namespace appserver {

class server;
class transaction;

// The server that a component's session belongs to, and its client.
struct hosted_place {
    server* host = nullptr;
    std::string user;  // the name in the client's log-in; empty without a log-in
};

// A class that is hosted, as `orders/menu_card`.
class component {
  public:
    component(server& owner, std::u16string class_name) : owner(owner), class_name(std::move(class_name)) {}

    server& owner;
    const std::u16string class_name;

    std::string name() const;
    std::string repository_id() const { return "IDL:" + name() + ":1.0"; }
    // Returns the members of the instance's class, which may change while the program is being developed.
    std::shared_ptr<const component_members> members(COB_THIS* session, OB_OBJECT* instance);

  private:
    std::once_flag once_;
    std::shared_ptr<const component_members> members_;
};

// `work` is what the component was to do, such as "activate".
void log_error(const std::u16string& work, const component& its_component, const distrib::failure& why);

// While this exists, the calling thread uses objects of other programs with the session's settings, such as
// its time limit, and not with those of sessions that it has served before.
class component_use {
  public:
    explicit component_use(COB_THIS* session);
    ~component_use();
    component_use(const component_use&) = delete;
    component_use& operator=(const component_use&) = delete;

    void session_ends() { session_ = nullptr; }

  private:
    COB_THIS* session_;
    std::unique_ptr<com::thread_use> former_;
};

// While this exists, the calling thread has the session with its heap.
class thread_use {
  public:
    explicit thread_use(COB_THIS* session);
    ~thread_use();
    thread_use(const thread_use&) = delete;
    thread_use& operator=(const thread_use&) = delete;

  private:
    COB_THIS *session_, *former_;
    component_use components_;
};

// Owns a session of the server's program. The session ends on the thread that destroys this.
class hosted_session {
  public:
    // Returns an empty one when no session can be made.
    static hosted_session make(const serving& program);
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

// An object of a component. It may serve several clients, one after the other.
class hosted_object {
  public:
    // `user` is the name in the client's log-in. Returns null when the class can't be served, or when a
    // script has failed, whose error is in `error`.
    static std::unique_ptr<hosted_object> make(component& made_of, const std::string& user,
                                               distrib::failure& error);
    ~hosted_object();

    COB_THIS* session() const { return session_.context(); }
    // These run scripts; without one only may_be_pooled() is false. The caller must have a thread_use.
    bool activate() { return ask(activates) >= 0; }
    bool deactivate() { return ask(deactivates) >= 0; }
    bool may_be_pooled() { return ask(can_be_pooled) > 0; }
    // Destroys the object. Its session stays, with the transactions that it has left open.
    void end();

    component& its_component;
    std::optional<member> find(std::string_view operation) const { return members_->find(operation); }
    component_session& objects() const { return *objects_.get(); }
    OB_IREMOTE_REFERENCE* reference() const { return reference_.get(); }
    debugged_work told_to_debugger() const;

  private:
    enum question { activates, deactivates, can_be_pooled };
    hosted_object(component& made_of, hosted_session session);
    bool begin(const std::string& user, distrib::failure& error);
    // Returns the script's answer; 0 without a script, -1 when it has failed.
    std::int32_t ask(question event);

    hosted_session session_;
    std::shared_ptr<const component_members> members_;
    value_record holder_{};
    slots::counted<component_session> objects_;
    slots::counted<OB_IREMOTE_REFERENCE> reference_;
};

// What a client's reference stands for. Its hosted_object may change: one that is done serves others.
class instance final : public orb::servant, public std::enable_shared_from_this<instance> {
  public:
    // The user is that of the client's log-in.
    instance(server& owner, std::unique_ptr<hosted_object> object, std::string user);

    std::string repository_id() const override;
    std::unique_ptr<orb::incoming_call> begin(std::string_view operation, const orb::caller& from) override;

    // The time since the last call; 0 while one runs.
    std::chrono::steady_clock::duration idle_time();
    // Waits for a running call, ends the instance for its client and returns its object. Returns null when it
    // was taken already, and when a transaction still needs it, whose end releases it.
    std::unique_ptr<hosted_object> take_object();
    // Rolls back the instance's part of a transaction that is about to end. Does nothing while a call runs.
    void give_up_work(const transaction& of);

    held_reference own;

  private:
    friend class instance_call;
    friend class ending_call;
    friend class transaction_share;

    // Waits until earlier calls have ended. The lock is empty when one of these waits for the caller.
    std::unique_lock<std::timed_mutex> take_turn(const call_chain& chain);
    // Called with the lock, before each call. Sets `its_transaction` when the call belongs to one.
    orb::failure prepare(const std::string& context, std::shared_ptr<transaction>& its_transaction);

    server& owner_;
    const std::string id_;
    component& component_;
    const std::string user_;
    awaited_call awaited_;
    std::timed_mutex lock_;  // guards the members below; held during a call
    std::unique_ptr<hosted_object> object_;
    std::shared_ptr<transaction> transaction_;
    bool is_over_ = false;
    std::chrono::steady_clock::time_point last_use_;
};

// An instance at the end of its transaction. While this exists, the calling thread has the instance's
// session, and no call runs there.
class transaction_share {
  public:
    explicit transaction_share(std::shared_ptr<instance> member);

    COB_THIS* session() const { return member_->object_->session(); }
    // Makes the instance free for other calls. Returns its object when the client no longer needs it.
    std::unique_ptr<hosted_object> leave();

  private:
    const std::shared_ptr<instance> member_;
    const std::unique_lock<std::timed_mutex> lock_;
    std::optional<thread_use> use_;
};

}  // namespace appserver

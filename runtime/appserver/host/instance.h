// An object of a component, with a session of its own, and a client who calls it.
//
// The session has no thread: it belongs to whichever thread of the ORB serves a call, one after the other.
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

// A class that is hosted, as `orders/menu_card`.
class component {
  public:
    component(server& owner, std::u16string class_name) : owner(owner), class_name(std::move(class_name)) {}

    server& owner;
    const std::u16string class_name;

    std::string name() const;
    std::string repository_id() const { return "IDL:" + name() + ":1.0"; }
    // Each instance has those of its own class while people change that.
    std::shared_ptr<const component_members> members(COB_THIS* session, OB_OBJECT* instance);

  private:
    std::once_flag once_;
    std::shared_ptr<const component_members> members_;
};

// What a script of the component was to do, such as "activate".
void log_error(const std::u16string& work, const component& its_component, const distrib::failure& why);

// The calling thread works with objects of other programs as the session does, with its time limit, and not
// as others that it has served.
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

// The calling thread has the session meanwhile, with its heap.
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

// A session of the server's program. It ends with this, on the thread that lets it go.
class hosted_session {
  public:
    // Empty when none can be made.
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

// One that may serve several clients, one after the other.
class hosted_object {
  public:
    // For the client who has logged in so. Null when its class is none for others, or a script failed, which
    // the error tells.
    static std::unique_ptr<hosted_object> make(component& made_of, const std::string& user,
                                               distrib::failure& error);
    ~hosted_object();

    COB_THIS* session() const { return session_.context(); }
    // A script of the class decides; without one it is so. The caller has the thread's use of the session.
    bool activate() { return ask(activates) >= 0; }
    bool deactivate() { return ask(deactivates) >= 0; }
    bool may_be_pooled() { return ask(can_be_pooled) > 0; }
    // Its session stays, with what it has left open in databases.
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
    // 0 without a script; a failed one answers -1.
    std::int32_t ask(question event);

    hosted_session session_;
    std::shared_ptr<const component_members> members_;
    value_record holder_{};
    slots::counted<component_session> objects_;
    slots::counted<OB_IREMOTE_REFERENCE> reference_;
};

// What a client refers to. The object behind it may change: one that has told that it is done serves others.
class instance final : public orb::servant, public std::enable_shared_from_this<instance> {
  public:
    // The user is that of the client's log-in.
    instance(server& owner, std::unique_ptr<hosted_object> object, std::string user);

    std::string repository_id() const override;
    std::unique_ptr<orb::incoming_call> begin(std::string_view operation, const orb::caller& from) override;

    // Since the last call; none while one runs.
    std::chrono::steady_clock::duration idle_time();
    // Ends the instance for its client and gives the object; waits for a running call. Null when it was taken
    // already, and when a transaction still needs it: the end of that transaction lets it go.
    std::unique_ptr<hosted_object> take_object();
    // Rolls back what it has done in that transaction, whose end is still to come; not while a call runs.
    void give_up_work(const transaction& of);

    held_reference own;

  private:
    friend class instance_call;
    friend class ending_call;
    friend class transaction_share;

    // Waits for the calls before. Null when one of these waits for the caller.
    std::unique_lock<std::timed_mutex> take_turn(const call_chain& chain);
    // With the lock. The call belongs to the transaction, if there is one.
    orb::failure prepare(const std::string& context, std::shared_ptr<transaction>& its_transaction);

    server& owner_;
    const std::string id_;
    component& component_;
    const std::string user_;
    awaited_call awaited_;
    std::timed_mutex lock_;  // for what follows, held during a call
    std::unique_ptr<hosted_object> object_;
    std::shared_ptr<transaction> transaction_;
    bool is_over_ = false;
    std::chrono::steady_clock::time_point last_use_;
};

// The instance's half of a transaction's end. The calling thread has its session meanwhile, and no call of
// the transaction runs.
class transaction_share {
  public:
    explicit transaction_share(std::shared_ptr<instance> member);

    COB_THIS* session() const { return member_->object_->session(); }
    // It can be called again. Gives the object when the client needs it no more.
    std::unique_ptr<hosted_object> leave();

  private:
    const std::shared_ptr<instance> member_;
    const std::unique_lock<std::timed_mutex> lock_;
    std::optional<thread_use> use_;
};

}  // namespace appserver

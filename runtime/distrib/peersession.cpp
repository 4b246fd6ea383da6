#include "peersession.h"

#include "engine/engine.h"

namespace distrib {

namespace {

// Wraps a message as a request, so that the session can wait for the reply.
class OV_INTERFACE message_request : public OB_LOCAL_REQUEST {
  public:
    explicit message_request(message_pointer sent) : sent_(std::move(sent)) {
        setSequenceNo(sent_->header().sequence);
    }
    OVRESULT QueryInterface(const OVIID& id, void** object) override {
        *object = id == IID_request_message ? &sent_ : nullptr;
        return *object ? status::ok : status::no_interface;
    }
    ob_status execute(COB_THIS*) override { return status::fail; }

  private:
    message_pointer sent_;
};

}  // namespace

void raise(COB_THIS* session, const failure& why, OB_OBJECT* exception) {
    if (exception) return engine::set_pending_exception(session, exception);
    const rt_error_record error{session,
                                why.text.c_str(),
                                why.number,
                                why.line,
                                why.group_name.c_str(),
                                why.class_name.c_str(),
                                why.routine_name.c_str()};
    rt_error_using_struct(session, &error, why.exception_class);
}

peer_session::peer_session(COB_THIS* session, std::shared_ptr<conversation> talk,
                           std::weak_ptr<failure_handler> handler)
    : distant_session(session, std::move(handler)), talk_(std::move(talk)) {
    talk_->set_peer(this);
}

peer_session::~peer_session() {
    if (talk_->peer() == this) talk_->set_peer(nullptr);
}

// ---- requests

ob_status peer_session::addRequest(OB_REQUEST* request) {
    void* found = nullptr;
    if (request->QueryInterface(IID_request_message, &found) < 0) return status::fail;
    const message_pointer& sent = *static_cast<message_pointer*>(found);
    // A proxy may outlive the conversation. Its requests would get no reply.
    if (talk_->peer() != this) return fail(failures::not_connected).code;
    if (request->isSynchronous()) {
        ++waits_;
        talk_->receive_while_waiting(session_);
        talk_->ask(sent);
        return status::ok;
    }
    const failure error = is_open_ ? talk_->send(sent) : fail(failures::not_connected);
    return error ? error.code : status::ok;
}

void peer_session::end_wait() {
    if (--waits_ || !std::exchange(leaves_later_, false)) return;
    static_cast<void>(leave());
}

message_pointer peer_session::ask(message_pointer request, failure& error) {
    const slots::counted<OB_REQUEST> asked(slots::make<message_request>(std::move(request)));
    slots::counted<OB_REQUEST> reply;
    bool was_sent = false;
    const ob_status waited =
        asked ? objmgr::send_and_wait(session_, this, asked.get(), reply, was_sent) : status::out_of_memory;
    error = {};
    message_pointer answer;
    if (waited < 0 || !reply) {
        error = fail(waited == status::no_reply ? failures::call_aborted : failures::internal);
    } else {
        answer = received_reply::of(reply.get()).reply();
        error = received_reply::of(reply.get()).error();
    }
    if (was_sent) end_wait();
    return answer;
}

// ---- the end

void peer_session::destroyProxies() {
    const slots::counted<peer_session> kept(this);
    proxies_.destroy_all();
}

message peer_session::farewell() {
    destroyProxies();
    is_open_ = false;
    message request = session_request(request_kind::disconnect);
    write_call_id(request, session_);
    return request;
}

void peer_session::close_talk() {
    talk_->close();
    talk_->take_all_back();
    talk_->set_peer(nullptr);
}

failure peer_session::leave() {
    if (!is_open_) return fail(failures::not_connected);
    if (waits_) {
        leaves_later_ = true;
        return {};
    }
    const slots::counted<peer_session> kept(this);
    failure error;
    const message_pointer reply = ask(std::make_shared<const message>(farewell()), error);
    if (!error) error = read_plain_reply(*reply);
    close_talk();
    return error;
}

void peer_session::leave_at_once() {
    if (!is_open_) return;
    if (sql::is_cut_off(session_, errors_before_)) return drop();
    leaves_later_ = waits_ != 0;
    if (leaves_later_) return;
    const slots::counted<peer_session> kept(this);
    static_cast<void>(talk_->send(std::make_shared<const message>(farewell())));
    close_talk();
}

void peer_session::drop() {
    is_open_ = false;
    const slots::counted<peer_session> kept(this);
    destroyProxies();
    close_talk();
}

void peer_session::abandon(const failure& why) {
    if (!is_open_) return;
    const slots::counted<peer_session> kept(this);
    drop();
    if (const std::shared_ptr<failure_handler> told = handler_.lock()) told->hear(why);
}

void peer_session::hear_refusal(const message& reply) {
    const failure why = read_plain_reply(reply);
    if (!is_open_ || !why || why.number == fail(failures::no_such_object).number) return;
    if (const std::shared_ptr<failure_handler> told = handler_.lock()) told->hear(why);
}

}  // namespace distrib

#include "conversation.h"

#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "interopstring.h"
#include "objmgr/requestqueue.h"
#include "peersession.h"
#include "receivedcall.h"
#include "sessionwork.h"

namespace distrib {

// ---- sending

failure conversation::send(message_pointer sent) { return link_.send(std::move(sent)); }

void conversation::ask(message_pointer sent) {
    const std::uint32_t sequence = sent->header().sequence;
    {
        const std::scoped_lock guard(lock_);
        awaited_.insert(sequence);
    }
    link_.trace().message(trace_messages, error::reply_awaited, {link_.number(), sequence});
    // Only the thread that takes the number out of the table delivers a reply for it.
    if (failure error = link_.send(std::move(sent)); error && forget(sequence))
        deliver(sequence, nullptr, is_lost_ ? fail(failures::connection_lost) : std::move(error));
}

bool conversation::forget(std::uint32_t sequence) {
    const std::scoped_lock guard(lock_);
    return awaited_.erase(sequence);
}

void conversation::answer(message reply) {
    // A failure means that the client has gone, which needs no answer.
    static_cast<void>(send(std::make_shared<const message>(std::move(reply))));
}

void conversation::answer_error(const failure& why, std::uint32_t sequence) {
    link_.trace().message(trace_errors, error::connection_error, {link_.number(), why.text, why.bits()});
    answer(session_error_reply(why, sequence));
}

// ---- the session

void conversation::set_session(OB_ILOCAL_SESSION* session) {
    const std::scoped_lock guard(session_lock_);
    session_ = session;
}

void conversation::receive_while_waiting(COB_THIS* session) {
    session->request_queue->read_while_waiting(link_.reader());
}

bool conversation::add_to_session(OB_REQUEST* request) {
    const std::scoped_lock guard(session_lock_);
    return session_ && request && session_->addRequest(request) >= 0;
}

bool conversation::is_busy() {
    const std::scoped_lock guard(session_lock_);
    return session_ && session_->isBusy();
}

// ---- objects

std::uint32_t conversation::hand_out(OB_ILOCAL_SESSION* owner, OB_OBJECT* object) {
    OB_IREMOTE_REFERENCE* exported = nullptr;
    if (owner->exportObject(object, &exported) < 0) return 0;
    auto reference = slots::counted<OB_IREMOTE_REFERENCE>::adopt(exported);
    const std::uint32_t number = exported->getId();
    const std::scoped_lock guard(lock_);
    handed_out& place = objects_[number];
    if (!place.count++) place.reference = std::move(reference);
    return number;
}

slots::counted<OB_IREMOTE_REFERENCE> conversation::find(std::uint32_t number) {
    const std::scoped_lock guard(lock_);
    const auto found = objects_.find(number);
    return slots::counted<OB_IREMOTE_REFERENCE>(found == objects_.end() ? nullptr
                                                                        : found->second.reference.get());
}

// `dropped` is destroyed after the lock is released, since the last reference may destroy its object.
void conversation::take_back(std::uint32_t number) {
    decltype(objects_)::node_type dropped;
    const std::scoped_lock guard(lock_);
    const auto found = objects_.find(number);
    if (found != objects_.end() && !--found->second.count) dropped = objects_.extract(found);
}

void conversation::take_all_back() {
    decltype(objects_) dropped;
    const std::scoped_lock guard(lock_);
    dropped.swap(objects_);
}

// ---- receiving

void conversation::serve(message_pointer request) {
    message_reader body = request->body();
    const session_header header = read_session_header(body);
    failure error = header.status < 0 ? fail(header.status, {0u})
                    : header.version  ? fail(failures::unknown_version, {std::uint32_t(header.version)})
                                      : failure();
    const auto kind = static_cast<request_kind>(header.kind);
    link_.trace().message(trace_object_calls | trace_object_life, error::request_handled,
                          {0u, name_of(kind), std::uint32_t(header.kind), std::uint32_t(header.version),
                           error.outcome(), error.bits()});
    if (!error) error = serve_kind(kind, request, body);
    if (error) answer_error(error, request->header().sequence);
}

failure conversation::serve_object_request(request_kind kind, const message_pointer& request,
                                           message_reader& body) {
    const std::optional<std::u16string> call_id = body.read_text();
    const std::uint32_t number = body.read_uint32();
    if (body.failed()) return fail(failures::message_cut);
    slots::counted<OB_IREMOTE_REFERENCE> target = find(number);
    if (!target) return fail(failures::no_such_object);
    const slots::counted<OB_REQUEST> call(
        slots::make<received_call>(share(), kind, request, body, std::move(target)));
    if (call && call_id) call->setCallIdFromText(call_id->c_str());
    return add_to_session(call.get()) ? failure() : fail(failures::server_closing);
}

void conversation::deliver(std::uint32_t sequence, message_pointer reply, failure error) {
    const slots::counted<OB_REQUEST> delivered(
        slots::make<received_reply>(std::move(reply), std::move(error)));
    if (delivered) delivered->setSequenceNo(sequence);
    add_to_session(delivered.get());
}

void conversation::take_reply(message_pointer reply) {
    const std::uint32_t sequence = reply->header().sequence;
    link_.trace().message(trace_messages, error::reply_received,
                          {link_.number(), 0u, sequence, failure().outcome(), 0u});
    if (forget(sequence)) return deliver(sequence, std::move(reply));
    if (reply->header().succeeded) return;
    const slots::counted<OB_REQUEST> refusal(
        slots::make<session_work>(session_work::own, [self = share(), reply](COB_THIS*) {
            if (peer_session* const other = self->peer()) other->hear_refusal(*reply);
        }));
    add_to_session(refusal.get());
}

void conversation::end_waits(const failure& why) {
    std::unordered_set<std::uint32_t> waiting;
    {
        const std::scoped_lock guard(lock_);
        waiting.swap(awaited_);
    }
    for (const std::uint32_t sequence : waiting) deliver(sequence, nullptr, why);
}

void conversation::close() {
    link_.close();
    end_waits(fail(failures::not_connected));
    set_session(nullptr);
}

void conversation::connection_lost() {
    is_lost_ = true;
    link_.trace().message(trace_object_calls | trace_object_life, error::peer_is_lost, {0u});
    end_waits(fail(failures::connection_lost));
    end_after_loss();
}

void write_call_id(message& to, COB_THIS* session) {
    OVIID id;
    ob_get_current_call_id(session, &id);
    OVIString* text = nullptr;
    const char16_t* units = nullptr;
    if (OVUtil_StringForOVIID(&id, &text) >= 0 && text) text->GetString(&units);
    to.write_text(units ? units : u"");
    if (text) text->Release();
}

}  // namespace distrib

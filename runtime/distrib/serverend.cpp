#include "serverend.h"

#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "engine/routineexec.h"
#include "engine/runstate.h"
#include "listener.h"
#include "objectsinmessages.h"
#include "objmgr/callscopes.h"
#include "objmgr/processmanager.h"
#include "peersession.h"
#include "sessionwork.h"
#include "shr/format.h"
#include "sql/transactions.h"
#include "systemtypes/base.h"
#include "webrequest.h"

namespace distrib {

server_end::~server_end() { set_session(nullptr); }

failure server_end::serve_kind(request_kind kind, const message_pointer& request, message_reader& body) {
    const std::uint32_t sequence = request->header().sequence;
    {
        const std::scoped_lock guard(info_lock_);
        ++info_.calls;
        shr_datetime_now(&info_.last_call);
    }
    if (is_ending_) return fail(failures::server_closing);
    if (kind == request_kind::create_session || kind == request_kind::run_web_request) {
        // Each connection has one session at most.
        if (has_begun_) return fail(failures::no_session_made, {u"session"});
        return kind == request_kind::create_session ? create_session(sequence, body)
                                                    : run_web_request(sequence, body);
    }
    if (privilege_ == privilege::none) return fail(failures::no_session);
    switch (kind) {
        case request_kind::disconnect: {
            const std::optional<std::u16string> call_id = body.read_text();
            if (body.failed()) return fail(failures::message_cut);
            end_later(reason::client_leaves, sequence, call_id);
            return {};
        }
        case request_kind::create_instance: return create_instance(request, body);
        case request_kind::delete_instance:
        case request_kind::release_instance:
        case request_kind::invoke:
        case request_kind::invoke_posted:
        case request_kind::get_property:
        case request_kind::set_property: return serve_object_request(kind, request, body);
        case request_kind::get_connection_info: return tell_connections(sequence, body);
        case request_kind::get_session_info:
            return answer(session_reply(reply_kind::done, sequence)), failure();
        case request_kind::stop_connection: return stop_connection(sequence, body);
        case request_kind::stop_server: return stop_server(sequence);
        default: return fail(failures::internal);
    }
}

// ---- the begin

failure server_end::create_session(std::uint32_t sequence, message_reader& body) {
    const auto text = [&] { return body.read_text().value_or(u""); };
    text();  // skips the call id, which no session knows yet
    client_info told;
    told.machine = text();
    told.system_user = text();
    texts_.user = told.user = text();
    texts_.password = text();
    texts_.connect_string = told.connect_string = text();
    const std::uint32_t client_session = body.read_uint32();
    if (body.failed()) return fail(failures::message_cut);

    {
        const std::scoped_lock guard(info_lock_);
        told.client = u"Connection:" + shr::format(u"%d", link().number());
        shr_datetime_now(&told.connected);
        told.last_call = told.connected;
        told.calls = 1;
        info_ = std::move(told);
    }
    return begin_session(
        [this, sequence, client_session](COB_THIS* session) { begin(session, sequence, client_session); });
}

failure server_end::begin_session(std::function<void(COB_THIS* session)> work) {
    OB_IPROCESS* manager;
    OB_ILOCAL_SESSION* made = nullptr;
    has_begun_ = true;
    if (ob_get_process_mgr(&manager) < 0 || manager->createSession(&made) < 0)
        return fail(failures::no_session_made, {u"session"});
    // Keeps the session until this function ends, since the listener may end the connection meanwhile.
    const auto kept = slots::counted<OB_ILOCAL_SESSION>::adopt(made);
    if (made->activate() < 0) return fail(failures::no_session_made, {u"thread"});
    own_session_ = slots::counted<OB_ILOCAL_SESSION>(made);
    link().trace().message(trace_object_calls | trace_object_life, error::session_used,
                           {made->getSessionId(), failure().outcome(), 0u});
    set_session(made);
    const slots::counted<OB_REQUEST> first(slots::make<session_work>(
        session_work::for_client,
        [self = share(), work = std::move(work)](COB_THIS* session) { work(session); }));
    return add_to_session(first.get()) ? failure() : fail(failures::no_session_made, {u"request"});
}

// A web gateway makes a connection for each request.
failure server_end::run_web_request(std::uint32_t sequence, message_reader& body) {
    const auto request = std::make_shared<web_request>(*this, sequence);
    if (failure error = request->read(body)) {
        request->refuse(u"Error reading message '" + error.text + u"'");
        let_go();
        return {};
    }
    serves_gateway_ = true;
    failure error = begin_session([this, request](COB_THIS* session) {
        serve_gateway(session, *request);
        let_go();
    });
    if (error) serves_gateway_ = false;
    return error;
}

void server_end::serve_gateway(COB_THIS* session, web_request& request) {
    std::uint16_t granted = 1, ignored;
    const failure error = fire(session, system_type::application::slot::connectionbegin, granted);
    if (error || !granted) {
        request.refuse(error ? u"Runtime error calling ConnectionBegin for method '%1' in object '%2'"
                             : u"Connect disallowed in ConnectionBegin() event. (trying to call method "
                               u"'%1' in object '%2')");
        return request.refuse(u"Could not create remote Orvant object '%2'");
    }
    link().trust();
    if (!request.run(session)) {
        session->run->is_given_up = true;  // calls that the request has posted must not run
        return;
    }
    static_cast<void>(fire(session, system_type::application::slot::connectionend, ignored));
    request.finish(sql::settle(session));
}

failure server_end::fire(COB_THIS* session, std::uint16_t event, std::uint16_t& result) {
    return fire_connection_event(session, event, {texts_.user, texts_.password, texts_.connect_string},
                                 result);
}

void server_end::begin(COB_THIS* session, std::uint32_t sequence, std::uint32_t client_session) {
    if (is_ending_) return let_go();
    receive_while_waiting(session);
    client_ = slots::counted<peer_session>(
        slots::make<peer_session>(session, share(), std::weak_ptr<failure_handler>()));
    if (client_) client_->set_id(client_session);
    auto granted = static_cast<std::uint16_t>(privilege::connect);
    const failure error = client_ ? fire(session, system_type::application::slot::connectionbegin, granted)
                                  : fail(failures::no_memory);
    link().trace().message(
        trace_connection, error::server_takes_client,
        {link().number(), info_.system_user, info_.machine, texts_.user, texts_.connect_string,
         own_session_->getSessionId(), error.outcome(), error.bits()});
    if (error) {
        answer_error(error, sequence);
        return let_go();
    }
    message reply = session_reply(reply_kind::session, sequence);
    reply.write_uint32(own_session_->getSessionId());
    reply.write_byte(static_cast<std::uint8_t>(granted));
    privilege_ = static_cast<privilege>(std::min<std::uint16_t>(granted, 2));
    if (granted) link().trust();
    answer(std::move(reply));
    if (!granted) let_go();
}

// ---- objects

failure server_end::create_instance(const message_pointer& request, message_reader& body) {
    const std::optional<std::u16string> call_id = body.read_text();
    const std::u16string class_name = body.read_text().value_or(u"");
    if (body.failed()) return fail(failures::message_cut);
    const std::uint32_t sequence = request->header().sequence;
    const slots::counted<OB_REQUEST> work(slots::make<session_work>(
        session_work::awaited, [self = share(), this, sequence, class_name](COB_THIS* session) {
            make_instance(session, sequence, class_name);
        }));
    if (work && call_id) work->setCallIdFromText(call_id->c_str());
    return add_to_session(work.get()) ? failure() : fail(failures::server_closing);
}

void server_end::make_instance(COB_THIS* session, std::uint32_t sequence, const std::u16string& class_name) {
    if (has_lost_caller()) return;
    const objmgr::nesting_scope nesting(session);
    value_record holder;
    sql::served_call call(session);
    OB_OBJECT* const object = make_for_others(session, class_name, holder);
    call.end(!object);
    failure error = take_script_error(session);
    if (!error && !object) error = fail(failures::no_such_class, {class_name});
    const std::uint32_t number = error ? 0 : hand_out(own_session_.get(), object);
    link().trace().message(trace_object_life, error::object_made,
                           {own_session_->getSessionId(), class_name, number, error.outcome(), error.bits()});
    if (error) {
        ot_free_out_node(session, &holder);
        return answer_error(error, sequence);
    }
    message reply = session_reply(reply_kind::instance, sequence);
    reply.write_uint32(number);
    ot_free_out_node(session, &holder);
    answer(std::move(reply));
}

// ---- administration

client_info server_end::info() {
    const bool is_busy_now = is_busy();
    const std::scoped_lock guard(info_lock_);
    client_info told = info_;
    told.is_busy = is_busy_now;
    return told;
}

failure server_end::tell_connections(std::uint32_t sequence, message_reader& body) {
    const bool wants_all = body.read_byte() != 0;
    if (body.failed()) return fail(failures::message_cut);
    std::vector<client_info> told{info()};
    const std::shared_ptr<listener> from = link().accepted_by();
    if (wants_all && privilege_ == privilege::administrator && from)
        for (const std::shared_ptr<connection>& each : from->connections()) {
            auto& other = static_cast<server_end&>(each->its_service());
            if (&other != this && other.privilege_ != privilege::none) told.push_back(other.info());
        }
    message reply = session_reply(reply_kind::connections, sequence);
    reply.write_byte(client_info_version);
    reply.write_uint32(static_cast<std::uint32_t>(told.size()));
    for (const client_info& each : told) each.write_to(reply);
    answer(std::move(reply));
    link().trace().message(trace_object_life, error::clients_told,
                           {link().number(), wants_all ? u"TRUE" : u"FALSE", failure().outcome()});
    return {};
}

failure server_end::stop_connection(std::uint32_t sequence, message_reader& body) {
    body.read_text();
    const std::u16string client = body.read_text().value_or(u"");
    if (body.failed()) return fail(failures::message_cut);
    if (privilege_ != privilege::administrator) return fail(failures::needs_administrator);
    const std::shared_ptr<listener> from = link().accepted_by();
    const std::size_t colon = client.find(u':');
    const std::shared_ptr<connection> found =
        from && colon != client.npos
            ? from->find(static_cast<std::uint32_t>(leading_number(client.substr(colon + 1))))
            : nullptr;
    if (!found) return fail(failures::no_such_connection, {client});
    link().trace().message(trace_object_life, error::client_stopped,
                           {link().number(), client, failure().outcome()});
    found->its_service().shut_down();
    answer(session_reply(reply_kind::done, sequence));
    return {};
}

failure server_end::stop_server(std::uint32_t sequence) {
    if (privilege_ != privilege::administrator) return fail(failures::needs_administrator);
    const std::shared_ptr<listener> from = link().accepted_by();
    if (!from) return fail(failures::internal);
    link().trace().message(trace_object_life, error::server_stopped,
                           {link().number(), u"FALSE", failure().outcome()});
    answer(session_reply(reply_kind::done, sequence));
    from->ask_to_stop();
    return {};
}

// ---- the end

void server_end::shut_down() {
    link().trace().message(trace_object_calls | trace_object_life, error::forced_disconnect, {0u});
    end_later(reason::server_ends);
}
void server_end::end_after_loss() { end_later(reason::client_is_lost); }

// Ends the session on its own thread. While a client waits for that, "connectionend" may call it back.
void server_end::end_later(reason why, std::uint32_t sequence, const std::optional<std::u16string>& call_id) {
    // The request of a web gateway has arrived completely, and its session ends by itself.
    if (serves_gateway_ || is_ending_.exchange(true)) return;
    const slots::counted<OB_REQUEST> work(slots::make<session_work>(
        why == reason::client_leaves ? session_work::awaited : session_work::for_client,
        [self = share(), this, why, sequence](COB_THIS* session) { end(session, why, sequence); }));
    if (work && call_id) work->setCallIdFromText(call_id->c_str());
    // Without a session there is nothing to end but the connection.
    if (!add_to_session(work.get())) let_go();
}

void server_end::end(COB_THIS* session, reason why, std::uint32_t sequence) {
    failure error;
    std::uint16_t ignored;
    if (why == reason::client_leaves)
        static_cast<void>(sql::take_refusal(session));  // forgets work that was lost in earlier calls
    else
        sql::give_up_session(session);
    if (privilege_ != privilege::none)
        error = fire(session, system_type::application::slot::connectionend, ignored);
    if (why == reason::client_leaves)
        if (const shr::db::outcome kept = sql::settle(session); !kept && !error)
            error = fail(failures::work_refused,
                         {u"The server has lost what was not committed: " + kept.message});
    link().trace().message(
        trace_connection, error::server_leaves_client,
        {link().number(), texts_.user, texts_.connect_string, 0u, error.outcome(), error.bits()});
    if (client_) client_->destroyProxies();
    if (why == reason::client_leaves && error)
        answer_error(error, sequence);
    else if (why == reason::client_leaves)
        answer(session_reply(reply_kind::done, sequence));
    else if (why == reason::server_ends)
        answer(session_request(request_kind::was_disconnected));
    let_go();
}

// Closes the connection, and releases the session, which ends when it has served all its requests.
void server_end::let_go() {
    const std::shared_ptr<conversation> kept = share();
    privilege_ = privilege::none;
    is_ending_ = true;
    close();
    take_all_back();
    client_ = {};
    own_session_ = {};
    if (const std::shared_ptr<listener> from = link().accepted_by()) from->forget(link());
}

}  // namespace distrib

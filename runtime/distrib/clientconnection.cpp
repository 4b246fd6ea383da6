#include "clientconnection.h"

#include "appserver/client.h"
#include "calltrace.h"
#include "devtools/queries.h"
#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "engine/routineexec.h"
#include "objectsinmessages.h"
#include "objmgr/attachments.h"
#include "objmgr/callscopes.h"
#include "objmgr/prototypes.h"
#include "objmgr/remoteobject.h"
#include "objmgr/variables.h"
#include "sessionwork.h"
#include "systemtypes/enumerations.h"
#include "systemtypes/remote.h"
#include "values/assign.h"
#include "valuetrace.h"
#include "win/machine.h"

namespace distrib {

namespace {

// The client's end of a conversation. The server may call the client's objects, and may end the connection.
class client_end final : public conversation {
  public:
    client_end(connection& link, OB_ILOCAL_SESSION* session) : conversation(link) { set_session(session); }

    void shut_down() override { close(); }

  private:
    failure serve_kind(request_kind kind, const message_pointer& request, message_reader& body) override {
        switch (kind) {
            case request_kind::delete_instance:
            case request_kind::release_instance:
            case request_kind::invoke:
            case request_kind::invoke_posted:
            case request_kind::get_property:
            case request_kind::set_property: return serve_object_request(kind, request, body);
            case request_kind::was_disconnected:
                link().trace().message(trace_connection, error::forced_disconnect, {0u});
                end_later(failures::forced_to_disconnect);
                return {};
            default: return fail(failures::internal);
        }
    }
    void end_after_loss() override { end_later(failures::connection_lost); }

    void end_later(ob_status why) {
        const slots::counted<OB_REQUEST> work(
            slots::make<session_work>(session_work::own, [self = share(), why](COB_THIS*) {
                if (peer_session* const server = self->peer()) server->abandon(fail(why));
            }));
        add_to_session(work.get());
    }
};

// The failure of operations that need a server, while the driver is "Local".
failure not_when_local() { return fail(failures::not_when_local); }

}  // namespace

client_connection::client_connection(COB_THIS* session, OB_OBJECT* object)
    : session_(session),
      object_(object),
      has_error_script_(objmgr::has_event_script(session, ob_get_obinst_class_hndl(session, object),
                                                 system_type::connection::slot::error)) {}

void client_connection::leave_object() {
    object_ = nullptr;
    components_.reset();
    if (!server_) return;
    server_->drop_handler();
    server_->leave_at_once();
}

template <typename Step>
bool client_connection::attempt(Step step) {
    for (;;) {
        last_error = step();
        if (!last_error) return true;
        std::int16_t action = 0;
        const failure why = last_error;
        if (fire_error(why, action, nullptr) != routine_ran) return false;
        if (action != system_type::exceptionaction::item::exceptionretry || !object_) return false;
    }
}

failure client_connection::ask(message request, reply_kind wanted, message_pointer& reply,
                               message_reader& body) {
    if (is_local_) return not_when_local();
    if (components_) return fail(status::not_supported);
    if (!server_ || !server_->is_open()) return fail(failures::not_connected);
    failure error;
    reply = server_->ask(std::make_shared<const message>(std::move(request)), error);
    return error ? error : read_reply(*reply, wanted, body);
}

// ---- the connection

// Ends a session whose connection is lost. Without this call, that happens only when no script runs.
void client_connection::notice_loss() {
    if (server_ && server_->is_open() && server_->talk().is_lost())
        server_->abandon(fail(failures::connection_lost));
}

failure client_connection::open_session() {
    notice_loss();
    if (is_connected()) return fail(failures::already_connected);
    if (same_name(properties.text(property::driver), u"Local")) {
        is_local_ = true;
        privilege_ = privilege::connect;
        return {};
    }
    objmgr::bind_to_this_thread(session_);
    OB_ILOCAL_SESSION* const local = ob_get_local_session(session_);
    const std::shared_ptr<connection> link = connection::make(
        trace, [local](connection& owner) { return std::make_unique<client_end>(owner, local); });
    auto& talk = static_cast<client_end&>(link->its_service());
    if (failure error = link->connect(properties)) return error;
    server_ = slots::counted<peer_session>(slots::make<peer_session>(
        session_, talk.share(), std::shared_ptr<failure_handler>(shared_from_this(), this)));
    if (!server_) return fail(failures::no_memory);

    message request = session_request(request_kind::create_session);
    write_call_id(request, session_);
    request.write_text(win::machine_name());
    request.write_text(win::user_name());
    for (const std::u16string_view name : {property::user, property::password, property::connect_string})
        request.write_text(properties.text(name));
    request.write_uint32(local->getSessionId());
    message_pointer reply;
    message_reader body{{}};
    failure error = ask(std::move(request), reply_kind::session, reply, body);
    server_->set_id(body.read_uint32());
    privilege_ = static_cast<privilege>(body.read_byte());
    if (!error && body.failed()) error = fail(failures::message_cut);
    if (!error && privilege_ == privilege::none)
        error = fail(failures::refused, {properties.text(property::user)});
    if (error) {
        server_->drop_handler();
        server_->abandon(error);
        server_ = {};
    }
    return error;
}

failure client_connection::log_in_at_components() {
    if (components_) return {};
    if (is_local_ || (server_ && server_->is_open())) return fail(failures::already_connected);
    failure error;
    components_ = appserver::log_in(session_, std::shared_ptr<failure_handler>(shared_from_this(), this),
                                    properties, error);
    return error;
}

void client_connection::tell(std::uint16_t message) const {
    trace->message(trace_connection, message, {0u, last_error.outcome(), last_error.bits()});
}

void client_connection::connect() {
    if (same_name(properties.text(property::driver), u"CORBA")) {
        last_error = {};
        return;
    }
    const bool wants_components = appserver::is_driver(properties.text(property::driver));
    attempt([&] { return wants_components ? log_in_at_components() : open_session(); });
    trace->message(trace_connection, error::client_connects,
                   {0u, properties.text(property::application), properties.text(property::location),
                    properties.text(property::driver), last_error.outcome(), last_error.bits()});
}

void client_connection::disconnect() {
    if (is_local_ || components_) {
        is_local_ = false;
        components_.reset();
        last_error = {};
        return;
    }
    notice_loss();
    // The event "error" doesn't fire here: a window often disconnects as it closes, when the server may have
    // gone.
    if (!server_ || !server_->is_open()) {
        last_error = fail(failures::not_connected);
        return;
    }
    attempt([&] { return server_->leave(); });
    tell(error::client_disconnects);
}

void client_connection::hear(const failure& why) {
    last_error = why;
    std::int16_t action = 0;
    const objmgr::nesting_scope nesting(session_);
    fire_error(why, action, nullptr);
}

// ---- objects

OB_OBJECT* client_connection::create_locally(const std::u16string& class_name) {
    value_record made{};
    const bool is_made = ob_create_object_using(session_, &made, nullptr, class_name.c_str()) >= 0;
    last_error = is_made ? failure() : fail(failures::no_such_class, {class_name});
    return is_made ? made.pointer<OB_OBJECT>() : nullptr;
}

OB_OBJECT* client_connection::create_instance(const std::u16string& class_name,
                                              const std::u16string& local_class) {
    if (is_local_) return create_locally(class_name);
    OB_OBJECT* made = nullptr;
    if (components_) {
        attempt([&] {
            return components_ ? components_->create_instance(class_name, local_class, made)
                               : fail(failures::not_connected);
        });
        trace->message(trace_object_life, error::object_made,
                       {0u, class_name, 0u, last_error.outcome(), last_error.bits()});
        return made;
    }
    std::uint32_t number = 0;
    attempt([&] {
        message request = session_request(request_kind::create_instance);
        write_call_id(request, session_);
        request.write_text(class_name);
        message_pointer reply;
        message_reader body{{}};
        if (failure error = ask(std::move(request), reply_kind::instance, reply, body)) return error;
        number = body.read_uint32();
        if (body.failed()) return fail(failures::message_cut);
        made = objects_in_messages(server_->talk(), session_).take_in(number, class_name, local_class);
        return made ? failure() : fail(failures::no_such_class, {class_name});
    });
    trace->message(
        trace_object_life, error::object_made,
        {server_ ? server_->getSessionId() : 0, class_name, number, last_error.outcome(), last_error.bits()});
    return made;
}

void client_connection::create_from_proxy(OB_OBJECT* proxy) {
    const char16_t* own_class = nullptr;
    value_record name{};
    // A local object would have another class than the variables that hold the proxy.
    if (is_local_) {
        last_error = not_when_local();
        return;
    }
    if (proxy->isRemote() || proxy->getClassName(&own_class) < 0 ||
        proxy->getField(system_type::nonvisualobject::field::proxyname, &name) < 0) {
        last_error = fail(failures::internal);
        return;
    }
    const auto* const text =
        name.is_null() ? nullptr : static_cast<const char16_t*>(ot_get_valptr(session_, &name));
    const std::u16string local_class = own_class;
    // Becomes null when a script destroys the proxy in create_instance().
    OB_OBJECT* kept = proxy;
    ob_insert_instance_ref(session_, proxy, &kept);
    OB_OBJECT* const made = create_instance(text ? text : u"", local_class);
    const bool exists = kept;
    ob_clear_instance_ref_no_del(session_, &kept);
    if (!made || !exists) return;
    session_->attached->get<proxied_classes>().all.insert_or_assign(text ? text : u"", local_class);
    OB_OBJECT_REMOTE* const remote = as_proxy(made);
    if (remote && remote->setActualClass(local_class.c_str()) < 0) {
        last_error = fail(failures::no_such_class, {local_class});
        return;
    }
    static_cast<OB_OBJECT_SYSTEM*>(proxy)->transferReferences(made);
}

OB_OBJECT* client_connection::look_up(const std::u16string& component, const std::u16string& local_class,
                                      const std::u16string& home) {
    OB_OBJECT* found = nullptr;
    if (server_) {
        last_error = fail(status::not_supported);
        return nullptr;
    }
    attempt([&] {
        return components_ ? components_->look_up(component, local_class, home, found)
                           : fail(failures::not_connected);
    });
    return found;
}

// ---- administration

failure client_connection::administer(message request) {
    if (is_local_) return not_when_local();
    if (server_ && privilege_ != privilege::administrator) return fail(failures::needs_administrator);
    message_pointer reply;
    message_reader body{{}};
    return ask(std::move(request), reply_kind::done, reply, body);
}

void client_connection::stop_server() {
    attempt([&] {
        message request = session_request(request_kind::stop_server);
        write_call_id(request, session_);
        request.write_boolean(false);
        return administer(std::move(request));
    });
    tell(error::server_stop_asked);
}

void client_connection::stop_connection(const std::u16string& client) {
    attempt([&] {
        message request = session_request(request_kind::stop_connection);
        write_call_id(request, session_);
        request.write_text(client);
        request.write_boolean(false);
        return administer(std::move(request));
    });
    trace->message(trace_connection, error::client_stop_asked,
                   {0u, client, last_error.outcome(), last_error.bits()});
}

std::vector<client_info> client_connection::list_clients() {
    std::vector<client_info> clients;
    attempt([&] {
        message request = session_request(request_kind::get_connection_info);
        request.write_boolean(true);
        message_pointer reply;
        message_reader body{{}};
        clients.clear();
        if (failure error = ask(std::move(request), reply_kind::connections, reply, body)) return error;
        const std::uint8_t version = body.read_byte();
        if (version > client_info_version) return fail(failures::unknown_version, {std::uint32_t(version)});
        for (std::uint32_t count = body.read_uint32(); count && !body.failed(); --count)
            clients.push_back(client_info::read(body, version));
        return body.failed() ? fail(failures::message_cut) : failure();
    });
    tell(error::clients_asked);
    if (last_error) clients.clear();
    return clients;
}

// ---- the event "error"

static constexpr error_event event_of_connections{system_type::connection::slot::error, 2};

std::uint32_t client_connection::fire_error(const failure& why, std::int16_t& action,
                                            value_record* substitute) {
    return fire_error_event(session_, object_, event_of_connections, why, action, substitute);
}

void client_connection::trace_call(const told_call& call) {
    if (!call.member.empty() || call.values.empty())
        distrib::trace_call(*trace, {kind_of(call.kind, call.is_posted), 0, call.object, call.class_name,
                                     call.member.c_str(), nullptr, call.values.size()});
    if (call.values.empty()) return;
    const traced_values values(*trace, call.member.empty() ? u"Read Invoke Reply:" : u"Write " + call.member);
    for (const value_record& each : call.values) {
        const value_record* const value =
            each.is_packet() ? objmgr::packet_target(session_, *each.pointer<ot_refpak>()) : &each;
        if (value) trace_value(*trace, session_, call.member.empty() ? u"Read" : u"Write", *value);
    }
}

ob_status client_connection::handle(const failure& why, value_record* substitute, OB_OBJECT* exception) {
    last_error = why;
    return answer_failure(session_, object_, event_of_connections, why, substitute, exception);
}

}  // namespace distrib

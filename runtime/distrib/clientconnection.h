// The native part of an object of the class `connection`: a client of a server.
//
// When an operation fails, the object's event "error" fires, whose script may have the operation repeated.
// The outcome is in last_error.
#pragma once

#include "clientinfo.h"
#include "connectionsettings.h"
#include "peersession.h"
#include "serverend.h"

namespace distrib {

class client_connection final : public connection_settings, public failure_handler {
  public:
    client_connection(COB_THIS* session, OB_OBJECT* object);

    void leave_object() override;
    bool is_connected() const { return is_local_ || components_ || (server_ && server_->is_open()); }
    void connect();
    void disconnect();
    // Returns null after a failure. The proxy's class is the first of the two names that the session knows.
    OB_OBJECT* create_instance(const std::u16string& class_name, const std::u16string& local_class);
    // Makes an instance of the class that the proxy names. All variables that refer to the proxy then refer
    // to the instance.
    void create_from_proxy(OB_OBJECT* proxy);
    // See other_server::look_up(). Fails for this system's own servers, which have no components.
    OB_OBJECT* look_up(const std::u16string& component, const std::u16string& local_class,
                       const std::u16string& home);
    void stop_server();
    void stop_connection(const std::u16string& client);
    // Returns an empty list after a failure.
    std::vector<client_info> list_clients();

  private:
    ob_status handle(const failure& why, value_record* substitute, OB_OBJECT* exception) override;
    bool may_send_again() const override { return has_error_script_; }
    void hear(const failure& why) override;
    bool is_traced() const override {
        return trace->is_on(trace_object_calls | trace_object_life | trace_arguments);
    }
    void trace_call(const told_call& call) override;
    // Returns routine_ran when the event has a script, which sets `action`.
    std::uint32_t fire_error(const failure& why, std::int16_t& action, value_record* substitute);

    // Repeats the step until it succeeds, or until no script of the event "error" asks for another try.
    template <typename Step>
    bool attempt(Step step);
    void notice_loss();
    failure open_session();
    failure log_in_at_components();
    // Sends the request and reads the head of its reply.
    failure ask(message request, reply_kind wanted, message_pointer& reply, message_reader& body);
    failure administer(message request);
    // Writes a trace line with the outcome of the last operation.
    void tell(std::uint16_t message) const;
    OB_OBJECT* create_locally(const std::u16string& class_name);

    COB_THIS* const session_;
    OB_OBJECT* object_;  // null after it has been destroyed
    const bool has_error_script_;
    // One of these three is set while the object is connected.
    slots::counted<peer_session> server_;
    std::unique_ptr<other_server> components_;
    bool is_local_ = false;
    privilege privilege_ = privilege::none;
};

}  // namespace distrib

// What stands behind an object of the class `connection`: a client of a server.
//
// Each operation that fails asks the object's event "error" what to do: it may have it tried again. What is
// left is told by last_error.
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
    // Null after a failure. The class here is that of the first name that the session knows.
    OB_OBJECT* create_instance(const std::u16string& class_name, const std::u16string& local_class);
    // All that refer to the proxy refer to the new object afterwards. The proxy tells the name of its class.
    void create_from_proxy(OB_OBJECT* proxy);
    // See other_server; only that has components.
    OB_OBJECT* look_up(const std::u16string& component, const std::u16string& local_class,
                       const std::u16string& home);
    void stop_server();
    void stop_connection(const std::u16string& client);
    // Null after a failure.
    std::vector<client_info> list_clients();

  private:
    ob_status handle(const failure& why, value_record* substitute, OB_OBJECT* exception) override;
    bool may_send_again() const override { return has_error_script_; }
    void hear(const failure& why) override;
    bool is_traced() const override {
        return trace->is_on(trace_object_calls | trace_object_life | trace_arguments);
    }
    void trace_call(const told_call& call) override;
    // routine_ran when the event has a script; it tells the action.
    std::uint32_t fire_error(const failure& why, std::int16_t& action, value_record* substitute);

    // Until it succeeds or nobody wants another try.
    template <typename Step>
    bool attempt(Step step);
    void notice_loss();
    failure open_session();
    failure log_in_at_components();
    // Sends the request and reads the head of its reply.
    failure ask(message request, reply_kind wanted, message_pointer& reply, message_reader& body);
    failure administer(message request);
    // A line of the trace with the outcome.
    void tell(std::uint16_t message) const;
    OB_OBJECT* create_locally(const std::u16string& class_name);

    COB_THIS* const session_;
    OB_OBJECT* object_;  // null when it has ended
    const bool has_error_script_;
    // While it is connected, one of them.
    slots::counted<peer_session> server_;
    std::unique_ptr<other_server> components_;
    bool is_local_ = false;
    privilege privilege_ = privilege::none;
};

}  // namespace distrib

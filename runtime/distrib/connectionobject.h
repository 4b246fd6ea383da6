// What stands behind an object of the class `connection`: before it is connected, the settings alone; then
// also one of the kinds of connection. The object's field `interface` has its address.
#pragma once

#include <memory>
#include <string_view>
#include <vector>

#include "connectiontrace.h"
#include "connectproperties.h"
#include "failures.h"
#include "shr/datetime.h"

class OB_OBJECT;

namespace distrib {

struct client_info {
    std::u16string location, user, client, connect_user, connect_string;
    shr_datetime connected{}, last_call{};
    std::int32_t calls = 0;
    bool is_busy = false;
};

// Shared by the object and its connection, on the thread of their session.
struct connection_settings {
    connect_properties properties;
    std::shared_ptr<connection_trace> trace = std::make_shared<connection_trace>();
    failure last_error;  // of the script's own calls
};

// A connection to a server as scripts use it. Each operation may run the object's event `error`, which can
// have it tried again.
class server_connection {
  public:
    virtual ~server_connection() = default;
    virtual ob_status disconnect() = 0;
    // Without a local class the proxy is of the class of the server.
    virtual ob_status create_instance(std::u16string_view class_name, std::u16string_view local_class,
                                      OB_OBJECT** made) = 0;
    virtual ob_status create_instance_from_proxy(OB_OBJECT* proxy) = 0;
    virtual ob_status lookup(std::u16string_view component, std::u16string_view class_name,
                             OB_OBJECT** found) = 0;
    virtual ob_status stop_connection(std::u16string_view client) = 0;
    virtual ob_status stop_server() = 0;
    virtual ob_status list_clients(std::vector<client_info>& clients) = 0;
};

}  // namespace distrib

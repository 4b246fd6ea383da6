// A service understands the messages of a connection. Each connection has one of its own, as long as it
// lasts.
#pragma once

#include <functional>
#include <memory>

#include "message.h"

namespace distrib {

class connection;

// All but is_busy() is called on the thread that receives or that of a listener, which must not be kept
// waiting for anything that this end does.
class service {
  public:
    virtual ~service() = default;
    // It answers requests itself, also those that it refuses.
    virtual void serve(message_pointer request) = 0;
    virtual void take_reply(message_pointer reply) = 0;
    // The other end has gone. Once, and nothing is received any more.
    virtual void connection_lost() = 0;
    // This end wants no more of the connection, and the service is to close it.
    virtual void shut_down() = 0;
    virtual bool is_busy() = 0;
    // Whether the other end has said who it is.
    virtual bool has_begun() const { return true; }
};

// The service goes before its connection.
using service_maker = std::function<std::unique_ptr<service>(connection& owner)>;

}  // namespace distrib

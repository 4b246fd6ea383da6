// A service understands the messages of a connection. Each connection has one of its own, as long as it
// lasts.
#pragma once

#include <functional>
#include <memory>

#include "message.h"

namespace distrib {

class connection;

// Threads that receive or listen call these functions, so none of them may wait.
class service {
  public:
    virtual ~service() = default;
    // Must answer each request, even if it refuses it.
    virtual void serve(message_pointer request) = 0;
    virtual void take_reply(message_pointer reply) = 0;
    // Called once, when the other end has gone. Nothing is received afterwards.
    virtual void connection_lost() = 0;
    // Asks the service to end the conversation and close the connection.
    virtual void shut_down() = 0;
    virtual bool is_busy() = 0;
    // Whether the other end has begun a session.
    virtual bool has_begun() const { return true; }
};

// The service is destroyed before its connection.
using service_maker = std::function<std::unique_ptr<service>(connection& owner)>;

}  // namespace distrib

// Services understand the messages of a connection. Each connection makes one of every kind when it begins.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string_view>

#include "failures.h"
#include "message.h"

namespace distrib {

class connection;

// How a request was taken. The connection tells the other end of a failure, unless the service has done so.
struct served {
    failure error;
    bool answered = false;
};

class service {
  public:
    virtual ~service() = default;
    // On the thread that receives, which must not be kept waiting for anything that this end does.
    virtual served serve(message_pointer request) = 0;
    // The other end has gone. Once, and nothing is served any more.
    virtual void connection_lost() = 0;
    // This end closes the connection: with a reason for the other end, or because it was idle or is no longer
    // wanted.
    virtual void shut_down(std::optional<std::u16string_view> reason) = 0;
    // Whether the connection may be closed after so many idle milliseconds.
    virtual bool may_time_out(std::uint32_t idle) = 0;
};

using service_maker = std::function<std::unique_ptr<service>(connection& owner)>;
// For connections that begin later. Number 255 is for the errors of connections.
void register_service(std::uint8_t number, service_maker maker);

}  // namespace distrib

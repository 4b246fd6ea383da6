// Drivers carry whole messages between the two ends of a connection, without reading them.
//
// A driver opens links and, for servers, doors at which the links of clients arrive. Connections choose
// drivers by name. A name can bring its library: Foo@foodrv.so means the driver Foo, for which functions of
// the library open sockets (include/connectiondriver.h); later, Foo alone will do.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "connectiondriver.h"
#include "connectiontrace.h"
#include "distrib/connectproperties.h"
#include "distrib/failures.h"
#include "message.h"
#include "win/reading.h"

namespace distrib {

// The callbacks of a link.
class link_owner {
  public:
    virtual ~link_owner() = default;
    // Called for one message after the other, on a thread of the driver or of a sender.
    virtual void received(message_pointer arrived) = 0;
    // Called once when the other end has gone and all its messages are received, but not after close().
    virtual void link_lost() = 0;
};

// One end of a connection. Any thread may send and close. The destructor closes it, also within received().
class link {
  public:
    virtual ~link() = default;
    // Begins to receive. The driver keeps the owner alive only during its callbacks.
    [[nodiscard]] virtual failure start(std::weak_ptr<link_owner> owner) = 0;
    // Never waits for the other end to work on earlier messages. The message must not change any more.
    [[nodiscard]] virtual failure send(message_pointer sent) = 0;
    // Waits until at most so many bytes are left to be sent, for an answer that is made in parts. Returns
    // false when the other end has gone, or takes nothing for a minute, which ends the link.
    [[nodiscard]] virtual bool wait_until_taken(std::size_t) { return true; }
    // Called when the other end has been admitted. Before, a link that arrived at a door accepts only small
    // messages, and ends when the other end leaves more than a few unread.
    virtual void trust() {}
    // Whether the link sends messages with lent parts (message.h).
    virtual bool can_borrow() const { return false; }
    // Messages already sent still arrive. Nothing more is received but the message just being delivered.
    virtual void close() = 0;
    // May be true before link_lost() is called, while data from the other end is still unread.
    virtual bool has_lost_other_end() const { return false; }
    // Ends the link as if the other end had gone, unless data from there is still unread.
    virtual void drop_if_silent() {}
    // Lets a thread that waits for an answer read it itself. Null when that would not be faster.
    virtual std::shared_ptr<win::waiting_reader> reader() { return nullptr; }
};

// Listens for links. After it is destroyed no link arrives any more, except for one that is being accepted.
class door {
  public:
    virtual ~door() = default;
};

// What was opened, or why it was not.
template <typename Opened>
struct outcome {
    std::unique_ptr<Opened> opened;
    failure error;
};

struct link_request {
    std::u16string location, application;
    const connect_properties& properties;  // valid during the call only
    std::shared_ptr<connection_trace> trace;
};
// Called for each link that arrives, on a thread of the driver or of the client that connects.
using link_taker = std::function<void(std::unique_ptr<link> arrived)>;

// Fail for drivers that don't exist.
[[nodiscard]] outcome<link> connect_by(std::u16string_view driver, const link_request& request);
[[nodiscard]] outcome<door> listen_by(std::u16string_view driver, const link_request& request,
                                      link_taker taker);

// Connections within the process. They ignore the address, so only one door can be open at a time.
outcome<link> connect_in_process(const link_request& request);
outcome<door> listen_in_process(const link_request& request, link_taker taker);
// A link without another end: its owner receives each message itself, before send() returns.
outcome<link> connect_locally(const link_request& request);

// TCP ports, and pipes on this machine. The property TimeOut has the milliseconds that the other end gets to
// finish when a link is closed.
outcome<link> connect_to_port(const link_request& request);
outcome<door> listen_at_port(const link_request& request, link_taker taker);
outcome<link> connect_to_pipe(const link_request& request);
outcome<door> listen_at_pipe(const link_request& request, link_taker taker);
outcome<link> connect_by_library(open_driver_socket* open, const link_request& request);
outcome<door> listen_by_library(open_driver_socket* open, const link_request& request, link_taker taker);

// For drivers: write to the trace the size of a message that was sent or received and, if asked for, its
// bytes, but no passwords.
void trace_sent(connection_trace& trace, const message& sent);
void trace_received(connection_trace& trace, const message& received);

}  // namespace distrib

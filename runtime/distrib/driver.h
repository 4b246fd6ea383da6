// Drivers carry whole messages between the two ends of a connection. They know nothing of what these mean.
//
// A driver opens links and, if it has two ends, doors at which links arrive. Connections choose drivers by
// name. A name can bring its library: Foo@foodrv.so means the driver Foo, whose functions GetConnection_Foo
// and GetListener_Foo the library exports; later, Foo alone will do.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "connectiontrace.h"
#include "distrib/connectproperties.h"
#include "distrib/failures.h"
#include "message.h"
#include "win/reading.h"

namespace distrib {

// What a link tells its owner.
class link_owner {
  public:
    virtual ~link_owner() = default;
    // On a thread of the driver, or that of a sender in the same connection; one message after the other.
    virtual void received(message_pointer arrived) = 0;
    // Once, when the other end has gone and all that it sent has been received. Not after a close().
    virtual void link_lost() = 0;
};

// One end. Any thread may send and close. Destroying closes, also within received().
class link {
  public:
    virtual ~link() = default;
    // Nothing is received before. The driver keeps the owner alive only while it calls it.
    [[nodiscard]] virtual failure start(std::weak_ptr<link_owner> owner) = 0;
    // Never waits for the other end to work on earlier messages. Nobody changes the message any more.
    [[nodiscard]] virtual failure send(message_pointer sent) = 0;
    // For who sends in parts: until no more than so many bytes of what was sent are left. False when the
    // other end has gone, or takes nothing for a minute, which ends the link.
    [[nodiscard]] virtual bool wait_until_taken(std::size_t) { return true; }
    // Until then a link that came to a door takes small messages alone, and goes when its other end leaves
    // more than a few unread.
    virtual void trust() {}
    // Whether it sends messages with lent parts.
    virtual bool can_borrow() const { return false; }
    // What was sent still arrives. Nothing more is received, but for what is being received just now.
    virtual void close() = 0;
    // Known before all that it has sent has been received, and before link_lost().
    virtual bool has_lost_other_end() const { return false; }
    // As if the other end had gone, unless it has sent what is still to be read.
    virtual void drop_if_silent() {}
    // For a thread that waits for what arrives, to receive it itself. Null when that would be no gain.
    virtual std::shared_ptr<win::waiting_reader> reader() { return nullptr; }
};

// Where links arrive. Destroying it stops it: no link comes any more, but for one that is being accepted.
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
    const connect_properties& properties;  // for the call alone
    std::shared_ptr<connection_trace> trace;
};
// On a thread of the driver or of the one who connects. It takes the link, or destroys it.
using link_taker = std::function<void(std::unique_ptr<link> arrived)>;

using open_link = outcome<link> (*)(const link_request& request);
using open_door = outcome<door> (*)(const link_request& request, link_taker taker);

// Takes the place of one with that name. Without a function the driver can't do that.
void register_driver(std::u16string_view name, open_link links, open_door doors);
// Fail for drivers that don't exist.
[[nodiscard]] outcome<link> connect_by(std::u16string_view driver, const link_request& request);
[[nodiscard]] outcome<door> listen_by(std::u16string_view driver, const link_request& request,
                                      link_taker taker);

// Within the process, whatever the address: one door at a time.
outcome<link> connect_in_process(const link_request& request);
outcome<door> listen_in_process(const link_request& request, link_taker taker);
// Without another end: what is sent is received by the owner, before send() returns.
outcome<link> connect_locally(const link_request& request);

// Ports of TCP, and pipes of this machine. The property TimeOut has the milliseconds that the other end gets
// to finish.
outcome<link> connect_to_port(const link_request& request);
outcome<door> listen_at_port(const link_request& request, link_taker taker);
outcome<link> connect_to_pipe(const link_request& request);
outcome<door> listen_at_pipe(const link_request& request, link_taker taker);

// For drivers: the size of a block that was sent or has been received and, if asked for, its bytes, without
// those that hold a password.
void trace_sent(connection_trace& trace, const message& sent);
void trace_received(connection_trace& trace, const message& received);

}  // namespace distrib

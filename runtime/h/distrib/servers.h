// What the class `connection` needs for servers of all protocols.
#pragma once

#include <span>
#include <string>

#include "distrib/connectproperties.h"
#include "distrib/failures.h"
#include "objmgr/names.h"
#include "objmgr/objects.h"
#include "values/value.h"

namespace sysfunc {
class variable;
}

namespace distrib {

// A call, for the trace that a program can switch on.
struct told_call {
    std::uint32_t kind;  // the kind of request, as marshalers number it
    bool is_posted;
    std::uint32_t object;
    const char16_t* class_name;
    std::u16string member;
    std::span<const value_record> values;  // the arguments, or the result when `member` is empty
};

// Handles failures of calls to the other end. Without a handler, a failure becomes a runtime error.
class failure_handler {
  public:
    virtual ~failure_handler() = default;
    // Returns status::ok to go on with the value in `substitute`, status::send_again to repeat the call, or a
    // failure after raising the error: `exception` if there is one.
    virtual ob_status handle(const failure& why, value_record* substitute,
                             OB_OBJECT* exception = nullptr) = 0;
    // Returns false when handle() never answers status::send_again.
    virtual bool may_send_again() const = 0;
    // Called for failures outside of awaited calls: the other end has gone, or has refused a posted call.
    virtual void hear(const failure& why) = 0;
    virtual bool is_traced() const { return false; }
    virtual void trace_call(const told_call&) {}
};

// Raises the exception or, if there is none, the failure as a runtime error.
void raise(COB_THIS* session, const failure& why, OB_OBJECT* exception = nullptr);

// How a class declares its event "error", which fires when a call to a server fails.
struct error_event {
    std::uint16_t slot;
    unsigned null_texts;  // number of further text arguments, which are null
};
// Returns routine_ran when the event has a script, which sets `action`.
std::uint32_t fire_error_event(COB_THIS* session, OB_OBJECT* object, const error_event& event,
                               const failure& why, std::int16_t& action, value_record* substitute);
// Fires the event and carries out its action; returns what failure_handler::handle() returns. Raises the
// failure when the object is null or has no script for the event.
ob_status answer_failure(COB_THIS* session, OB_OBJECT* object, const error_event& event, const failure& why,
                         value_record* substitute, OB_OBJECT* exception);

// Proxy classes of the session that have other names than the server's classes. The keys are the server's
// names.
struct proxied_classes {
    // Replaces the names of proxy classes in a signature, which has them as "Cname.", by the server's names.
    std::u16string told(std::u16string signature) const;

    objmgr::name_map<std::u16string> all;
};

// A log-in at a server that does not speak this system's own protocol. It lasts as long as this object.
class other_server {
  public:
    virtual ~other_server() = default;
    // Makes an instance. `made` is its proxy, which no variable holds yet; its class is the first of the two
    // names that the session knows. `local_class` may be empty.
    virtual failure create_instance(const std::u16string& name, const std::u16string& local_class,
                                    OB_OBJECT*& made) = 0;
    // Finds the object that makes the component's instances, or another object of that name. When `component`
    // is empty, `local_class` names it. When `home` is not empty, the object must have that interface.
    virtual failure look_up(const std::u16string& component, const std::u16string& local_class,
                            const std::u16string& home, OB_OBJECT*& found) = 0;
};

// Returns the name of the class that the script has declared the variable with.
std::u16string class_of_variable(COB_THIS* session, const sysfunc::variable& target);

// Returns the properties of an object of the class `connection`; null while it is not connected.
const connect_properties* properties_when_connected(COB_THIS* session, OB_OBJECT* connection);

}  // namespace distrib

// What the class `connection` has in common for all servers, whatever they speak.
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

// A call for the trace that a program may have asked for.
struct told_call {
    std::uint32_t kind;  // as marshalers number requests
    bool is_posted;
    std::uint32_t object;
    const char16_t* class_name;
    std::u16string member;
    std::span<const value_record> values;  // those that are sent; then the result, and no member
};

// Is told what goes wrong in calls to the other end. Without one, a failure is a runtime error.
class failure_handler {
  public:
    virtual ~failure_handler() = default;
    // status::ok to go on with the value, status::send_again, or a failure when the error has been raised:
    // the exception, if there is one.
    virtual ob_status handle(const failure& why, value_record* substitute,
                             OB_OBJECT* exception = nullptr) = 0;
    // False when handle() never answers status::send_again.
    virtual bool may_send_again() const = 0;
    // What no call can be told: the other end has gone, wants no more, or has refused what was posted.
    virtual void hear(const failure& why) = 0;
    virtual bool is_traced() const { return false; }
    virtual void trace_call(const told_call&) {}
};

// Makes a failure the runtime error that scripts know, or raises the exception that tells it.
void raise(COB_THIS* session, const failure& why, OB_OBJECT* exception = nullptr);

// The event "error" of an object that speaks to servers, as its class declares it.
struct error_event {
    std::uint16_t slot;
    unsigned null_texts;  // behind that of the error
};
// routine_ran when it has a script, which tells the action.
std::uint32_t fire_error_event(COB_THIS* session, OB_OBJECT* object, const error_event& event,
                               const failure& why, std::int16_t& action, value_record* substitute);
// Does what the event says, as failure_handler::handle() is to. Without an object, and without a script, the
// failure is raised.
ob_status answer_failure(COB_THIS* session, OB_OBJECT* object, const error_event& event, const failure& why,
                         value_record* substitute, OB_OBJECT* exception);

// Classes of a server that the session knows by proxies of other names: these, by the names that the server
// has.
struct proxied_classes {
    // A signature as the server has it, where classes stand as "Cname.".
    std::u16string told(std::u16string signature) const;

    objmgr::name_map<std::u16string> all;
};

// A log-in at a server that speaks otherwise than this system's own ones. It ends with this.
class other_server {
  public:
    virtual ~other_server() = default;
    // A proxy that has no holder yet. The class here is that of the first name that the session knows; the
    // second may be empty.
    virtual failure create_instance(const std::u16string& name, const std::u16string& local_class,
                                    OB_OBJECT*& made) = 0;
    // What makes the component's instances, or another object that has its name. Without a name the class
    // tells it. The home is the interface that the object must have, if one is told.
    virtual failure look_up(const std::u16string& component, const std::u16string& local_class,
                            const std::u16string& home, OB_OBJECT*& found) = 0;
};

// The class that a script has declared the variable with, which tells what it wants.
std::u16string class_of_variable(COB_THIS* session, const sysfunc::variable& target);

// What a script has told an object of the class `connection`, while that is connected; null otherwise.
const connect_properties* properties_when_connected(COB_THIS* session, OB_OBJECT* connection);

}  // namespace distrib

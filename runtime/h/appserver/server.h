// Serves the classes of a program to CORBA clients.
#pragma once

#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "objmgr/session.h"
#include "orb/orb.h"

namespace appserver {

struct component_property {
    std::u16string name, value;
};
struct serving {
    std::string application;  // the first part of the components' names
    orb::settings orb;
    std::vector<component_property> properties;  // scripts read them by keyword
    std::string names = {};  // HOST:PORT of a name service where the components are registered; may be empty
    orb::ssl_settings ssl = {};  // where `orb` listens with SSL
    // For a program in development: returns the library for the next session. Any thread may call it.
    std::function<std::u16string()> live_library = {};
};
// Whether a property is "true". It is found by its short name, or by the long one of component settings.
bool is_switched_on(std::span<const component_property> properties, std::u16string_view name);

class hosted_program {
  public:
    virtual ~hosted_program() = default;
    // Returns HOST:PORT, where clients connect.
    virtual std::string address(bool ssl = false) const = 0;
};

// The session is the first one of the process; its application's events are not run. The program is served
// until the result is destroyed, which waits for running calls. Returns null when the address can't be used
// or the name service does not answer.
std::unique_ptr<hosted_program> serve(COB_THIS* session, serving wanted);

// Returns the interfaces of a program's components in IDL; empty when IDL does not allow the application's
// name.
std::string write_idl(COB_THIS* session, const std::string& application);

}  // namespace appserver

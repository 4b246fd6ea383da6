// Hosts the classes of a program for all who speak CORBA.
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
    std::string application;  // the first part of the names of components
    orb::settings orb;
    std::vector<component_property> properties;  // scripts read them by keyword
    std::string names = {};                      // a name service that is to know the components, HOST:PORT
    orb::ssl_settings ssl = {};                  // where `orb` listens with SSL
    // While people change the program: gives the library that the next session has. Any thread may ask.
    std::function<std::u16string()> live_library = {};
};
// Whether a property is "true", by its name or by that which the component's own settings have for it.
bool is_switched_on(std::span<const component_property> properties, std::u16string_view name);

class hosted_program {
  public:
    virtual ~hosted_program() = default;
    // Where clients find it, HOST:PORT.
    virtual std::string address(bool ssl = false) const = 0;
};

// The session is the first one of the process; its application's events are not run. It serves until the
// result ends, which lets running calls end first. Null when nothing can listen there, or no name service
// answers.
std::unique_ptr<hosted_program> serve(COB_THIS* session, serving wanted);

// The interfaces of a program's components, in the language that CORBA tools read. Empty when the
// application's name can't be one there.
std::string write_idl(COB_THIS* session, const std::string& application);

}  // namespace appserver

#include "names.h"

namespace appserver {

namespace {

constexpr char already_bound[] = "IDL:omg.org/CosNaming/NamingContext/AlreadyBound:1.0";

}  // namespace

// A name is a sequence of parts, each followed by a kind, which is empty here.
orb::outcome bound_names::ask(const char* operation, const std::string& name, orb::handle object) const {
    const auto write = [&](orb::stream& to) {
        to.write_count(name.empty() ? 1 : 2);
        to.write_string(application_), to.write_string("");
        if (!name.empty()) to.write_string(name), to.write_string("");
        if (object) to.write_object(object);
    };
    // Releases the new context, since it is found by its name.
    const auto read = [](const orb::outcome& done, orb::stream& from) {
        if (done) held_reference(from.read_object());
    };
    const bool gives_object = name.empty();
    return orb::open_adapter()->invoke(
        service_.get(),
        {.operation = operation, .arguments = write, .reply = gives_object ? orb::reader(read) : nullptr});
}

bool bound_names::begin(const std::string& service, std::string application) {
    application_ = std::move(application);
    orb::handle found = 0;
    if (!orb::open_adapter()->find("corbaloc::1.2@" + service + "/NameService", found)) return false;
    service_ = held_reference(found);
    const orb::outcome made = ask("bind_new_context", {});
    return made || made.exception_id == already_bound;
}

bool bound_names::bind(const std::string& name, orb::handle object) {
    if (!ask("rebind", name, object)) return false;
    names_.push_back(name);
    return true;
}

// Failures don't matter: a name service that has gone has forgotten the names.
bound_names::~bound_names() {
    for (const std::string& each : names_) static_cast<void>(ask("unbind", each));
}

}  // namespace appserver

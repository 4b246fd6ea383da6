#include "names.h"

namespace appserver {

namespace {

constexpr char already_bound[] = "IDL:omg.org/CosNaming/NamingContext/AlreadyBound:1.0";

}  // namespace

// A name is a sequence of parts, each with a kind, which none has here.
orb::outcome bound_names::ask(const char* operation, const std::string& name, orb::handle object) const {
    const auto write = [&](orb::stream& to) {
        to.write_count(name.empty() ? 1 : 2);
        to.write_string(application_), to.write_string("");
        if (!name.empty()) to.write_string(name), to.write_string("");
        if (object) to.write_object(object);
    };
    // The context that is made is found by its name.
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

// A service that has gone meanwhile has forgotten them, or will find that nobody answers there.
bound_names::~bound_names() {
    for (const std::string& each : names_) static_cast<void>(ask("unbind", each));
}

}  // namespace appserver

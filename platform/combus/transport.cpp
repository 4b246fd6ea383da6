/*
 * Connects programs to objects, classes and files through the user's bus, the system's bus or the
 * bus of another machine. A request names a service and perhaps a path; find_object() turns that
 * into a place with a bus, a service and a path, and connect(), create() and open_file() then
 * build a proxy for the place or call it. Classes of this process are offered on the user's bus
 * alone. The buses are opened when first needed, and one transport serves the whole process.
 */
#include "com/transport.h"

#include "combus/announcement.h"
#include "combus/learnedtype.h"
#include "combus/machine.h"
#include "combus/names.h"
#include "combus/openedfile.h"
#include "combus/proxy.h"
#include "combus/server.h"
#include "win/utf8.h"

namespace combus {

namespace {

// A bus of this machine, opened at its first use, and again when it has ended.
class own_bus {
  public:
    explicit own_bus(int (*open)(sd_bus**)) : open_(open) {}

    // Opens under the lock, so that threads asking at once share one connection. When opening
    // fails, a connection is still made, with -1 for both descriptors; serve() and retire()
    // therefore ask has_ended() before they use it.
    std::shared_ptr<connection> get() {
        const std::scoped_lock holding(lock_);
        if (!bus_ || bus_->has_ended()) {
            sd_bus* bus = nullptr;
            const int socket = open_(&bus) < 0 ? -1 : sd_bus_get_fd(bus);
            bus_ = connection::start({bus, socket, socket});
        }
        return bus_;
    }

  private:
    int (*const open_)(sd_bus**);
    std::mutex lock_;
    std::shared_ptr<connection> bus_;
};

// The path that a name spells, then the paths above it.
std::vector<std::string> paths_of(std::string name) {
    // `com.example.My-App` becomes `/com/example/My_App`, followed by `/com/example`, `/com` and
    // `/`.
    for (char& each : name) {
        if (each == '.') each = '/';
        if (each == '-') each = '_';  // which paths can't have
    }
    std::vector<std::string> paths{"/" + name};
    // For `/com`, rfind() gives 0; taking at least one character keeps the slash, so the list ends
    // with `/` and the loop stops.
    while (paths.back().size() > 1)
        paths.push_back(paths.back().substr(0, std::max<std::size_t>(paths.back().rfind('/'), 1)));
    return paths;
}

class bus_transport : public com::transport {
  public:
    presence find(const std::u16string& name) override {
        std::shared_ptr<connection> bus;
        return locate(win::to_utf8(name), bus);
    }
    std::vector<std::u16string> names() override;
    HRESULT connect(const com::bus_place& place, const IID& interface, void** object) override;
    HRESULT create(const com::bus_place& place, const IID& interface, void** object) override;
    HRESULT open_file(const com::bus_place& program, const std::u16string& file, const IID& interface,
                      void** object) override;
    HRESULT serve(const std::u16string& name, std::shared_ptr<com::offered_class> offered,
                  std::unique_ptr<com::offer>& made) override {
        // The shared pointer keeps this connection alive during the call, even if another thread
        // makes get() replace it.
        const std::shared_ptr<connection> bus = user_.get();
        if (bus->has_ended()) return RPC_E_SERVER_UNAVAILABLE;
        return bus->served().serve(win::to_utf8(name), std::move(offered), made);
    }
    void retire(const std::u16string& name) override {
        const std::shared_ptr<connection> bus = user_.get();
        if (!bus->has_ended()) bus->served().retire(win::to_utf8(name));
    }
    void classes_have_changed() override { ask_bus(user_.get(), "ReloadConfig"); }

  private:
    presence locate(const std::string& name, std::shared_ptr<connection>& bus);
    HRESULT find_object(const com::bus_place& asked, place& found);

    own_bus user_{sd_bus_open_user}, system_{sd_bus_open_system};
    machines machines_;
};

// Finds the bus that knows the name, the user's bus first.
com::transport::presence bus_transport::locate(const std::string& name, std::shared_ptr<connection>& bus) {
    if (sd_bus_service_name_is_valid(name.c_str()) <= 0) return presence::unknown;
    for (own_bus* const each : {&user_, &system_}) {
        // When neither bus knows the name, `bus` is left at the last one tried, so callers must go
        // by the result and not by the pointer.
        bus = each->get();
        if (const presence found = find_name(bus, name); found != presence::unknown) return found;
    }
    return presence::unknown;
}

std::vector<std::u16string> bus_transport::names() {
    std::vector<std::u16string> all = names_on(user_.get());
    for (std::u16string& each : names_on(system_.get())) all.push_back(std::move(each));
    std::ranges::sort(all);
    // A name may be on both buses. std::unique() drops equal neighbours only, hence the sort
    // before it.
    all.erase(std::unique(all.begin(), all.end()), all.end());
    return all;
}

// Fills `found` step by step: the bus, then the service, then the first path where the service has
// something to use. After a failure `found` may be partly filled and must not be used.
HRESULT bus_transport::find_object(const com::bus_place& asked, place& found) {
    found.service = win::to_utf8(asked.name);
    if (sd_bus_service_name_is_valid(found.service.c_str()) <= 0) return REGDB_E_CLASSNOTREG;
    if (!asked.server.empty()) {
        const HRESULT reached = machines_.reach(win::to_utf8(asked.server), found.bus);
        if (FAILED(reached)) return reached;
    }
    // `found.bus` is set only if a server was named. The name is then looked up on that machine
    // alone; otherwise locate() chooses the bus and sets it.
    if ((found.bus ? find_name(found.bus, found.service) : locate(found.service, found.bus)) ==
        presence::unknown)
        return REGDB_E_CLASSNOTREG;
    std::vector<std::string> paths{win::to_utf8(asked.path)};
    if (asked.path.empty())
        paths = paths_of(found.service);
    else if (sd_bus_object_path_is_valid(paths[0].c_str()) <= 0)
        return MK_E_SYNTAX;
    for (std::string& path : paths) {
        found.path = std::move(path);
        const std::shared_ptr<learned_type> type = learned_type::of(found);
        learned_type::description known;
        if (const HRESULT told = type->get(found, known); FAILED(told)) return told;
        // A path derived from the name must pass has_interface(), else the next one above it is
        // tried. A path that was asked for needs just members, and as it is the only candidate,
        // failing here ends in MK_E_NOOBJECT.
        if (asked.path.empty() ? !type->has_interface() : known->members.empty()) continue;
        // Objects of a class with `class_interface` live in one process, so the proxy calls that connection,
        // not the name.
        found.counts_objects = type->has_interface(class_interface);
        if (!found.counts_objects) return S_OK;
        // The type may be known from a server that has ended since: asking again starts a new one.
        std::string owner = owner_of(found.bus, found.service);
        // If the name still has no owner after this, there is no connection to bind the proxy to,
        // and the result is RPC_E_DISCONNECTED.
        if (owner.empty() && SUCCEEDED(type->learn_again(found, known)))
            owner = owner_of(found.bus, found.service);
        found.service = std::move(owner);
        return found.service.empty() ? RPC_E_DISCONNECTED : S_OK;
    }
    return MK_E_NOOBJECT;
}

HRESULT bus_transport::connect(const com::bus_place& asked, const IID& interface, void** object) {
    *object = nullptr;
    place found;
    const HRESULT looked = find_object(asked, found);
    return FAILED(looked) ? looked : proxy_for(std::move(found))->QueryInterface(interface, object);
}

HRESULT bus_transport::create(const com::bus_place& asked, const IID& interface, void** object) {
    *object = nullptr;
    place found;
    if (const HRESULT looked = find_object(asked, found); FAILED(looked)) return looked;
    // Without the class interface there is nothing to call `New` on, so the caller gets the object
    // at the path, as from connect().
    if (!found.counts_objects) return proxy_for(std::move(found))->QueryInterface(interface, object);
    const answer made = call(found, {std::string(class_interface), "New"});
    if (FAILED(made.status)) return made.status;
    // The answer comes from another process, so its shape is checked before the pointer is used:
    // exactly one value, an object, and not null.
    if (made.values.size() != 1 || made.values[0].vt != VT_DISPATCH || !made.values[0].pdispVal)
        return E_FAIL;
    return made.values[0].pdispVal->QueryInterface(interface, object);
}

HRESULT bus_transport::open_file(const com::bus_place& asked, const std::u16string& file,
                                 const IID& interface, void** object) {
    *object = nullptr;
    // The file is looked up first, on this machine or on the named server, since `there.program`
    // supplies the service when the caller names none.
    found_file there;
    const HRESULT looked = asked.server.empty()
                               ? find_file(file, there)
                               : machines_.find_file(win::to_utf8(asked.server), win::to_utf8(file), there);
    if (FAILED(looked)) return looked;
    const bool is_any_program = asked.name.empty();
    com::bus_place program = asked;
    if (is_any_program) program.name = win::from_utf8(there.program);
    place found;
    const HRESULT reached = find_object(program, found);
    // The caller named no program here, so a missing service or object is reported as a file that
    // can't be opened. With a named program the precise status is passed on.
    if (is_any_program && (reached == REGDB_E_CLASSNOTREG || reached == MK_E_NOOBJECT))
        return MK_E_CANTOPENFILE;
    if (FAILED(reached)) return reached;
    if (!learned_type::of(found)->has_interface(application))
        return is_any_program ? MK_E_CANTOPENFILE : E_NOINTERFACE;
    // Opening comes before the proxy is made, because proxy_for() takes `found` over and leaves it
    // empty.
    const HRESULT opened = combus::open_file(found, there.path);
    return FAILED(opened) ? opened : proxy_for(std::move(found))->QueryInterface(interface, object);
}

}  // namespace

}  // namespace combus

extern "C" __attribute__((visibility("default"))) com::transport* ov_open_transport() {
    // Made once, at the first call, even when threads race for it. It is never deleted, so it
    // outlasts the static destructors at the end of the process.
    static auto* const opened = new combus::bus_transport;
    return opened;
}

// Connects this program's objects with those of others: `combus` over D-Bus, tests in memory.
//
// Objects of other programs are proxies with IDispatch, and with IPersistFile where the program opens files.
// Proxies may be called from any thread. While a call waits, other calls may come in (calls.h).
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "com/dispatch.h"

namespace com {

// An object in another program.
struct bus_place {
    std::u16string name;  // of the program, or of the class, such as `org.freedesktop.Notifications`
    // An empty path stands for the one that the name spells (/org/example/Shop), or for the nearest one above
    // it that has an object.
    std::u16string path;
    std::u16string server;  // another machine; empty for this one
};

// A class that this program serves to others. Each caller gets an object of its own, on a thread of its own.
class offered_class {
  public:
    virtual ~offered_class() = default;

    // The interface on D-Bus that has the members.
    virtual std::u16string interface(const std::u16string& name) { return name; }
    // Called on the thread where the object will be used. After a failure, `reason` is sent to the caller.
    virtual HRESULT create(reference<IDispatch>& made, exception& reason) = 0;
};

// A class that is served under its name. The destructor gives back the name and takes away the objects.
class offer {
  public:
    virtual ~offer() = default;

    // Gives the name back early: its next caller starts another server. Present callers keep their objects.
    virtual void give_up_name() = 0;
    // Whether this program still has the name: another server may have taken it over.
    virtual bool has_name() = 0;
    // For how many milliseconds no other program has had an object here; nothing while one has.
    virtual std::optional<std::uint32_t> unused_for() = 0;
};

// An interface of objects that may end while there are still references to them.
class remote_object : public IUnknown {
  public:
    using parent = IUnknown;
    static constexpr IID id{0x4E0B7D52, 0x19A6, 0x4C83, {0xB5, 0x2F, 0x70, 0xD8, 0x3A, 0x91, 0x0C, 0xE4}};

    // Whether its program still runs. Starts nothing.
    virtual bool is_alive() = 0;
    // A number that changes with the property's value; 0 where only reading the property tells about changes.
    virtual std::uint64_t version_of(DISPID) { return 0; }

  protected:
    ~remote_object() = default;
};

class transport {
  public:
    virtual ~transport() = default;

    enum class presence { unknown, startable, running };
    // Looks for a name without starting its program. All names are unknown when the bus can't be reached.
    virtual presence find(const std::u16string& name) = 0;
    // All names that are running or startable, without those of single connections.
    virtual std::vector<std::u16string> names() = 0;

    // Makes a proxy for the object. That it doesn't exist may only turn out at the first call.
    virtual HRESULT connect(const bus_place& place, const IID& interface, void** object) = 0;
    // Gives the caller a new object of its own where an `offered_class` is served, else the object that is
    // there.
    virtual HRESULT create(const bus_place& place, const IID& interface, void** object) = 0;
    // Opens a file with this program or class. Without a name, the desktop of the machine chooses the
    // program. Returns MK_E_CANTOPENFILE when there is no file or no program opens it.
    virtual HRESULT open_file(const bus_place& program, const std::u16string& file, const IID& interface,
                              void** object) = 0;

    // Serves the class under its name, at the path that the name spells. E_ACCESSDENIED when another program
    // has the name, MK_E_SYNTAX when the bus allows no such name, RPC_E_SERVER_UNAVAILABLE without a bus.
    virtual HRESULT serve(const std::u16string& name, std::shared_ptr<offered_class> offered,
                          std::unique_ptr<offer>& made) = 0;
    // Takes the name from the program that has it, if that allows it, as servers of an `offered_class` do.
    virtual void retire(const std::u16string& name) = 0;
    // Has the bus read again which classes it can start.
    virtual void classes_have_changed() = 0;
};

// Opens the transport at the first call; null on a machine without it.
transport* open_transport();
// Replaces the transport, for tests. Null brings back the machine's own.
void use_transport(transport* other);

}  // namespace com

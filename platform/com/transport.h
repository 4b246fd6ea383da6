// The way to objects of other programs, and theirs to objects of this one. `combus` has the one over the
// desktop's bus, tests have one in memory.
//
// What it hands out are proxies: objects with IDispatch, and IPersistFile where the other one opens files.
// Proxies may be called from any thread. Their calls wait as calls.h tells, so other calls may come in
// meanwhile.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "com/dispatch.h"

namespace com {

// An object in another program.
struct bus_place {
    std::u16string name;    // of the program, or of the class, such as `org.freedesktop.Notifications`
    std::u16string path;    // empty: the object that the name spells, or the nearest one above
    std::u16string server;  // another machine; empty for this one
};

// A class that this program serves to others. Each caller gets an object of its own, on a thread of its own.
class offered_class {
  public:
    virtual ~offered_class() = default;

    // What its members belong to on the bus.
    virtual std::u16string interface(const std::u16string& name) { return name; }
    // On the thread where the object will be called. The reason is for the caller who gets none.
    virtual HRESULT create(reference<IDispatch>& made, exception& reason) = 0;
};

// A class under its name. The end gives the name back, and takes the objects from their callers.
class offer {
  public:
    virtual ~offer() = default;

    // A program that calls the name from now on starts another server. Callers keep the objects that they
    // have here.
    virtual void give_up_name() = 0;
    // False also when another server has taken it over.
    virtual bool has_name() = 0;
    // For how many milliseconds no other program has had an object here; nothing while one has.
    virtual std::optional<std::uint32_t> unused_for() = 0;
};

// What objects answer besides that may end before their last holder.
class remote_object : public IUnknown {
  public:
    using parent = IUnknown;
    static constexpr IID id{0x4E0B7D52, 0x19A6, 0x4C83, {0xB5, 0x2F, 0x70, 0xD8, 0x3A, 0x91, 0x0C, 0xE4}};

    // Whether its program still runs. Starts nothing.
    virtual bool is_alive() = 0;
    // Of a property: another number when it has another value; 0 where only reading it tells that.
    virtual std::uint64_t version_of(DISPID) { return 0; }

  protected:
    ~remote_object() = default;
};

class transport {
  public:
    virtual ~transport() = default;

    enum class presence { unknown, startable, running };
    // Starts nothing. A machine that can't be reached knows no names.
    virtual presence find(const std::u16string& name) = 0;
    // All that are running or startable, without those of single connections.
    virtual std::vector<std::u16string> names() = 0;

    // The object there. One that does not exist may only be noticed by the first call.
    virtual HRESULT connect(const bus_place& place, const IID& interface, void** object) = 0;
    // An object of the caller's own, where the class makes such, else the one that is there.
    virtual HRESULT create(const bus_place& place, const IID& interface, void** object) = 0;
    // The program that the desktop, or that of the server, has for the file opens it. The name of a class may
    // stand for that program. MK_E_CANTOPENFILE when there is no file or no program opens it.
    virtual HRESULT open_file(const bus_place& program, const std::u16string& file, const IID& interface,
                              void** object) = 0;

    // Serves the class at the object that the name spells. E_ACCESSDENIED when another program has the name,
    // MK_E_SYNTAX when the bus allows no such name, RPC_E_SERVER_UNAVAILABLE without a bus.
    virtual HRESULT serve(const std::u16string& name, std::shared_ptr<offered_class> offered,
                          std::unique_ptr<offer>& made) = 0;
    // Has the server that has the name now give it up, if it is one of ours.
    virtual void retire(const std::u16string& name) = 0;
    // Tells the bus that there are other classes that it can start.
    virtual void classes_have_changed() = 0;
};

// Opened when it is first needed; null on a machine without it.
transport* open_transport();
// For tests: this one counts from now on. Null brings back the machine's own.
void use_transport(transport* other);

}  // namespace com

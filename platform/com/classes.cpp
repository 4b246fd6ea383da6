/*
 * Finds the factory for a class id and lets it create objects. Both creating functions go through
 * CoGetClassObject, which tries the places in a fixed order: a named machine, factories that the
 * program registered, a shared object, the runtime's own classes, and last the bus. The registered
 * factories sit in one table for the whole process, guarded by a lock, from which
 * CoRevokeClassObject takes them by number. Apart from that, `classes` lists what the registry and
 * the bus offer.
 */
#include "com/classes.h"

#include <algorithm>

#include "com/registry.h"
#include "shr/textview.h"
#include "win/module.h"
#include "win/registry.h"

namespace com {

namespace {

// The table is allocated once and not destroyed at exit, so code that runs late can still use it.
known_objects& own_factories() {
    static auto* const factories = new known_objects;
    return *factories;
}

constexpr std::u16string_view runtime = u"vade190.dll";

// The runtime's file name always means the library that this code is a part of, whatever its folder.
HMODULE load_server(const std::u16string& library) {
    // Without a separator find_last_of returns npos, and npos + 1 wraps to 0, so the whole text
    // counts as the file name. `C:\app\vade190.dll` gives `vade190.dll`.
    const std::u16string_view file = std::u16string_view(library).substr(library.find_last_of(u"\\/") + 1);
    return shr::same_name(file, runtime) ? win::module_of(reinterpret_cast<const void*>(&load_server))
                                         : LoadLibraryW(library.c_str());
}

// The shared object stays: its objects may live as long as the program.
HRESULT factory_in_library(const std::u16string& library, const CLSID& id, const IID& interface,
                           void** factory) {
    const HMODULE module = load_server(library);
    if (!module) return CO_E_DLLNOTFOUND;
    using get_class_object = HRESULT (*)(const CLSID&, const IID&, void**);
    // A library that loads but lacks this export gives CO_E_ERRORINDLL, which tells it apart from
    // one that didn't load.
    const auto get = reinterpret_cast<get_class_object>(GetProcAddress(module, "DllGetClassObject"));
    return get ? get(id, interface, factory) : CO_E_ERRORINDLL;
}

// Makes the objects of a name on D-Bus.
class bus_class : public object<IClassFactory> {
  public:
    bus_class(transport& bus, bus_place place) : bus_(bus), place_(std::move(place)) {}

    HRESULT CreateInstance(IUnknown* outer, const IID& interface, void** object) override {
        *object = nullptr;
        return outer ? CLASS_E_NOAGGREGATION : bus_.create(place_, interface, object);
    }
    // nothing to lock: the bus starts the server at each call
    HRESULT LockServer(std::int32_t) override { return S_OK; }

  private:
    // Held by reference, so the transport must outlive the factories made for it.
    transport& bus_;
    const bus_place place_;
};

// Without a server the bus must know the class's name. With one, the name isn't looked up here, so
// a factory is returned even if that machine lacks the class.
HRESULT factory_on_bus(const CLSID& id, const std::u16string& server, const IID& interface, void** factory) {
    transport* const bus = open_transport();
    if (!bus) return server.empty() ? REGDB_E_CLASSNOTREG : RPC_E_SERVER_UNAVAILABLE;
    const auto name = name_of(id);
    if (!name || (server.empty() && bus->find(*name) == transport::presence::unknown))
        return REGDB_E_CLASSNOTREG;
    // The reference from `make` ends with this statement; the one that QueryInterface hands out
    // keeps the factory alive for the caller.
    return make<bus_class>(*bus, bus_place{*name, u"", server})->QueryInterface(interface, factory);
}

// For the marks below a class, such as `Control`, the key's presence counts and not its value.
bool has_key(const std::u16string& path) { return RegOpenKeyExW(HKEY_CLASSES_ROOT, path).has_value(); }

// Gives nothing for a subkey whose name is no id, so stray keys below `CLSID` are skipped.
std::optional<class_entry> registered_class(const std::u16string& id_text) {
    const auto id = id_of(id_text);
    if (!id) return std::nullopt;
    const std::u16string key = class_key(*id);
    class_entry entry{*id,
                      registered_text(key + u"\\ProgID"),
                      registered_text(key),
                      registered_text(key + u"\\InProcServer32"),
                      registered_text(key + u"\\DefaultIcon"),
                      has_key(key + u"\\Insertable"),
                      has_key(key + u"\\Control"),
                      has_key(key + u"\\Programmable")};
    // Stays empty when the class has neither a name nor a ProgID.
    if (entry.name.empty()) entry.name = entry.prog_id;
    return entry;
}

bool is_of(const class_entry& entry, class_kind kind) {
    switch (kind) {
        case class_kind::insertable: return entry.insertable;
        case class_kind::control: return entry.control;
        case class_kind::programmable: return entry.programmable;
        default: return true;
    }
}

}  // namespace

// A null `server` or a null name reads as an empty name, which callers take as this machine.
HRESULT read_machine(const COSERVERINFO* server, std::u16string& name) {
    name = server && server->pwszName ? server->pwszName : u"";
    return name.starts_with(u'-') ? RPC_E_SERVER_UNAVAILABLE : S_OK;
}

// Duplicates are allowed: a second object for the same id goes to the end, and `find` returns the
// first until that is removed.
HRESULT known_objects::add(const CLSID& id, IUnknown* object, std::uint32_t* number) {
    if (!object) return E_INVALIDARG;
    const std::scoped_lock holding(lock_);
    *number = ++last_number_;
    entries_.push_back({*number, id, reference(object)});
    return S_OK;
}

HRESULT known_objects::remove(std::uint32_t number) {
    // Released after the lock, since the object's destructor may run any code.
    std::list<entry> ended;
    // `ended` must be declared before this lock, since locals are destroyed in reverse order. The
    // splice moves the list node, so nothing is released while the lock is held.
    const std::scoped_lock holding(lock_);
    const auto found = std::ranges::find(entries_, number, &entry::number);
    if (found == entries_.end()) return CO_E_OBJNOTREG;
    ended.splice(ended.begin(), entries_, found);
    return S_OK;
}

reference<IUnknown> known_objects::find(const CLSID& id) {
    const std::scoped_lock holding(lock_);
    const auto found = std::ranges::find(entries_, id, &entry::id);
    // The reference is copied under the lock, so an entry removed by another thread right
    // afterwards doesn't end the object under the caller.
    return found == entries_.end() ? reference<IUnknown>() : found->object;
}

// Of three interfaces, three found give S_OK, two give CO_S_NOTALLINTERFACES and none gives
// E_NOINTERFACE. A count of 0 gives S_OK. The caller releases each pointer that was found.
HRESULT ask_for_all(IUnknown& object, std::uint32_t count, MULTI_QI* interfaces) {
    std::uint32_t found = 0;
    for (MULTI_QI& each : std::span(interfaces, count)) {
        void* interface = nullptr;
        each.hr = object.QueryInterface(*each.pIID, &interface);
        each.pItf = static_cast<IUnknown*>(interface);
        found += SUCCEEDED(each.hr);
    }
    return found == count ? S_OK : found > 0 ? CO_S_NOTALLINTERFACES : E_NOINTERFACE;
}

std::vector<class_entry> classes(class_kind kind) {
    std::vector<class_entry> found;
    const auto add = [&](std::optional<class_entry> entry) {
        if (entry && is_of(*entry, kind)) found.push_back(std::move(*entry));
    };
    if (const auto key = RegOpenKeyExW(HKEY_CLASSES_ROOT, u"CLSID"))
        for (const std::u16string& id : RegEnumKeyExW(*key).value_or(std::vector<std::u16string>()))
            add(registered_class(id));
    // Names on the bus are entered below as programmable and nothing else, so the bus needn't be
    // opened for insertable classes or controls.
    transport* const bus =
        kind == class_kind::all || kind == class_kind::programmable ? open_transport() : nullptr;
    if (bus)
        for (const std::u16string& name : bus->names())
            add(class_entry{id_of_name(name), name, name, name, u"", false, false, true});
    // Compares UTF-16 code units, so capitals come before small letters: `Zeta` stands before
    // `alpha`.
    std::ranges::sort(found, {}, &class_entry::name);
    return found;
}

}  // namespace com

// A named machine or a registered factory answers whatever `where` says. Otherwise `where` picks
// the places: 0x04 goes straight to the bus, 0x05 tries shared objects and own classes first, and
// 0x02 alone ends in REGDB_E_CLASSNOTREG.
HRESULT CoGetClassObject(const CLSID& id, std::uint32_t where, const COSERVERINFO* server,
                         const IID& interface, void** factory) {
    *factory = nullptr;
    std::u16string machine;
    if (const HRESULT read = com::read_machine(server, machine); FAILED(read)) return read;
    if (!machine.empty()) return com::factory_on_bus(id, machine, interface, factory);
    if (const auto own = com::own_factories().find(id)) return own->QueryInterface(interface, factory);
    if (where & CLSCTX_INPROC_SERVER) {
        std::u16string library = com::registered_text(com::class_key(id) + u"\\InProcServer32");
        const bool is_of_runtime =
            id == CLSID_Application || id == CLSID_TransactionContextEx || id == CLSID_PropertyPage;
        // A library in the registry goes before the runtime for these three classes, too.
        if (library.empty() && is_of_runtime) library = com::runtime;
        // Once a library is named its result is final: a failure to load it doesn't lead on to the
        // bus.
        if (!library.empty()) return com::factory_in_library(library, id, interface, factory);
        if (const auto own = com::own_class(id)) return own->QueryInterface(interface, factory);
    }
    return where & (CLSCTX_LOCAL_SERVER | CLSCTX_REMOTE_SERVER)
               ? com::factory_on_bus(id, u"", interface, factory)
               : REGDB_E_CLASSNOTREG;
}

HRESULT CoCreateInstance(const CLSID& id, IUnknown* outer, std::uint32_t where, const IID& interface,
                         void** object) {
    *object = nullptr;
    com::reference<IClassFactory> factory;
    const HRESULT found = CoGetClassObject(id, where, nullptr, IClassFactory::id, factory.receive());
    return FAILED(found) ? found : factory->CreateInstance(outer, interface, object);
}

// Creates the object once as IUnknown and then asks it for the interfaces. If creation fails, the
// entries in `interfaces` are left as they were, so only the result tells of it.
HRESULT CoCreateInstanceEx(const CLSID& id, IUnknown* outer, std::uint32_t where, const COSERVERINFO* server,
                           std::uint32_t count, MULTI_QI* interfaces) {
    com::reference<IClassFactory> factory;
    com::reference<IUnknown> object;
    HRESULT result = CoGetClassObject(id, where, server, IClassFactory::id, factory.receive());
    if (SUCCEEDED(result)) result = factory->CreateInstance(outer, IUnknown::id, object.receive());
    return FAILED(result) ? result : com::ask_for_all(*object, count, interfaces);
}

// The context and the flags have no effect here; the factory serves requests inside this process
// that name no machine.
HRESULT CoRegisterClassObject(const CLSID& id, IUnknown* factory, std::uint32_t, std::uint32_t,
                              std::uint32_t* number) {
    return com::own_factories().add(id, factory, number);
}

// A number that was already revoked gives CO_E_OBJNOTREG.
HRESULT CoRevokeClassObject(std::uint32_t number) { return com::own_factories().remove(number); }

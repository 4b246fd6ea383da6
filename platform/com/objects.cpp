/*
 * Leads from a class id, a display name or a file to a live object. GetActiveObject looks in the
 * program's own table first and then on the bus, while CoGetObject and CoGetInstanceFromFile leave
 * the work to the transport. Where no transport can be opened, each of them turns that into a
 * status that fits its call.
 */
#include "com/objects.h"

#include <algorithm>

#include "com/registry.h"
#include "win/path.h"

namespace com {

namespace {

// Made at the first use and never destroyed, so that it still works while other static objects are
// destroyed at exit.
known_objects& active_objects() {
    static auto* const objects = new known_objects;
    return *objects;
}

constexpr std::u16string_view bus_prefix = u"dbus:";

HRESULT object_on_bus(std::u16string_view name, const IID& interface, void** object) {
    // The slash stays with the path: `org.example.Shop/org/example/Cart` gives the name
    // `org.example.Shop` and the path `/org/example/Cart`. Without a slash, `min` turns `npos`
    // into the length, which leaves the path empty.
    const std::size_t slash = std::min(name.find(u'/'), name.size());
    const bus_place place{std::u16string(name.substr(0, slash)), std::u16string(name.substr(slash)), u""};
    transport* const bus = open_transport();
    if (place.name.empty()) return MK_E_SYNTAX;
    return bus ? bus->connect(place, interface, object) : MK_E_NOOBJECT;
}

}  // namespace

}  // namespace com

HRESULT GetActiveObject(const CLSID& id, void*, IUnknown** object) {
    *object = nullptr;
    if (auto active = com::active_objects().find(id)) {
        *object = active.release();
        return S_OK;
    }
    com::transport* const bus = com::open_transport();
    const auto name = bus ? com::name_of(id) : std::nullopt;
    // The name's presence is asked for before connecting, so a program that isn't running is
    // reported as unavailable.
    if (!name || bus->find(*name) != com::transport::presence::running) return MK_E_UNAVAILABLE;
    return bus->connect({*name, u"", u""}, IUnknown::id, reinterpret_cast<void**>(object));
}

HRESULT RegisterActiveObject(IUnknown* object, const CLSID& id, std::uint32_t, std::uint32_t* number) {
    return com::active_objects().add(id, object, number);
}

HRESULT RevokeActiveObject(std::uint32_t number, void*) { return com::active_objects().remove(number); }

HRESULT CoGetObject(const char16_t* name, void*, const IID& interface, void** object) {
    *object = nullptr;
    const std::u16string_view text = name ? name : u"";
    if (text.starts_with(com::bus_prefix))
        return com::object_on_bus(text.substr(com::bus_prefix.size()), interface, object);
    const auto path = GetFullPathNameW(text);
    if (text.empty() || !path || !win::is_plain_file(*path)) return MK_E_SYNTAX;
    com::transport* const bus = com::open_transport();
    return bus ? bus->open_file({}, *path, interface, object) : MK_E_CANTOPENFILE;
}

HRESULT CoGetInstanceFromFile(const COSERVERINFO* server, const CLSID* id, IUnknown* outer, std::uint32_t,
                              std::uint32_t, const char16_t* file, std::uint32_t count,
                              MULTI_QI* interfaces) {
    if (outer) return CLASS_E_NOAGGREGATION;
    com::bus_place program;
    if (const HRESULT read = com::read_machine(server, program.server); FAILED(read)) return read;
    if (id) {
        const auto name = com::name_of(*id);
        if (!name) return REGDB_E_CLASSNOTREG;
        program.name = *name;
    }
    com::transport* const bus = com::open_transport();
    // The status tells which side is missing: a program for the file here, or the server that was
    // named.
    if (!bus) return program.server.empty() ? MK_E_CANTOPENFILE : RPC_E_SERVER_UNAVAILABLE;
    com::reference<IUnknown> object;
    // The object is held by `object` only until the return, so the caller is left with the
    // interfaces that ask_for_all has handed out.
    const HRESULT opened = bus->open_file(program, file, IUnknown::id, object.receive());
    return FAILED(opened) ? opened : com::ask_for_all(*object, count, interfaces);
}

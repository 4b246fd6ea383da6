/*
 * Translates between ProgIDs, class ids and their text. Lookups go to the registry first and to
 * the bus last. Names from the bus are kept in a map for the whole process, guarded by a lock, so
 * that ids made of them can be turned back into names.
 */
#include <map>
#include <mutex>

#include "com/memory.h"
#include "com/registry.h"
#include "win/registry.h"

namespace com {

namespace {

// The names from which ids were made, since an id doesn't tell its name.
struct known_names {
    std::mutex lock;
    std::map<CLSID, std::u16string, id_order> names;
};
known_names& known() {
    static auto* const names = new known_names;
    return *names;
}

CLSID remember(const std::u16string& name) {
    const CLSID id = id_of_name(name);
    const std::scoped_lock holding(known().lock);
    known().names[id] = name;
    return id;
}

// A ProgID without an id of its own is followed through `CurVer` for one step: if `App.Doc` names
// `App.Doc.2` there, the id comes from `App.Doc.2\CLSID`.
std::optional<CLSID> registered_id(const std::u16string& prog_id) {
    if (const auto id = id_of(registered_text(prog_id + u"\\CLSID"))) return id;
    const std::u16string newest = registered_text(prog_id + u"\\CurVer");
    return newest.empty() ? std::nullopt : id_of(registered_text(newest + u"\\CLSID"));
}

}  // namespace

// A missing key, a missing value and a value that isn't text all give an empty string, so callers
// can't tell them apart.
std::u16string registered_text(const std::u16string& path) {
    const auto key = RegOpenKeyExW(HKEY_CLASSES_ROOT, path);
    const auto value = key ? RegQueryValueExW(*key, u"") : std::nullopt;
    return value && (value->type == REG_SZ || value->type == REG_EXPAND_SZ) ? value->text()
                                                                            : std::u16string();
}

std::u16string class_key(const CLSID& id) { return u"CLSID\\" + text_of(id); }

std::optional<std::u16string> name_of(const CLSID& id) {
    if (const std::u16string registered = registered_text(class_key(id) + u"\\ProgID"); !registered.empty())
        return registered;
    // The lock is let go when this returns. `remember` takes it again below, and a std::mutex
    // can't be locked twice by one thread.
    const auto find = [&]() -> std::optional<std::u16string> {
        const std::scoped_lock holding(known().lock);
        const auto found = known().names.find(id);
        return found == known().names.end() ? std::nullopt : std::optional(found->second);
    };
    if (auto name = find()) return name;
    if (transport* const bus = open_transport())
        for (const std::u16string& name : bus->names()) remember(name);
    // The second search sees the names just remembered.
    return find();
}

}  // namespace com

HRESULT CLSIDFromProgID(const char16_t* name, CLSID* id) {
    *id = GUID_NULL;
    // An empty name, or one with a path, would lead to other keys.
    if (!name || !*name || std::u16string_view(name).find(u'\\') != std::u16string_view::npos)
        return CO_E_CLASSSTRING;
    auto known = com::registered_id(name);
    if (!known) known = com::own_class_named(name);
    if (known) {
        *id = *known;
        return S_OK;
    }
    com::transport* const bus = com::open_transport();
    // Checked before `remember`, so names that the bus doesn't know stay out of the map.
    if (!bus || bus->find(name) == com::transport::presence::unknown) return CO_E_CLASSSTRING;
    *id = com::remember(name);
    return *id == GUID_NULL ? CO_E_CLASSSTRING : S_OK;
}

HRESULT CLSIDFromString(const char16_t* text, CLSID* id) {
    const auto read = text ? com::id_of(text) : std::nullopt;
    *id = read.value_or(GUID_NULL);
    return read ? S_OK : CO_E_CLASSSTRING;
}

HRESULT ProgIDFromCLSID(const CLSID& id, char16_t** name) {
    *name = nullptr;
    const auto found = com::name_of(id);
    if (!found) return REGDB_E_CLASSNOTREG;
    *name = com::task_text(*found).release();
    return *name ? S_OK : E_OUTOFMEMORY;
}

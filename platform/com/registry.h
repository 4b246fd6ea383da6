// Shared by the sources of this folder: names of classes, and objects that the program has registered.
#pragma once

#include <list>
#include <mutex>
#include <optional>
#include <string>

#include "com/classes.h"
#include "com/transport.h"

namespace com {

// The text of a key's default value below HKEY_CLASSES_ROOT; empty when there is none.
std::u16string registered_text(const std::u16string& path);
// The path of the class's key, `CLSID\{...}`.
std::u16string class_key(const CLSID& id);

// The class's ProgID, or the name on D-Bus that the id was made of. Objects of a class that is registered
// here may run in another program under the name of its ProgID.
std::optional<std::u16string> name_of(const CLSID& id);

// Classes that are built in, for names and ids that the registry doesn't have.
std::optional<CLSID> own_class_named(std::u16string_view name);
reference<IClassFactory> own_class(const CLSID& id);

// Reads the machine's name, which is empty for this one. Returns RPC_E_SERVER_UNAVAILABLE for a name that
// begins with `-`, which ssh would take for an option.
HRESULT read_machine(const COSERVERINFO* server, std::u16string& name);

// Objects that this program has made known under the ids of classes.
class known_objects {
  public:
    HRESULT add(const CLSID& id, IUnknown* object, std::uint32_t* number);
    HRESULT remove(std::uint32_t number);
    reference<IUnknown> find(const CLSID& id);

  private:
    struct entry {
        std::uint32_t number;
        CLSID id;
        reference<IUnknown> object;
    };
    std::mutex lock_;
    std::list<entry> entries_;
    std::uint32_t last_number_ = 0;
};

// Asks an object for several interfaces: S_OK, CO_S_NOTALLINTERFACES, or E_NOINTERFACE when it has none.
HRESULT ask_for_all(IUnknown& object, std::uint32_t count, MULTI_QI* interfaces);

}  // namespace com

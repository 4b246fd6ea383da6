// Finds objects that are running, and objects by display names and files.
#pragma once

#include <cstdint>

#include "com/classes.h"

// Returns a running object of the class: one that this program has registered, or that of the class's name on
// D-Bus, if the name has an owner. Starts no program. MK_E_UNAVAILABLE when there is none.
[[nodiscard]] HRESULT GetActiveObject(const CLSID& id, void* reserved, IUnknown** object);
// The object is held until RevokeActiveObject gets the number.
[[nodiscard]] HRESULT RegisterActiveObject(IUnknown* object, const CLSID& id, std::uint32_t flags,
                                           std::uint32_t* number);
HRESULT RevokeActiveObject(std::uint32_t number, void* reserved);

// Returns the object that a display name leads to. `dbus:NAME/PATH` is any object on the bus; without a path,
// `org.example.Shop` means /org/example/Shop. A file is opened by the program that the desktop has for it.
// MK_E_SYNTAX when the name is neither, or there is no such file; MK_E_CANTOPENFILE without a program.
[[nodiscard]] HRESULT CoGetObject(const char16_t* name, void* options, const IID& interface, void** object);
// Opens a file, on another machine if `server` names one, with the class `id` or, if that is null, the
// program that the desktop there has for it.
[[nodiscard]] HRESULT CoGetInstanceFromFile(const COSERVERINFO* server, const CLSID* id, IUnknown* outer,
                                            std::uint32_t where, std::uint32_t mode, const char16_t* file,
                                            std::uint32_t count, MULTI_QI* interfaces);

// An object that is kept in a file.
class IPersist : public IUnknown {
  public:
    using parent = IUnknown;
    static constexpr IID id = com::classic_id(0x0000010C);

    virtual HRESULT GetClassID(CLSID* id) = 0;

  protected:
    ~IPersist() = default;
};

inline constexpr std::uint32_t STGM_READ = 0;
class IPersistFile : public IPersist {
  public:
    using parent = IPersist;
    static constexpr IID id = com::classic_id(0x0000010B);

    virtual HRESULT IsDirty() = 0;
    virtual HRESULT Load(const char16_t* file, std::uint32_t mode) = 0;
    virtual HRESULT Save(const char16_t* file, std::int32_t remember) = 0;
    virtual HRESULT SaveCompleted(const char16_t* file) = 0;
    virtual HRESULT GetCurFile(char16_t** file) = 0;

  protected:
    ~IPersistFile() = default;
};

// Classes: what makes their objects, and their names.
//
// The registry comes first: a ProgID is a key below HKEY_CLASSES_ROOT with the class's id in its key `CLSID`,
// and below `CLSID\{id}` stands the shared object that makes its objects, `InProcServer32`. A name on D-Bus
// is a class, too, whose id is made of the name. Classes that the program registers itself go before both.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "com/unknown.h"

// Where an object may live: in a shared object here, in another program, on another machine.
inline constexpr std::uint32_t CLSCTX_INPROC_SERVER = 0x01;
inline constexpr std::uint32_t CLSCTX_INPROC_HANDLER = 0x02;
inline constexpr std::uint32_t CLSCTX_LOCAL_SERVER = 0x04;
inline constexpr std::uint32_t CLSCTX_REMOTE_SERVER = 0x10;

class IClassFactory : public IUnknown {
  public:
    using parent = IUnknown;
    static constexpr IID id = com::classic_id(1);

    virtual HRESULT CreateInstance(IUnknown* outer, const IID& interface, void** object) = 0;
    virtual HRESULT LockServer(std::int32_t lock) = 0;

  protected:
    ~IClassFactory() = default;
};

// Both return CO_E_CLASSSTRING when the text is no ProgID or no id.
[[nodiscard]] HRESULT CLSIDFromProgID(const char16_t* name, CLSID* id);
[[nodiscard]] HRESULT CLSIDFromString(const char16_t* text, CLSID* id);
// The caller frees the name.
[[nodiscard]] HRESULT ProgIDFromCLSID(const CLSID& id, char16_t** name);

// Classes of the runtime itself, which need no entry in the registry: `Orvant.Application`, the context of
// objects that share a transaction, and a page in the properties of controls.
inline constexpr CLSID CLSID_Application{
    0xEFC97381, 0xA83C, 0x5C37, {0xBA, 0x5D, 0x60, 0x90, 0x52, 0x28, 0x54, 0x1E}};
inline constexpr CLSID CLSID_TransactionContextEx{
    0x5CB66670, 0xD3D4, 0x11CF, {0xAC, 0xAB, 0x00, 0xA0, 0x24, 0xA5, 0x5A, 0xEF}};
inline constexpr CLSID CLSID_PropertyPage{
    0xCEBB807A, 0x112D, 0x413D, {0x83, 0xE9, 0x0C, 0x1C, 0xA7, 0xB3, 0x5D, 0x5B}};

struct COSERVERINFO {
    std::uint32_t dwReserved1;
    const char16_t* pwszName;
    void* pAuthInfo;
    std::uint32_t dwReserved2;
};
struct MULTI_QI {
    const IID* pIID;
    IUnknown* pItf;
    HRESULT hr;
};

// Returns REGDB_E_CLASSNOTREG when no place has the class, E_NOINTERFACE when its objects lack the interface.
[[nodiscard]] HRESULT CoCreateInstance(const CLSID& id, IUnknown* outer, std::uint32_t where,
                                       const IID& interface, void** object);
// Creates the object on `server`; without a name that is this machine. Returns CO_S_NOTALLINTERFACES when
// some interfaces are missing, E_ACCESSDENIED or RPC_E_SERVER_UNAVAILABLE when the server can't be reached.
[[nodiscard]] HRESULT CoCreateInstanceEx(const CLSID& id, IUnknown* outer, std::uint32_t where,
                                         const COSERVERINFO* server, std::uint32_t count,
                                         MULTI_QI* interfaces);
[[nodiscard]] HRESULT CoGetClassObject(const CLSID& id, std::uint32_t where, const COSERVERINFO* server,
                                       const IID& interface, void** factory);

// Registers a class factory inside this program, until CoRevokeClassObject gets the number.
[[nodiscard]] HRESULT CoRegisterClassObject(const CLSID& id, IUnknown* factory, std::uint32_t where,
                                            std::uint32_t flags, std::uint32_t* number);
HRESULT CoRevokeClassObject(std::uint32_t number);

namespace com {

struct class_entry {
    CLSID id;
    std::u16string prog_id;
    std::u16string name;    // shown to users
    std::u16string server;  // the shared object, or the name on the bus
    std::u16string icon;    // a file, with `,NUMBER` when it has several icons
    bool insertable;        // documents may hold its objects
    bool control;           // a control for windows
    bool programmable;      // scripts may use its objects
};
enum class class_kind { all, insertable, control, programmable };

// Returns the classes of this kind in the registry and on the bus, sorted by name.
std::vector<class_entry> classes(class_kind kind);

}  // namespace com

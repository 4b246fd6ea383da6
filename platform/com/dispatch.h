// Calls by name, and what a component tells of a failure.
#pragma once

#include <cstdint>

#include "com/unknown.h"
#include "com/variant.h"

class ITypeInfo;

using DISPID = std::int32_t;
inline constexpr DISPID DISPID_VALUE = 0;  // the default member
inline constexpr DISPID DISPID_UNKNOWN = -1;
inline constexpr DISPID DISPID_PROPERTYPUT = -3;  // names the value that is assigned
inline constexpr DISPID DISPID_NEWENUM = -4;      // the member that gives an IEnumVARIANT

using LCID = std::uint32_t;
inline constexpr LCID LOCALE_SYSTEM_DEFAULT = 0x0800, LOCALE_USER_DEFAULT = 0x0400;

inline constexpr std::uint16_t DISPATCH_METHOD = 1;
inline constexpr std::uint16_t DISPATCH_PROPERTYGET = 2;
inline constexpr std::uint16_t DISPATCH_PROPERTYPUT = 4;
inline constexpr std::uint16_t DISPATCH_PROPERTYPUTREF = 8;

// Arguments stand in reverse order, the named ones first.
struct DISPPARAMS {
    VARIANT* rgvarg;
    DISPID* rgdispidNamedArgs;
    std::uint32_t cArgs;
    std::uint32_t cNamedArgs;
};

// The details of a DISP_E_EXCEPTION. The receiver frees the texts; either wCode or scode is 0.
// pfnDeferredFillIn, if it is set, fills in the rest when the receiver calls it.
struct EXCEPINFO {
    std::uint16_t wCode;
    std::uint16_t wReserved;
    BSTR bstrSource;
    BSTR bstrDescription;
    BSTR bstrHelpFile;
    std::uint32_t dwHelpContext;
    void* pvReserved;
    HRESULT (*pfnDeferredFillIn)(EXCEPINFO*);
    HRESULT scode;
};
static_assert(sizeof(EXCEPINFO) == 64);

class IDispatch : public IUnknown {
  public:
    using parent = IUnknown;
    static constexpr IID id = com::classic_id(0x00020400);

    virtual HRESULT GetTypeInfoCount(std::uint32_t* count) = 0;
    virtual HRESULT GetTypeInfo(std::uint32_t index, LCID locale, ITypeInfo** info) = 0;
    // The first name is the member's, the others are those of parameters. `reserved` is GUID_NULL.
    virtual HRESULT GetIDsOfNames(const IID& reserved, const char16_t* const* names, std::uint32_t count,
                                  LCID locale, DISPID* ids) = 0;
    virtual HRESULT Invoke(DISPID member, const IID& reserved, LCID locale, std::uint16_t flags,
                           DISPPARAMS* arguments, VARIANT* result, EXCEPINFO* exception,
                           std::uint32_t* wrong_argument) = 0;

  protected:
    ~IDispatch() = default;
};

// Goes through a collection.
class IEnumVARIANT : public IUnknown {
  public:
    using parent = IUnknown;
    static constexpr IID id = com::classic_id(0x00020404);

    // Returns S_FALSE when fewer items are left.
    virtual HRESULT Next(std::uint32_t count, VARIANT* items, std::uint32_t* fetched) = 0;
    virtual HRESULT Skip(std::uint32_t count) = 0;
    virtual HRESULT Reset() = 0;
    virtual HRESULT Clone(IEnumVARIANT** copy) = 0;

  protected:
    ~IEnumVARIANT() = default;
};

namespace com {

// An EXCEPINFO that owns its texts.
class exception : public EXCEPINFO {
  public:
    exception() : EXCEPINFO{} {}
    exception(HRESULT status, std::u16string_view source, std::u16string_view description);
    exception(exception&& other) noexcept : EXCEPINFO(other.release()) {}
    exception& operator=(exception other) noexcept {
        std::swap<EXCEPINFO>(*this, other);
        return *this;
    }
    ~exception();

    [[nodiscard]] EXCEPINFO release() { return std::exchange<EXCEPINFO>(*this, EXCEPINFO{}); }
};

}  // namespace com

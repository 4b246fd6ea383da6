// What a component tells of a failure beside its HRESULT, when it was not called by name. It stays with the
// thread until GetErrorInfo takes it.
#pragma once

#include "com/dispatch.h"

class IErrorInfo : public IUnknown {
  public:
    using parent = IUnknown;
    static constexpr IID id{0x1CF2B120, 0x547D, 0x101B, {0x8E, 0x65, 0x08, 0x00, 0x2B, 0x2B, 0xD1, 0x19}};

    virtual HRESULT GetGUID(GUID* interface) = 0;
    // The caller frees the texts.
    virtual HRESULT GetSource(BSTR* source) = 0;
    virtual HRESULT GetDescription(BSTR* description) = 0;
    virtual HRESULT GetHelpFile(BSTR* file) = 0;
    virtual HRESULT GetHelpContext(std::uint32_t* context) = 0;

  protected:
    ~IErrorInfo() = default;
};

// Tells for which of an object's interfaces failures come with an IErrorInfo.
class ISupportErrorInfo : public IUnknown {
  public:
    using parent = IUnknown;
    static constexpr IID id{0xDF0B3D60, 0x548F, 0x101B, {0x8E, 0x65, 0x08, 0x00, 0x2B, 0x2B, 0xD1, 0x19}};

    virtual HRESULT InterfaceSupportsErrorInfo(const IID& interface) = 0;

  protected:
    ~ISupportErrorInfo() = default;
};

// Sets the calling thread's error information; null clears it.
HRESULT SetErrorInfo(std::uint32_t reserved, IErrorInfo* info);
// Takes the calling thread's error information; returns S_FALSE when there is none.
HRESULT GetErrorInfo(std::uint32_t reserved, IErrorInfo** info);

namespace com {

// Makes error information that owns the texts of `told`.
reference<IErrorInfo> error_info(exception told, const GUID& interface);

}  // namespace com

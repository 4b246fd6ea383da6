// Objects that take part in one transaction: a context makes them and ends it. Its class belongs to whoever
// coordinates transactions, and is found in the registry under its known id.
#pragma once

#include "com/classes.h"

inline constexpr CLSID CLSID_TransactionContextEx{
    0x5CB66670, 0xD3D4, 0x11CF, {0xAC, 0xAB, 0x00, 0xA0, 0x24, 0xA5, 0x5A, 0xEF}};

class ITransactionContextEx : public IUnknown {
  public:
    using parent = IUnknown;
    static constexpr IID id{0x7999FC22, 0xD3C6, 0x11CF, {0xAC, 0xAB, 0x00, 0xA0, 0x24, 0xA5, 0x5A, 0xEF}};

    virtual HRESULT CreateInstance(const CLSID& id, const IID& interface, void** object) = 0;
    virtual HRESULT Commit() = 0;
    virtual HRESULT Abort() = 0;

  protected:
    ~ITransactionContextEx() = default;
};

// Objects that take part in one transaction: a context of the class CLSID_TransactionContextEx makes them and
// ends it. A program that coordinates transactions may register its own.
#pragma once

#include "com/classes.h"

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

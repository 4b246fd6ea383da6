// Makes objects of deployed classes for a host. Their session gets the host's record before any script runs.
#pragma once

#include "com/unknown.h"
#include "objmgr/serverhost.h"

namespace comserver {

class hosting_factory : public IUnknown {
  public:
    using parent = IUnknown;
    static constexpr IID id{0x26924993, 0xDD9A, 0x532D, {0x96, 0xBE, 0xBE, 0x4A, 0x27, 0x9D, 0x29, 0xEC}};

    virtual HRESULT create_hosted(const server_host::record& host, const IID& interface, void** object) = 0;

  protected:
    ~hosting_factory() = default;
};

}  // namespace comserver

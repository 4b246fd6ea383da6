// The caller's half of a call to a component.
#pragma once

#include "objmgr/marshaling.h"

namespace appserver {

// QueryInterface() of a request returns its sendable_call for this id.
inline constexpr OVIID IID_sendable_call{
    0x6F1C52A0, 0x93B4, 0x4E07, {0x8D, 0x21, 0x5A, 0xC3, 0x70, 0x1E, 0xB6, 0x06}};
class sendable_call {
  public:
    // Makes the call and waits for the answer.
    virtual void send() = 0;

  protected:
    ~sendable_call() = default;
};

}  // namespace appserver

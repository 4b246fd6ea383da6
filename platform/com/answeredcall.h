// Objects whose callers send the results on.
#pragma once

#include <functional>

#include "com/dispatch.h"

namespace com {

class answered_call : public IUnknown {
  public:
    using parent = IUnknown;
    static constexpr IID id{0x9C2D41B7, 0x6F3E, 0x4B18, {0xA4, 0x57, 0x2E, 0xC0, 0x91, 0x7D, 0x38, 0x65}};

    // The next Invoke asks whether its results can be sent, before the call ends: if not, it has failed.
    virtual void ask_before_end(std::function<bool()> can_be_sent) = 0;

  protected:
    ~answered_call() = default;
};

}  // namespace com

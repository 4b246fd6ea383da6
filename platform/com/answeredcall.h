// An interface of objects whose calls fail when the results can't be sent to the caller.
#pragma once

#include <functional>

#include "com/dispatch.h"

namespace com {

class answered_call : public IUnknown {
  public:
    using parent = IUnknown;
    static constexpr IID id{0x9C2D41B7, 0x6F3E, 0x4B18, {0xA4, 0x57, 0x2E, 0xC0, 0x91, 0x7D, 0x38, 0x65}};

    // Has the next Invoke ask, before it ends, whether its results can be sent; otherwise the call fails.
    virtual void ask_before_end(std::function<bool()> can_be_sent) = 0;

  protected:
    ~answered_call() = default;
};

}  // namespace com

// Decides what happens while a thread waits for another program. Windows go on being painted. What people
// type and click after three seconds is thrown away, since it was meant for what they saw before. When the
// time is over, the call is given up, unless it is part of answering a call itself.
#pragma once

#include "com/calls.h"

namespace com {

// Those of this thread that want it, each once. Scripts may run there.
void paint_windows();

class waiting_filter : public object<IMessageFilter> {
  public:
    static constexpr std::int32_t usual_time_out = 300'000;

    std::int32_t time_out = usual_time_out;  // milliseconds
    reference<IMessageFilter> before;        // asked first, while this one counts

    std::uint32_t HandleInComingCall(std::uint32_t, std::uint32_t, std::uint32_t, void*) override {
        return SERVERCALL_ISHANDLED;
    }
    std::uint32_t RetryRejectedCall(std::uint32_t called, std::uint32_t elapsed,
                                    std::uint32_t reason) override;
    std::uint32_t MessagePending(std::uint32_t called, std::uint32_t elapsed, std::uint32_t pending) override;

  private:
    bool is_late(std::uint32_t elapsed) const { return static_cast<std::int32_t>(elapsed) > time_out; }

    bool is_discarding_ = false;
};

}  // namespace com

// Decides what happens while a thread waits for another program. Windows go on being painted. Keys and clicks
// after three seconds are thrown away, since users meant them for what they saw before. When the time is
// over, the call is given up, unless it is part of answering a call itself.
#pragma once

#include "com/calls.h"

namespace com {

// Paints the windows of this thread that need it, each once. Scripts may run meanwhile.
void paint_windows();

class waiting_filter : public object<IMessageFilter> {
  public:
    static constexpr std::int32_t usual_time_out = 300'000;

    std::int32_t time_out = usual_time_out;  // milliseconds
    // the thread's earlier filter; if there is one, its MessagePending decides
    reference<IMessageFilter> before;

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

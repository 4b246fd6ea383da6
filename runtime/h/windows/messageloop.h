// The loops in which a session takes the messages of its windows.
#pragma once

#include "objmgr/dispatch.h"
#include "win/message.h"

OV_EXPORT std::uint16_t FN_RunMessageLoop(COB_THIS* session);

// Posted to a thread, it only wakes the message loop. A window gets it as a normal message.
inline constexpr std::uint32_t posted_call_message = 0x808;

// Takes one message of the thread at a time, for the loops below.
class OV_INTERFACE RT_StandardDispatchHandler final : public OB_DISPATCH_HANDLER {
  public:
    // With `window`, the loop also ends when that is closed.
    explicit RT_StandardDispatchHandler(bool ends_on_user_message, HWND window = nullptr)
        : ends_on_user_message_(ends_on_user_message), window_(window) {}

    void* destroy(std::uint32_t flags) override { return slots::destroy(this, flags); }
    ob_status dispatchMessage(std::uint32_t* message_taken, std::uint32_t* exit) override;
    void onIdle() override {}

  private:
    std::uint32_t ends_on_user_message_;
    HWND window_;
};

namespace windows {
// Runs the session's dispatch loop until a quit message ends it; with a window, also until that is closed or
// the session stops. Loops can be nested.
void run_messages(COB_THIS* session, HWND window);

// Whether the pointer has moved since the last WM_MOUSEMOVE. Some of these messages only repeat its place.
bool pointer_has_moved(COB_THIS* session, const MSG* message);
}  // namespace windows

// Conversations of windows: one asks another, which may belong to another program, for data by name.
#pragma once

#include "app/records/controldata.h"
#include "win/dde.h"

inline bool is_of_conversation(std::uint32_t message) {
    return message >= WM_DDE_INITIATE && message <= WM_DDE_EXECUTE;
}
namespace conversations {
// Handles a conversation's message for a window. Returns false when the message's event must still be fired.
bool take_message(const kept_control& window, std::uint32_t message, WPARAM partner, LPARAM said);
// Tells all partners of a window that it closes.
void end_those_of(FN_CTLDATA& window);
}  // namespace conversations

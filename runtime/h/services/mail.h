// Mail for native code: other components offer files for sending, and a runtime tells that it ends.
#pragma once

#include <cstdint>

#include "objmgr/session.h"
#include "win/window.h"

// The record that a component passes.
struct mail_caller {
    void* its_own[7];
    COB_THIS* session;
};

// Offers the file for sending, in the mail program of the desktop.
OV_EXPORT void FN_MailWithAttachment(const mail_caller* caller, HWND window, const char16_t* path);

// A runtime passes 0 when it ends. Others may go on, so this closes only idle connections, which are opened
// again when their session needs them.
OV_EXPORT void FN_MailSetState(std::uint32_t state);

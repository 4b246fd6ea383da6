// Mail for native code: other components offer files for sending, and a runtime tells that it ends.
#pragma once

#include <cstdint>

#include "objmgr/session.h"
#include "win/window.h"

// What a component calls with.
struct mail_caller {
    void* its_own[7];
    COB_THIS* session;
};

// Offers the file for sending, in the mail program of the desktop.
OV_EXPORT void FN_MailWithAttachment(const mail_caller* caller, HWND window, const char16_t* path);

// 0 comes with the end of a runtime. Others may go on: only connections that have been idle are closed, and
// come again when their session needs them.
OV_EXPORT void FN_MailSetState(std::uint32_t state);

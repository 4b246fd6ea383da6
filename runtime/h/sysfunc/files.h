// The files that the scripts of a session have open, by their numbers.
#pragma once

#include "objmgr/session.h"

// Returns the file's descriptor, which the session goes on owning; all bits set when the number is not open.
OV_EXPORT std::uint32_t FN_FileGetHandle(COB_THIS* session, std::uint32_t number);
OV_EXPORT void FN_FileCloseAll(COB_THIS* session);

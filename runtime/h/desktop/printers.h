// The printer for the next job of a session, as its scripts and users have chosen it.
#pragma once

#include "gui/dialogs.h"
#include "objmgr/context.h"

// Adds the session's choice to what is asked for. False when the user declines, or there can't be a job.
[[nodiscard]] bool FN_ChoosePrinter(COB_THIS* session, bool asks, gui::printer_choice& choice);

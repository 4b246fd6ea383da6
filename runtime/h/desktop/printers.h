// How a session prints: the printer for its next job and settings for PDF files, as scripts and users have
// chosen them.
#pragma once

#include "gui/dialogs.h"
#include "objmgr/context.h"

// What scripts have chosen for PDF files, kept with the session.
struct pdf_settings {
    bool is_on = false, includes_fonts = false;
    std::u16string application_name;
};

namespace desktop {
// Adds the session's choice to what is asked for. False when the user declines, or there can't be a job.
[[nodiscard]] bool choose_printer(COB_THIS* session, bool asks, gui::printer_choice& choice);
}  // namespace desktop

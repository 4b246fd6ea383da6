// The printer for a session's next job, and its settings for PDF files.
#pragma once

#include "gui/dialogs.h"
#include "objmgr/context.h"

// The settings for PDF files that scripts have made, attached to the session.
struct pdf_settings {
    bool is_on = false, includes_fonts = false;
    std::u16string application_name;
};

namespace desktop {
// Completes `choice` with the session's printer settings, and asks the user if `asks` is set. Returns false
// when the user cancels or the dialog can't open.
[[nodiscard]] bool choose_printer(COB_THIS* session, bool asks, gui::printer_choice& choice);
}  // namespace desktop

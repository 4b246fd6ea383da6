// Servers that host the runtime for their components.
#pragma once

struct COB_THIS;

// There no script may end the run.
bool rt_in_server_component(COB_THIS* session);

namespace server_host {
// Whether somebody may be there to answer a dialog.
bool shows_dialogs();
}  // namespace server_host

// Servers that host the runtime for their components.
#pragma once

struct COB_THIS;

// There no script may end the run.
bool rt_in_server_component(COB_THIS* session);

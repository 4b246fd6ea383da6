// Objects that let other programs connect. A program goes on while one of its session listens.
#pragma once

struct COB_THIS;

namespace distrib {
bool has_listeners(COB_THIS* session);
// At the end of a run.
void stop_listeners(COB_THIS* session);
}  // namespace distrib

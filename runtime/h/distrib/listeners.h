// Objects of the class `connectionlistener` let other programs connect. They keep their program running.
#pragma once

struct COB_THIS;

namespace distrib {
bool has_listeners(COB_THIS* session);
// Called when the program ends.
void stop_listeners(COB_THIS* session);
}  // namespace distrib

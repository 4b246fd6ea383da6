// The virtual machine's numbered texts, kept in resources/messages.def.
#pragma once

namespace engine {

// Called when the library is loaded, so that LoadStringW finds the messages.
void register_messages();

}  // namespace engine

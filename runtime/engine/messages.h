// The virtual machine's numbered texts, kept in resources/messages.def.
#pragma once

namespace engine {

// Once, when the library is loaded: LoadStringW finds them from then on.
void register_messages();

}  // namespace engine

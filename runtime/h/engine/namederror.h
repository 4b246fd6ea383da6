#pragma once

#include "engine/engine.h"

namespace engine {

// Raises an error as rt_error does, with the name of what is missing behind the message.
std::uint32_t raise_missing(COB_THIS* session, std::uint32_t message, const char16_t* name);

}  // namespace engine

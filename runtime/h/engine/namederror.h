// An error whose message names what is missing.
#pragma once

#include "engine/engine.h"

namespace engine {

// As rt_error, with the name behind the message.
std::uint32_t raise_missing(COB_THIS* session, std::uint32_t message, const char16_t* name);

}  // namespace engine

// Defines the constants of `numbers.def`, and the macros by which the headers of controls define theirs.
#pragma once

#include <cstdint>

#define OV_NUMBER(name, value) inline constexpr std::uint32_t name = value;
#define OV_CODE(name, value) inline constexpr std::int32_t name = value;
#include "gui/numbers.def"
#undef OV_NUMBER
#undef OV_CODE

#define CONTROL_NUMBER(name, value) inline constexpr std::uint32_t name = value;
#define CONTROL_CODE(name, value) inline constexpr std::int32_t name = value;

// The status numbers that functions of components return.
#pragma once

#include <cstdint>

using HRESULT = std::int32_t;

#define OV_RESULT(name, value) inline constexpr HRESULT name = static_cast<HRESULT>(value);
#include "com/results.def"
#undef OV_RESULT

constexpr bool SUCCEEDED(HRESULT result) { return result >= 0; }
constexpr bool FAILED(HRESULT result) { return result < 0; }

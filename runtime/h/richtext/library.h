// Loads the rich-text library. All sessions share it; a program without rich-text controls never loads it.
#pragma once

#include <cstdint>

#include "export.h"
#include "win/types.h"

namespace rich_text {
class engine;
struct properties;
}  // namespace rich_text

// Does nothing when the library is loaded. When loading fails, controls stay empty and their functions fail;
// the next control tries again.
OV_EXPORT void FN_RTCLoadLibrary();
OV_EXPORT void FN_RTCFreeLibrary();
// Uses another library from now on. Null is ignored.
OV_EXPORT void FN_RTCGTSetInstHandle(HMODULE module);

// Returns null when the window is no rich-text control.
OV_EXPORT rich_text::properties* FN_RTCGetProps(HWND window);
// 0: body, 1: header, 2: footer; other numbers are ignored.
OV_EXPORT void FN_RTCSelectBand(HWND window, std::int32_t band);
OV_EXPORT void FN_RTCSetTransparency(HWND window, std::uint32_t percent);
OV_EXPORT std::uint32_t rtcInitParam(void* parameter);

namespace richtext {
// Returns the interface for Gridlets; null when the library can't be loaded.
rich_text::engine* load_engine();
}  // namespace richtext

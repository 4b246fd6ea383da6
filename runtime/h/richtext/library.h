// The library behind rich-text controls. All sessions share it; a program that shows none never loads it.
#pragma once

#include <cstdint>

#include "export.h"
#include "win/types.h"

namespace rich_text {
class engine;
struct properties;
}  // namespace rich_text

// Does nothing when there is one. Without it controls show their place alone, and what scripts ask fails;
// the next control tries again.
OV_EXPORT void FN_RTCLoadLibrary();
OV_EXPORT void FN_RTCFreeLibrary();
// Another library takes its place from now on. Null is ignored.
OV_EXPORT void FN_RTCGTSetInstHandle(HMODULE module);

// Null for a window that is no rich-text control.
OV_EXPORT rich_text::properties* FN_RTCGetProps(HWND window);
// 0 the body, 1 the header, 2 the footer; others are not there.
OV_EXPORT void FN_RTCSelectBand(HWND window, std::int32_t band);
OV_EXPORT void FN_RTCSetTransparency(HWND window, std::uint32_t percent);
OV_EXPORT std::uint32_t rtcInitParam(void* parameter);

namespace richtext {
// What Gridlets need of it; null when it can't be loaded.
rich_text::engine* load_engine();
}  // namespace richtext

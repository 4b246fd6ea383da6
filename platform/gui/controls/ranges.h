// Progress bars and track bars: a position within a range. Both keep it there, whatever they are told, also
// when the range changes.
//
// Messages with a range packed into one parameter have 16 bits for each number; the calls here have 32.
//
// The user moves a track bar by pointer, keys and wheel. It has moved when its parent hears of it, by
// WM_HSCROLL or WM_VSCROLL with the codes of scroll bars; the position stands above the lowest 16 bits of the
// first parameter.
#pragma once

#include <cstdint>

#include "gui/window.h"

#include "gui/controls/ranges.def"

namespace gui {

inline constexpr std::uint32_t PBM_SETRANGE32 = 0x0406, PBM_GETPOS = 0x0408;

inline constexpr std::uint32_t TBM_GETRANGEMIN = 0x0401, TBM_GETRANGEMAX = 0x0402, TBM_SETRANGEMIN = 0x0407,
                               TBM_SETRANGEMAX = 0x0408, TBM_SETSELSTART = 0x040B, TBM_SETSELEND = 0x040C;

namespace progress {
void set_range(HWND window, int least, int most);
int position(HWND window);
}  // namespace progress

namespace track_bar {
void set_range(HWND window, int least, int most);
void set_selection(HWND window, int start, int end);
int position(HWND window);
}  // namespace track_bar

}  // namespace gui

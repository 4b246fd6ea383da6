// Ink edits: edits of several lines in which people also write with a pen. Ink stands on a sheet above the
// text, which scrolls with it, until it is read and its text is put in where the caret is.
//
// What is written is told by WM_NOTIFY, as ink pictures do: INN_GESTURE (NMINKGESTURE), INN_STROKE, and
// INN_READ when ink has become text. The first change after EM_SETMODIFY or a new text is also told by
// WM_COMMAND, with the code 0x060C.
//
// Without a pen and without `takes_mouse` it is a plain edit. A short touch works as a click.
#pragma once

#include <string>

#include "gui/window.h"
#include "ink/stroke.h"

namespace gui::ink_edit {

enum class takes : std::uint8_t { nothing, ink, ink_and_gestures };  // programs know these numbers
enum class status : std::uint8_t { idle, collecting, reading };      // programs know these numbers

struct settings {
    ink::pen pen;
    ink_edit::takes takes = takes::ink_and_gestures;
    bool takes_mouse = false;
    bool reads_by_itself = true;
    std::uint32_t pause = 2000;  // milliseconds from the last stroke until ink is read
    std::string letters;         // that can be written there, in UTF-8; empty: all
};
void set(HWND window, const settings&);

status state(HWND window);
bool read_now(HWND window);  // false when ink can't be read: it stays then
void drop_ink(HWND window);

}  // namespace gui::ink_edit

// Edit masks: edits of one line that let people type only what becomes a number, a date, a time, or a text of
// a given form (textmask.h). One may have buttons that step its value, or one that opens a calendar.
//
// WM_SETTEXT takes a value, or a text as it stands there; WM_GETTEXT gives what people see. Else all is as
// with other edits (edit.h).
#pragma once

#include <array>
#include <optional>

#include "gui/controls/masks/textmask.h"
#include "gui/window.h"

namespace gui {

// The last place has been typed.
inline constexpr std::uint16_t EN_MASKFULL = 0x0903;

namespace edit_mask {

// Gives the edit another mask. Its value stays as far as it fits. False, and nothing changes, for a mask that
// nothing can be typed through.
bool set_mask(HWND window, mask_kind kind, std::u16string_view mask,
              const shr::country& by = shr::user_country());
mask_kind kind_of(HWND window);
// As text_mask::value gives it.
std::u16string value(HWND window);
std::u16string begun_value(HWND window);

// Sets the step of the buttons; without one they go. A date steps the field with the caret.
void set_steps(HWND window, std::optional<double> increment);
// By the numbers of MCM_SETCOLOR; null stands for the usual colour.
using calendar_colours = std::array<std::optional<std::uint32_t>, 6>;
void set_calendar(HWND window, const std::optional<calendar_colours>& colours);

// Returns the country's decimal point for that key of the number pad, whatever the keyboard's layout has
// there, and any other letter as it is. Call it while WM_CHAR is handled.
char16_t letter_of_number(char16_t typed, const shr::country& by);

}  // namespace edit_mask

}  // namespace gui

// What test tools ask about the windows of a running program. The functions may be called on any thread; the
// window's own thread does the work. Rows, columns, lines and characters count from 1. Texts end with a 0 and
// are cut at `size`, which counts it; the result is the whole length.
#pragma once

#include <cstdint>

#include "export.h"
#include "hostwindows.h"

class IUnknown;
struct shr_datetime;
namespace rich_text {
struct letter_format;
}

// Whether the window belongs to an object of a script, and the name of its class.
OV_EXPORT std::uint32_t FNX_IsKernobject(HWND window);
OV_EXPORT std::uint32_t FNX_ObjectClassName(HWND window, char16_t* name, std::uint32_t size);
// Gives the object inside an OLE control; the caller releases it. Returns 1, or -1 for other windows.
OV_EXPORT std::int32_t FNX_ObjectIUnknown(HWND window, IUnknown** object);
// Gives the text of a menu item. Returns 0 when there is none.
OV_EXPORT std::uint32_t FNX_GetMenuString(std::uint32_t menu, std::uint32_t command, char16_t* text,
                                          std::uint32_t size);

// Gridlets. Functions that change something return 1, or -1 when they can't.
OV_EXPORT std::uint32_t FNX_GridletDescribe(HWND window, const char16_t* command, char16_t* answer,
                                            std::uint32_t size);
OV_EXPORT std::uint32_t FNX_GridletGetBandAtPointer(HWND window, char16_t* band, std::uint32_t size);
OV_EXPORT std::uint32_t FNX_GridletGetObjectAtPointer(HWND window, char16_t* object, std::uint32_t size);
OV_EXPORT std::uint32_t FNX_GridletGetChild(HWND window, const char16_t* column);
OV_EXPORT std::int32_t FNX_GridletGetCurrentColumn(HWND window);
OV_EXPORT std::int32_t FNX_GridletSetCurrentColumn(HWND window, std::int32_t column);
OV_EXPORT std::int32_t FNX_GridletGetCurrentRow(HWND window);
OV_EXPORT std::int32_t FNX_GridletSetCurrentRow(HWND window, std::int32_t row);
OV_EXPORT std::int32_t FNX_GridletGetRowCount(HWND window);
// These return -1 when the column has another type, or the item is null.
OV_EXPORT std::int32_t FNX_GridletGetItemString(HWND window, std::int32_t row, std::int32_t column,
                                                char16_t* text, std::uint32_t size);
OV_EXPORT std::int32_t FNX_GridletGetItemNumber(HWND window, std::int32_t row, std::int32_t column,
                                                double* number);
OV_EXPORT std::int32_t FNX_GridletGetItemDateTime(HWND window, std::int32_t row, std::int32_t column,
                                                  shr_datetime* moment);
// `type` is a value of the script enumeration `savetype`.
OV_EXPORT std::int32_t FNX_GridletSaveAs(HWND window, std::int32_t type, const char16_t* file,
                                         std::uint32_t has_headings);
OV_EXPORT std::int32_t FNX_GridletSelectRow(HWND window, std::int32_t row, std::uint32_t is_selected);
OV_EXPORT std::int32_t FNX_GridletGetSelectedRow(HWND window);  // 0 when there is none
OV_EXPORT std::uint32_t FNX_GridletIsSelected(HWND window, std::int32_t row);
// Does nothing: scripts always hear all events of a Gridlet.
OV_EXPORT std::int32_t FNX_GridletSetAllEvents(HWND window);

// Formatted texts. These return -1 when there is no such line or character.
OV_EXPORT std::int32_t FNX_RteLineCount(HWND window);
OV_EXPORT std::int32_t FNX_RteLineLength(HWND window, std::int32_t line);
OV_EXPORT std::int32_t FNX_RteGetLine(HWND window, std::int32_t line, char16_t* text, std::uint32_t size);
OV_EXPORT std::int32_t FNX_RteGetSelection(HWND window, std::int32_t* from_line, std::int32_t* from_character,
                                           std::int32_t* to_line, std::int32_t* to_character);
// Places the caret when the end is 0, 0.
OV_EXPORT std::int32_t FNX_RteSetSelection(HWND window, std::int32_t from_line, std::int32_t from_character,
                                           std::int32_t to_line, std::int32_t to_character);
// Gives the format of the letters at the caret. Set `size` of the record before.
OV_EXPORT std::int32_t FNX_RteGetCharFormat(HWND window, rich_text::letter_format* format);
// A band is 1 for the header, 2 for the footer, 3 for the text itself.
OV_EXPORT std::int32_t FNX_RteGetCurrentBand(HWND window);
OV_EXPORT std::int32_t FNX_RteSetCurrentBand(HWND window, std::int32_t band);

// What test tools ask of the windows of a running program. Functions may be called on any thread: the
// window's own answers. Numbers of rows, columns, lines and characters count from 1. Texts end with a zero
// and are cut at the size, which counts it; the answer is the whole length.
#pragma once

#include <cstdint>

#include "export.h"
#include "hostwindows.h"

class IUnknown;
struct shr_datetime;
namespace rich_text {
struct letter_format;
}

// Whether an object of a script stands behind the window, and the name of its class.
OV_EXPORT std::uint32_t FNX_IsKernobject(HWND window);
OV_EXPORT std::uint32_t FNX_ObjectClassName(HWND window, char16_t* name, std::uint32_t size);
// The object inside of an OLE control, counted for the caller: 1, or -1 for other windows.
OV_EXPORT std::int32_t FNX_ObjectIUnknown(HWND window, IUnknown** object);
// The text of an item, by the number of its menu and its command. 0 when there is none.
OV_EXPORT std::uint32_t FNX_GetMenuString(std::uint32_t menu, std::uint32_t command, char16_t* text,
                                          std::uint32_t size);

// Gridlets. What changes something answers 1, or -1 when it can't.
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
// -1 for a column of another type, and for null.
OV_EXPORT std::int32_t FNX_GridletGetItemString(HWND window, std::int32_t row, std::int32_t column,
                                                char16_t* text, std::uint32_t size);
OV_EXPORT std::int32_t FNX_GridletGetItemNumber(HWND window, std::int32_t row, std::int32_t column,
                                                double* number);
OV_EXPORT std::int32_t FNX_GridletGetItemDateTime(HWND window, std::int32_t row, std::int32_t column,
                                                  shr_datetime* moment);
// The type is one of the enumeration `savetype`.
OV_EXPORT std::int32_t FNX_GridletSaveAs(HWND window, std::int32_t type, const char16_t* file,
                                         std::uint32_t has_headings);
OV_EXPORT std::int32_t FNX_GridletSelectRow(HWND window, std::int32_t row, std::uint32_t is_selected);
OV_EXPORT std::int32_t FNX_GridletGetSelectedRow(HWND window);  // 0 for none
OV_EXPORT std::uint32_t FNX_GridletIsSelected(HWND window, std::int32_t row);
// Scripts hear all events of a Gridlet anyway.
OV_EXPORT std::int32_t FNX_GridletSetAllEvents(HWND window);

// Formatted texts. -1 when there is no such place.
OV_EXPORT std::int32_t FNX_RteLineCount(HWND window);
OV_EXPORT std::int32_t FNX_RteLineLength(HWND window, std::int32_t line);
OV_EXPORT std::int32_t FNX_RteGetLine(HWND window, std::int32_t line, char16_t* text, std::uint32_t size);
OV_EXPORT std::int32_t FNX_RteGetSelection(HWND window, std::int32_t* from_line, std::int32_t* from_character,
                                           std::int32_t* to_line, std::int32_t* to_character);
// Without an end it places the caret.
OV_EXPORT std::int32_t FNX_RteSetSelection(HWND window, std::int32_t from_line, std::int32_t from_character,
                                           std::int32_t to_line, std::int32_t to_character);
// Of the letters at the caret; the record tells its size. Answers as the control does.
OV_EXPORT std::int32_t FNX_RteGetCharFormat(HWND window, rich_text::letter_format* format);
// 1 header, 2 footer, 3 the text itself.
OV_EXPORT std::int32_t FNX_RteGetCurrentBand(HWND window);
OV_EXPORT std::int32_t FNX_RteSetCurrentBand(HWND window, std::int32_t band);

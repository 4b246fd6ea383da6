// XPS documents and ink pictures in controls, for native libraries (olecontrols.h).
//
// One ink picture can serve many places, such as the rows of a list. Its window lies over the place where the
// user draws; all other places are drawn from the ink that the host has stored for them. A place is named by
// two numbers, the first counted from 0, the second from 1.
#pragma once

#include "olecontrols.h"

#pragma pack(push, 1)

struct ole_ink_place {
    std::int32_t first, second;
};

struct ole_ink_activation {
    ole_ink_place place;
    ole_activation how;       // with the rectangle in pixels
    const char16_t* picture;  // a file; may be null
    const ob_blob* ink;       // as ink pictures store it; may be null
};
static_assert(sizeof(ole_ink_activation) == 62);

struct ole_ink_drawing {
    ole_ink_place place;
    ole_drawing how;
    const char16_t* picture;
    const ob_blob* ink;
    std::int32_t unused_width, unused_height;  // each place is drawn anew
    std::uintptr_t unused_bitmap;
};
static_assert(sizeof(ole_ink_drawing) == 64);

struct ole_ink_property {
    std::uint32_t number;
    const void* value;
};
static_assert(sizeof(ole_ink_property) == 12);

// What IROIControlSite::TakeInk gets, after the user has drawn or for OVROI_ControlSaveData_InkPic. It is
// valid during the call.
struct ole_drawn_ink {
    ole_ink_place place;
    const ob_blob* ink;
};

#pragma pack(pop)

OV_EXPORT std::uint32_t OVROI_ControlInsert_XPS(ole::control* control);
// Always fails: there are no such documents here.
OV_EXPORT std::uint32_t OVROI_ControlInsert_WPF(ole::control* control);
// Shows, hides or moves an XPS document.
OV_EXPORT std::uint32_t OVROI_ControlActivate_DNET(ole::control* control, const ole_activation* how);

OV_EXPORT std::uint32_t OVROI_ControlInsert_InkPic(ole::control* control);
// Shows, hides or moves the picture in which the user draws, and gives it the ink of that place. With `kind`
// 98 it only says which place the last two functions save. It does nothing while the user draws, or while the
// picture is disabled.
OV_EXPORT std::uint32_t OVROI_ControlActivate_InkPic(ole::control* control, const ole_ink_activation* how);
// Draws a place where the user is not drawing.
OV_EXPORT std::uint32_t OVROI_ControlShow_InkPic(ole::control* control, const ole_ink_drawing* what);
OV_EXPORT std::uint32_t OVROI_ControlUpdate_InkPic(ole::control* control, const ole_ink_property* what);
OV_EXPORT std::uint32_t OVROI_ControlSaveData_InkPic(ole::control* control);
// These save to a file and return 1 on success. `format` and `compression` are as in scripts (docs/ink.md).
OV_EXPORT std::uint32_t OVROI_ControlSaveInk_InkPic(ole::control* control, const char16_t* file,
                                                    std::int32_t format, std::int32_t compression);
OV_EXPORT std::uint32_t OVROI_ControlSavePicture_InkPic(ole::control* control, const char16_t* file,
                                                        std::uint16_t with_ink, std::uint16_t format);

// The object in an `olecontrol` for native libraries, which find it in the control's private field `site`.
//
// Functions answer 0 when they are done. Otherwise the lower half is the code that scripts get, -9 for a
// general failure, and the upper half the status that tells more; both are signed. Without a control that is
// -4008.
#pragma once

#include <cstdint>

#include "export.h"
#include "olestorages.h"

struct MSG;
namespace ole {
class control;
}  // namespace ole

#pragma pack(push, 1)

struct ole_activation {
    std::uint32_t kind;  // an item of the enumeration oleactivation
    std::int16_t verb;   // for the kind 6
    struct win_window_handle* parent;
    std::int32_t left, top, right, bottom;  // in 0.1 mm
    const MSG* cause;
};
static_assert(sizeof(ole_activation) == 38);

// An object lives in a folder of a storage, or, where that is null, by itself.
struct ole_insertion {
    struct win_window_handle* owner;  // of a dialog
    std::uint32_t is_link;
    char16_t file[257];  // empty: the user chooses
    char16_t item[129];  // of the file
    ole::storage* within;
    char16_t member[129];
    std::uint32_t option, as_icon, other_option, unused;  // of a dialog
};
static_assert(sizeof(ole_insertion) == 1066);

struct ole_new_object {
    char16_t class_name[129];  // also a media type
    ole::storage* within;
    char16_t member[129];
};
static_assert(sizeof(ole_new_object) == 524);

struct ole_open_request {
    char16_t name[257];  // of a file, or of the folder
    ole::storage* within;
    std::uint32_t converts;
};
static_assert(sizeof(ole_open_request) == 526);

#pragma pack(pop)

OV_EXPORT std::uint32_t OVROI_ControlActivate(ole::control* control, const ole_activation* how);
OV_EXPORT std::uint32_t OVROI_ControlClear(ole::control* control);
OV_EXPORT std::uint32_t OVROI_ControlInsert(ole::control* control, const ole_insertion* what);
OV_EXPORT std::uint32_t OVROI_ControlInsertClass(ole::control* control, const ole_new_object* what);
OV_EXPORT std::uint32_t OVROI_ControlOpen(ole::control* control, const ole_open_request* what);
OV_EXPORT std::uint32_t OVROI_ControlSave(ole::control* control);
OV_EXPORT std::uint32_t OVROI_ControlSaveAs(ole::control* control, const ole_save_request* where);
OV_EXPORT std::uint32_t OVROI_ControlClipboardCut(ole::control* control);
OV_EXPORT std::uint32_t OVROI_ControlClipboardCopy(ole::control* control);
OV_EXPORT std::uint32_t OVROI_ControlClipboardPaste(ole::control* control);
OV_EXPORT std::uint32_t OVROI_ControlClipboardPasteLink(ole::control* control);
// Until the user lets go. 1 when he has cancelled it, 2 when another control has the object now.
OV_EXPORT std::uint32_t OVROI_ControlDoDragDrop(ole::control* control);
// 1 when the user has cancelled the dialog; nothing is read of the record.
OV_EXPORT std::uint32_t OVROI_ControlClipboardPasteSpecial(ole::control* control, const void* unused);
// The status alone: whether the clipboard has something that the control may hold, or a link to it.
OV_EXPORT std::uint32_t OVROI_ControlCanPaste(ole::control* control, std::uint32_t* can);
OV_EXPORT std::uint32_t OVROI_ControlCanPasteLink(ole::control* control, std::uint32_t* can);
OV_EXPORT std::uint32_t OVROI_ControlCanPasteSpecial(ole::control* control, std::uint32_t* can);
// The status alone: whether there is an object.
OV_EXPORT std::uint32_t OVROI_ControlHasBinary(ole::control* control, std::uint32_t* has);

// The object in an `olecontrol` or `olecustomcontrol` for native libraries, which find it in the control's
// private field `site`. Hosts with windows of their own make one there.
//
// Functions answer 0 when they are done. Otherwise the lower half is the code that scripts get, -9 for a
// general failure, and the upper half the status that tells more; both are signed. Without a control that is
// -4008. Some answer the status alone, or whether something is so: these stand under headings that say it.
#pragma once

#include <cstdint>

#include "export.h"
#include "hostwindows.h"
#include "olestorages.h"

class IDataObject;
class IROIControlSite;
class IUnknown;
class OB_OBJECT;
struct COB_THIS;
struct MSG;
struct ob_blob;
namespace automation {
class dispatcher;
}
namespace ole {
class control;
}

#pragma pack(push, 1)

// `code` is 85 when an object begins to work in place, 86 when it has ended.
struct ole_notice {
    std::uint32_t code, unused;
};
using ole_notice_receiver = void (*)(const ole_notice* what, std::uintptr_t data);

struct ole_control_request {
    std::uint32_t unused;
    char16_t name[128];         // of what the object stands in, for people
    char16_t application[128];  // likewise
    char16_t third_name[128];
    ole_notice_receiver notify;  // may be null
    std::uintptr_t notify_data;
    COB_THIS* session;
    OB_OBJECT** object;  // that of the language; both may be null
    IROIControlSite* site;
};
static_assert(sizeof(ole_control_request) == 812);

struct ole_activation {
    std::uint32_t kind;  // an item of the enumeration oleactivation
    std::int16_t verb;   // for the kind 6
    HWND parent;
    std::int32_t left, top, right, bottom;  // in 0.1 mm
    const MSG* cause;
};
static_assert(sizeof(ole_activation) == 38);

// The verbs as commands of a menu, from `first` on; those behind `last` are left out.
struct ole_verb_menu {
    std::uint32_t is_set;  // there is an object; for OVROI_ControlSelect: it is chosen
    std::uint32_t adds;    // OVROI_ControlSelect alone: the verbs, too
    std::uintptr_t menu;   // its number
    std::uint16_t position, first, last;
};
static_assert(sizeof(ole_verb_menu) == 22);

// An object lives in a folder of a storage, or, where that is null, by itself.
struct ole_insertion {
    HWND owner;  // of a dialog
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

// What the user has chosen in the dialog for new objects.
struct ole_chosen_object {
    std::uint32_t size;
    HWND owner;
    std::uint8_t class_id[16];  // of a class, else 0
    char16_t* file;             // leads to the name below: of a file, or a media type for a new document
    std::uint32_t file_room, excluded_count;
    const void* excluded;
    std::uint32_t is_new, is_file, is_control, is_link, as_icon, unused;
    std::uintptr_t icon;
    char16_t name[256];
    std::uint32_t pages;
    std::uintptr_t help;
};
static_assert(sizeof(ole_chosen_object) == 608);

struct ole_dialog_request {
    HWND owner;
    std::uint32_t unused;  // the dialog always offers everything
    std::uint32_t is_control, as_content;
    ole_chosen_object* chosen;  // each needs its OVROI_ControlFreeDialogResult
};

// A stored object.
struct ole_binary {
    const void* bytes;
    std::uint32_t size;
    std::uintptr_t handle;  // for OVROI_ControlFreeBinary
};
static_assert(sizeof(ole_binary) == 20);

// What the class of an object has: 0 functions, 1 events, 2 properties, a line each, and 3 to 5 how many. 6
// declares the events in the class that `context` leads to.
struct ole_members_listing {
    std::uint32_t kind;
    std::int32_t (*report)(const char16_t* line, void* context);  // below 0 ends it; no line for numbers
    void* context;
    std::uint32_t count;              // the number
    const char16_t* const* left_out;  // names, behind the last one null; may be null
};
struct ole_events_target {
    COB_THIS* session;
    std::uint32_t class_handle;
};

#pragma pack(pop)

struct ole_members_box {
    HWND box;
    std::uint32_t is_drop_down;
    std::uint32_t kind;  // 0 to 2 as above
};

struct ole_drawing {
    std::uintptr_t on;  // the number of a painter, as DRAWITEMSTRUCT has it
    RECT area;
};

// A control for a window of the host. Belongs to the thread, and ends with OVROI_ControlDestroy; that of a
// form only loses its object there.
OV_EXPORT_RESULT std::uint32_t OVROI_ControlCreate(const ole_control_request* request,
                                                   ole::control** created);
OV_EXPORT std::uint32_t OVROI_ControlDestroy(ole::control* control);

// What it holds.
OV_EXPORT std::uint32_t OVROI_ControlClear(ole::control* control);
OV_EXPORT std::uint32_t OVROI_ControlInsert(ole::control* control, const ole_insertion* what);
OV_EXPORT std::uint32_t OVROI_ControlInsertClass(ole::control* control, const ole_new_object* what);
OV_EXPORT std::uint32_t OVROI_ControlOpen(ole::control* control, const ole_open_request* what);
OV_EXPORT std::uint32_t OVROI_ControlSave(ole::control* control);
OV_EXPORT std::uint32_t OVROI_ControlSaveSameStorage(ole::control* control, std::uint32_t unused);
OV_EXPORT std::uint32_t OVROI_ControlSaveAs(ole::control* control, const ole_save_request* where);
// The document alone.
OV_EXPORT std::uint32_t OVROI_ControlSaveAsDirect(ole::control* control, const ole_save_request* where);
// 0 when the user has chosen something, 1 after Cancel.
OV_EXPORT std::uint32_t OVROI_ControlDialog(ole_dialog_request* request);
OV_EXPORT std::uint32_t OVROI_ControlInsertFromDialogResult(ole::control* control,
                                                            const ole_chosen_object* chosen);
OV_EXPORT ole_chosen_object* OVROI_ControlFreeDialogResult(ole_chosen_object* chosen);  // answers null

// Work on it.
OV_EXPORT std::uint32_t OVROI_ControlActivate(ole::control* control, const ole_activation* how);
OV_EXPORT std::uint32_t OVROI_ControlDoVerb(ole::control* control, std::int32_t verb);
OV_EXPORT std::uint32_t OVROI_ControlUIActivate(ole::control* control);
OV_EXPORT std::uint32_t OVROI_ControlUIDeactivate(ole::control* control);
OV_EXPORT std::uint32_t OVROI_ControlAddVerbsToMenu(ole::control* control, const ole_verb_menu* where);
OV_EXPORT std::uint32_t OVROI_ControlSelect(ole::control* control, const ole_verb_menu* how);

OV_EXPORT std::uint32_t OVROI_ControlClipboardCut(ole::control* control);
OV_EXPORT std::uint32_t OVROI_ControlClipboardCopy(ole::control* control);
OV_EXPORT std::uint32_t OVROI_ControlClipboardPaste(ole::control* control);
OV_EXPORT std::uint32_t OVROI_ControlClipboardPasteLink(ole::control* control);
// 1 when the user has cancelled the dialog; nothing is read of the record.
OV_EXPORT std::uint32_t OVROI_ControlClipboardPasteSpecial(ole::control* control, const void* unused);
// Runs until the user lets go. 1 when the drag was cancelled, 2 when another control has the object now.
OV_EXPORT std::uint32_t OVROI_ControlDoDragDrop(ole::control* control);

// What its class has for scripts.
OV_EXPORT std::uint32_t OVROI_ControlBrowseClass(ole::control* control, HWND owner);
OV_EXPORT std::uint32_t OVROI_ControlEnumSyntax(ole::control* control, ole_members_listing* what);
OV_EXPORT std::uint32_t OVROI_ControlListBox(ole::control* control, const ole_members_box* where);

// Questions about it. The answer is 0 without a control.
OV_EXPORT std::uint32_t OVROI_ControlCanPaste(ole::control* control, std::uint32_t* can);
OV_EXPORT std::uint32_t OVROI_ControlCanPasteLink(ole::control* control, std::uint32_t* can);
OV_EXPORT std::uint32_t OVROI_ControlCanPasteSpecial(ole::control* control, std::uint32_t* can);
OV_EXPORT std::uint32_t OVROI_ControlGetInvisibleAtRuntime(ole::control* control, std::uint32_t* is);
OV_EXPORT std::uint32_t OVROI_ControlGetIsButton(ole::control* control, std::uint32_t* is);
OV_EXPORT std::uint32_t OVROI_ControlGetIsOCX(ole::control* control, std::uint32_t* is);  // no document
OV_EXPORT std::uint32_t OVROI_ControlGetIsExclusive(ole::control* control, std::uint32_t* is);
OV_EXPORT std::uint32_t OVROI_ControlGetIsTriState(ole::control* control, std::uint32_t* is);
OV_EXPORT std::uint32_t OVROI_ControlGetOKToSetFocus(ole::control* control, std::uint32_t* is);

// How it shows its object, and what may come there, by the codes of the class texts.
OV_EXPORT std::uint32_t OVROI_ControlGetDisplayType(ole::control* control, std::uint32_t* code);
OV_EXPORT std::uint32_t OVROI_ControlSetDisplayType(ole::control* control, std::uint32_t code);
OV_EXPORT std::uint32_t OVROI_ControlGetContentsAllowed(ole::control* control, std::uint32_t* code);
OV_EXPORT std::uint32_t OVROI_ControlSetContentsAllowed(ole::control* control, std::uint32_t code);
OV_EXPORT std::uint32_t OVROI_ControlGetLinkUpdateOptions(ole::control* control, std::uint32_t* code);
OV_EXPORT std::uint32_t OVROI_ControlSetLinkUpdateOptions(ole::control* control, std::uint32_t code);
OV_EXPORT std::uint32_t OVROI_ControlSetSizeMode(ole::control* control, std::uint32_t code);
OV_EXPORT std::uint32_t OVROI_ControlSetIsDropTarget(ole::control* control, std::uint32_t takes_drops);
// Objects are always drawn anew in the size that they get, so these change nothing.
OV_EXPORT std::uint32_t OVROI_ControlSetResizeFlag(ole::control* control, std::uint32_t is_resized);
OV_EXPORT std::uint32_t OVROI_ControlDrawMode(ole::control* control, std::uint32_t mode);
OV_EXPORT std::uint32_t OVROI_ControlShow(ole::control* control, const ole_drawing* how);

// Its place in a window, while people work on the object there.
OV_EXPORT std::uint32_t OVROI_ControlInPlaceDeactivate(ole::control* control);
OV_EXPORT std::uint32_t OVROI_ControlInPlaceWindowActivated(ole::control* control, std::uint32_t is_frame,
                                                            std::uint32_t is_active);
OV_EXPORT std::uint32_t OVROI_ControlInPlaceResizeBorder(ole::control* control, std::uint32_t is_frame,
                                                         const RECT* area);
OV_EXPORT std::uint32_t OVROI_ControlInPlaceSetObjectRects(ole::control* control, const RECT* place,
                                                           const RECT* seen);

// Its parts for native code.
OV_EXPORT std::uint32_t OVROI_ControlGetDispatcher(ole::control* control, automation::dispatcher** lent);
// A new `oleobject` with the same connection.
OV_EXPORT std::uint32_t OVROI_ControlGetDispatchObInst(ole::control* control, COB_THIS* session,
                                                       OB_OBJECT** object);
// The object's data. The caller releases it.
OV_EXPORT std::uint32_t OVROI_ControlsysGetOleIDataObject(ole::control* control, IDataObject** data);
// Always 0, and the control is to be there. The caller releases what it gets.
OV_EXPORT std::uint32_t OVROI_ControlSetIROIClientSite(ole::control* control, IROIControlSite* site);
OV_EXPORT std::uint32_t OVROI_ControlGetIROIControlSite(ole::control* control, IROIControlSite** site);

// These answer the status alone.
OV_EXPORT std::uint32_t OVROI_ControlHasBinary(ole::control* control, std::uint32_t* has);
OV_EXPORT std::uint32_t OVROI_ControlSetBinary(ole::control* control, const ob_blob* stored);
OV_EXPORT std::uint32_t OVROI_ControlGetBinary(ole::control* control, ole_binary* stored);
OV_EXPORT std::uint32_t OVROI_ControlFreeBinary(ole::control* control, ole_binary* stored);
OV_EXPORT std::uint32_t OVROI_ControlInvalidate(ole::control* control);
OV_EXPORT std::uint32_t OVROI_ControlFreezeEvents(ole::control* control, std::uint32_t begins);
OV_EXPORT std::uint32_t OVROI_ControlEatsEscape(ole::control* control, std::uint32_t* does);
OV_EXPORT std::uint32_t OVROI_ControlEatsReturn(ole::control* control, std::uint32_t* does);
OV_EXPORT std::uint32_t OVROI_ControlSetNotify(ole::control* control, ole_notice_receiver notify,
                                               std::uintptr_t data);
OV_EXPORT std::uint32_t OVROI_ControlSetDisplayName(ole::control* control, const char16_t* name);
OV_EXPORT std::uint32_t OVROI_ControlUserClassName(ole::control* control, char16_t* name, std::int32_t room);
// The help file that the type library of its class names.
OV_EXPORT std::uint32_t OVROI_ControlRunHelp(ole::control* control, HWND owner);
OV_EXPORT std::uint32_t OVROI_ControlGetIUnknown(ole::control* control, IUnknown** object);

// The same, and 0 without a control. The first three tell the object which attribute of the control, or of
// the window around it, has changed.
OV_EXPORT std::uint32_t OVROI_ControlAttributeChanged(ole::control* control, std::uint32_t field);
OV_EXPORT std::uint32_t OVROI_ControlWindowAttributeChanged(ole::control* control, std::uint32_t field);
OV_EXPORT std::uint32_t OVROI_ControlDisplayAsDefault(ole::control* control, std::uint32_t is_default);
// 1 when the object has taken the key.
OV_EXPORT std::uint32_t OVROI_ControlTranslateAccelerator(ole::control* control, const MSG* key);
OV_EXPORT std::uint32_t OVROI_ControlInPlaceTranslateAccel(ole::control* control, const MSG* key);
// 1 for a place, in the window that holds the control, that belongs to the work on the object.
OV_EXPORT std::uint32_t OVROI_ControlPointInIPWindow(ole::control* control, std::int32_t x, std::int32_t y);

// 1 when the object has answered a message that its window's parent got, such as WM_DRAWITEM. It gets the
// message with 0x2000 added.
OV_EXPORT std::uint32_t OVROI_ControlReflectMessage(ole::control* control, HWND window, std::uint32_t message,
                                                    std::uintptr_t wparam, std::intptr_t lparam,
                                                    std::intptr_t* answer);

// The running system function calls a method of the object, or gets a property. 1 when it has a result.
OV_EXPORT std::uint32_t OVROI_ControlInvokeOVMethod(ole::control* control, COB_THIS* session);
OV_EXPORT std::uint32_t OVROI_ControlGetPropertyForGT(ole::control* control, COB_THIS* session,
                                                      const char16_t* name);

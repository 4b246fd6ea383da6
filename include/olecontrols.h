// The object in an `olecontrol` or `olecustomcontrol`, for native libraries. They find its `ole::control` in
// the private field `site` of the script object. Hosts make one for a window of their own with
// OVROI_ControlCreate.
//
// Functions return 0 on success. Otherwise the lower 16 bits are the code that scripts get, -9 for a general
// failure, and the upper 16 bits a status with the exact reason; both are signed. The status is -4008 when
// the control is null. Some functions return only the status, or 0 and 1: the comments above them say so.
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

// `code` is 85 when the user begins to work on an object in place, 86 when that has ended.
struct ole_notice {
    std::uint32_t code, unused;
};
using ole_notice_receiver = void (*)(const ole_notice* what, std::uintptr_t data);

struct ole_control_request {
    std::uint32_t unused;
    char16_t name[128];         // the document around the object, as the user calls it
    char16_t application[128];  // the program, as the user calls it
    char16_t third_name[128];
    ole_notice_receiver notify;  // may be null
    std::uintptr_t notify_data;
    COB_THIS* session;
    OB_OBJECT** object;  // the script object; both pointers may be null
    IROIControlSite* site;
};
static_assert(sizeof(ole_control_request) == 812);

struct ole_activation {
    std::uint32_t kind;  // a value of the enumeration oleactivation
    std::int16_t verb;   // the verb to run, if `kind` is 6
    HWND parent;
    std::int32_t left, top, right, bottom;  // in 0.1 mm
    const MSG* cause;
};
static_assert(sizeof(ole_activation) == 38);

// Adds the object's verb to a menu as the command `first`.
struct ole_verb_menu {
    std::uint32_t is_set;  // must not be 0; for OVROI_ControlSelect: whether the object is selected
    std::uint32_t adds;    // for OVROI_ControlSelect: adds the verb, too
    std::uintptr_t menu;   // the number of the menu
    std::uint16_t position, first, last;
};
static_assert(sizeof(ole_verb_menu) == 22);

// The object is stored as `member` of the storage `within`, or in the control when that is null.
struct ole_insertion {
    HWND owner;  // of the dialog
    std::uint32_t is_link;
    char16_t file[257];  // empty: the user chooses in a dialog
    char16_t item[129];  // must be empty: only whole files can be linked
    ole::storage* within;
    char16_t member[129];
    std::uint32_t option, as_icon, other_option, unused;  // not used
};
static_assert(sizeof(ole_insertion) == 1066);

struct ole_new_object {
    char16_t class_name[129];  // the name of a class, or a media type
    ole::storage* within;
    char16_t member[129];
};
static_assert(sizeof(ole_new_object) == 524);

struct ole_open_request {
    char16_t name[257];  // of a file, or of a member of `within`
    ole::storage* within;
    std::uint32_t converts;
};
static_assert(sizeof(ole_open_request) == 526);

// The user's choice in the dialog for new objects, also for OVROI_ControlInsertFromDialogResult.
struct ole_chosen_object {
    std::uint32_t size;
    HWND owner;
    std::uint8_t class_id[16];  // of a control, otherwise 0
    char16_t* file;             // points to `name` below: a file, or the media type of a new document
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
    ole_chosen_object* chosen;  // free it with OVROI_ControlFreeDialogResult
};

// An object as it is stored.
struct ole_binary {
    const void* bytes;
    std::uint32_t size;
    std::uintptr_t handle;  // for OVROI_ControlFreeBinary
};
static_assert(sizeof(ole_binary) == 20);

// Lists the members of the object's class: functions for `kind` 0, events for 1, properties for 2. The kinds
// 3 to 5 only count them. 6 declares the events in the class of the ole_events_target that is `context`.
struct ole_members_listing {
    std::uint32_t kind;
    // Returns below 0 to end the list. Gets null for the kinds 3 to 5.
    std::int32_t (*report)(const char16_t* line, void* context);
    void* context;
    std::uint32_t count;              // the result of kinds 3 to 5
    const char16_t* const* left_out;  // names to leave out, with null at the end; may be null
};
struct ole_events_target {
    COB_THIS* session;
    std::uint32_t class_handle;
};

#pragma pack(pop)

struct ole_members_box {
    HWND box;
    std::uint32_t is_drop_down;
    std::uint32_t kind;  // 0 to 2, as in ole_members_listing
};

struct ole_drawing {
    std::uintptr_t on;  // the number of a painter, as in DRAWITEMSTRUCT
    RECT area;
};

// Makes a control for a window of the host. It belongs to the thread, and ends with OVROI_ControlDestroy. Of
// a control in a form, that function only removes the object.
OV_EXPORT_RESULT std::uint32_t OVROI_ControlCreate(const ole_control_request* request,
                                                   ole::control** created);
OV_EXPORT std::uint32_t OVROI_ControlDestroy(ole::control* control);

// These replace, open or save the object that the control holds.
OV_EXPORT std::uint32_t OVROI_ControlClear(ole::control* control);
OV_EXPORT std::uint32_t OVROI_ControlInsert(ole::control* control, const ole_insertion* what);
OV_EXPORT std::uint32_t OVROI_ControlInsertClass(ole::control* control, const ole_new_object* what);
OV_EXPORT std::uint32_t OVROI_ControlOpen(ole::control* control, const ole_open_request* what);
OV_EXPORT std::uint32_t OVROI_ControlSave(ole::control* control);
OV_EXPORT std::uint32_t OVROI_ControlSaveSameStorage(ole::control* control, std::uint32_t unused);
OV_EXPORT std::uint32_t OVROI_ControlSaveAs(ole::control* control, const ole_save_request* where);
// Saves only the document, without the control's own data.
OV_EXPORT std::uint32_t OVROI_ControlSaveAsDirect(ole::control* control, const ole_save_request* where);
// Lets the user choose a new object. Returns 0, or 1 after Cancel.
OV_EXPORT std::uint32_t OVROI_ControlDialog(ole_dialog_request* request);
OV_EXPORT std::uint32_t OVROI_ControlInsertFromDialogResult(ole::control* control,
                                                            const ole_chosen_object* chosen);
OV_EXPORT ole_chosen_object* OVROI_ControlFreeDialogResult(ole_chosen_object* chosen);  // returns null

// These work on the object.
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
// Returns 1 when the user has cancelled the dialog.
OV_EXPORT std::uint32_t OVROI_ControlClipboardPasteSpecial(ole::control* control, const void* unused);
// Waits until the user drops the object. Returns 1 when that was cancelled, 2 when another control has it.
OV_EXPORT std::uint32_t OVROI_ControlDoDragDrop(ole::control* control);

// These tell which members the object's class has for scripts.
OV_EXPORT std::uint32_t OVROI_ControlBrowseClass(ole::control* control, HWND owner);
OV_EXPORT std::uint32_t OVROI_ControlEnumSyntax(ole::control* control, ole_members_listing* what);
OV_EXPORT std::uint32_t OVROI_ControlListBox(ole::control* control, const ole_members_box* where);

// Questions about the control. The answer is 0 when the control is null.
OV_EXPORT std::uint32_t OVROI_ControlCanPaste(ole::control* control, std::uint32_t* can);
OV_EXPORT std::uint32_t OVROI_ControlCanPasteLink(ole::control* control, std::uint32_t* can);
OV_EXPORT std::uint32_t OVROI_ControlCanPasteSpecial(ole::control* control, std::uint32_t* can);
OV_EXPORT std::uint32_t OVROI_ControlGetInvisibleAtRuntime(ole::control* control, std::uint32_t* is);
OV_EXPORT std::uint32_t OVROI_ControlGetIsButton(ole::control* control, std::uint32_t* is);
// Whether the object is a control and not a document.
OV_EXPORT std::uint32_t OVROI_ControlGetIsOCX(ole::control* control, std::uint32_t* is);
OV_EXPORT std::uint32_t OVROI_ControlGetIsExclusive(ole::control* control, std::uint32_t* is);
OV_EXPORT std::uint32_t OVROI_ControlGetIsTriState(ole::control* control, std::uint32_t* is);
OV_EXPORT std::uint32_t OVROI_ControlGetOKToSetFocus(ole::control* control, std::uint32_t* is);

// How the control shows its object, and which objects it takes: numbers of the script enumerations
// `oledisplaytype`, `olecontents` and `olelinkupdate`, and of the attribute `sizemode`.
OV_EXPORT std::uint32_t OVROI_ControlGetDisplayType(ole::control* control, std::uint32_t* code);
OV_EXPORT std::uint32_t OVROI_ControlSetDisplayType(ole::control* control, std::uint32_t code);
OV_EXPORT std::uint32_t OVROI_ControlGetContentsAllowed(ole::control* control, std::uint32_t* code);
OV_EXPORT std::uint32_t OVROI_ControlSetContentsAllowed(ole::control* control, std::uint32_t code);
OV_EXPORT std::uint32_t OVROI_ControlGetLinkUpdateOptions(ole::control* control, std::uint32_t* code);
OV_EXPORT std::uint32_t OVROI_ControlSetLinkUpdateOptions(ole::control* control, std::uint32_t code);
OV_EXPORT std::uint32_t OVROI_ControlSetSizeMode(ole::control* control, std::uint32_t code);
OV_EXPORT std::uint32_t OVROI_ControlSetIsDropTarget(ole::control* control, std::uint32_t takes_drops);
// These only repaint, since objects are always drawn in the size that they get.
OV_EXPORT std::uint32_t OVROI_ControlSetResizeFlag(ole::control* control, std::uint32_t is_resized);
OV_EXPORT std::uint32_t OVROI_ControlDrawMode(ole::control* control, std::uint32_t mode);
// Draws the object on a painter.
OV_EXPORT std::uint32_t OVROI_ControlShow(ole::control* control, const ole_drawing* how);

// The object's place in a window, while the user works on it there.
OV_EXPORT std::uint32_t OVROI_ControlInPlaceDeactivate(ole::control* control);
OV_EXPORT std::uint32_t OVROI_ControlInPlaceWindowActivated(ole::control* control, std::uint32_t is_frame,
                                                            std::uint32_t is_active);
OV_EXPORT std::uint32_t OVROI_ControlInPlaceResizeBorder(ole::control* control, std::uint32_t is_frame,
                                                         const RECT* area);
OV_EXPORT std::uint32_t OVROI_ControlInPlaceSetObjectRects(ole::control* control, const RECT* place,
                                                           const RECT* seen);

// Parts of the control for native code. The dispatcher is lent: don't release it.
OV_EXPORT std::uint32_t OVROI_ControlGetDispatcher(ole::control* control, automation::dispatcher** lent);
// Makes an `oleobject` with the same connection.
OV_EXPORT std::uint32_t OVROI_ControlGetDispatchObInst(ole::control* control, COB_THIS* session,
                                                       OB_OBJECT** object);
// Gives the object's data, which the caller releases.
OV_EXPORT std::uint32_t OVROI_ControlsysGetOleIDataObject(ole::control* control, IDataObject** data);
// These return 0; the control must not be null. The caller releases the site that it gets.
OV_EXPORT std::uint32_t OVROI_ControlSetIROIClientSite(ole::control* control, IROIControlSite* site);
OV_EXPORT std::uint32_t OVROI_ControlGetIROIControlSite(ole::control* control, IROIControlSite** site);

// These return only the status.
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
// Opens the help file that the type library of the object's class names.
OV_EXPORT std::uint32_t OVROI_ControlRunHelp(ole::control* control, HWND owner);
OV_EXPORT std::uint32_t OVROI_ControlGetIUnknown(ole::control* control, IUnknown** object);

// These return only the status, and 0 when the control is null. They tell the object which attribute of the
// control or of the window around it has changed, or whether it is the default button.
OV_EXPORT std::uint32_t OVROI_ControlAttributeChanged(ole::control* control, std::uint32_t field);
OV_EXPORT std::uint32_t OVROI_ControlWindowAttributeChanged(ole::control* control, std::uint32_t field);
OV_EXPORT std::uint32_t OVROI_ControlDisplayAsDefault(ole::control* control, std::uint32_t is_default);
// These return 1 when the object has used the key.
OV_EXPORT std::uint32_t OVROI_ControlTranslateAccelerator(ole::control* control, const MSG* key);
OV_EXPORT std::uint32_t OVROI_ControlInPlaceTranslateAccel(ole::control* control, const MSG* key);
// Whether this point, in the window that holds the control, belongs to the object that the user works on.
OV_EXPORT std::uint32_t OVROI_ControlPointInIPWindow(ole::control* control, std::int32_t x, std::int32_t y);

// Passes on a message that the parent of the object's window got, such as WM_DRAWITEM; 0x2000 is added to its
// number. Returns 1 when the object has answered it.
OV_EXPORT std::uint32_t OVROI_ControlReflectMessage(ole::control* control, HWND window, std::uint32_t message,
                                                    std::uintptr_t wparam, std::intptr_t lparam,
                                                    std::intptr_t* answer);

// For system functions that call a method of the object, or get a property: they take the arguments from the
// running call and give it the result. They return 1 when there is a result.
OV_EXPORT std::uint32_t OVROI_ControlInvokeOVMethod(ole::control* control, COB_THIS* session);
OV_EXPORT std::uint32_t OVROI_ControlGetPropertyForGT(ole::control* control, COB_THIS* session,
                                                      const char16_t* name);

// The window around a control, as the control sees it. Hosts that show a control in a window of their own
// implement this interface; OVROI_ControlGetIROIControlSite gives that of a control in a form.
//
// All functions are called on the control's thread. The last argument gets the result: 0 for success, 1 for a
// refusal, and for events the result of the form's script, where a value below 0 refuses. Colours are
// 0x00BBGGRR. A host may leave out any function, and the control does without its answer.
#pragma once

#include "hostwindows.h"
#include "interop.h"

struct ole_drawn_ink;
inline constexpr OVRESULT ole_untold = static_cast<OVRESULT>(0x80004001);
using ole_status = std::uint32_t*;

struct LOGFONTW {
    std::int32_t lfHeight;  // in pixels; above 0 the height of a line, below 0 that of the letters
    std::int32_t lfWidth, lfEscapement, lfOrientation;
    std::int32_t lfWeight;  // 400 is normal, 700 bold
    std::uint8_t lfItalic, lfUnderline, lfStrikeOut, lfCharSet;
    std::uint8_t lfOutPrecision, lfClipPrecision, lfQuality, lfPitchAndFamily;
    char16_t lfFaceName[32];
};
static_assert(sizeof(LOGFONTW) == 92);

inline constexpr OVIID OVIID_IROIControlSite{
    0xA4C1E5B2, 0x6D37, 0x4F0E, {0x92, 0x5B, 0x3E, 0x81, 0xD6, 0x0C, 0x47, 0xF8}};

class OV_INTERFACE IROIControlSite : public OVIUnknown {
  public:
    // Repaints the control.
    virtual OVRESULT InvalidateControl(ole_status) { return ole_untold; }
    virtual OVRESULT Reserved4(ole_status) { return ole_untold; }

    // Events. `code` is 2 to 4 when something is dragged over the control, 5 when it was dropped, 6 and 7 for
    // new data and a new look, 8 to 11 for save, rename, close and saveobject.
    virtual OVRESULT NotifyDragEnter(std::uint32_t /*code*/, ole_status) { return ole_untold; }
    virtual OVRESULT NotifyDragWithin(std::uint32_t /*code*/, ole_status) { return ole_untold; }
    virtual OVRESULT NotifyDragLeave(std::uint32_t /*code*/, ole_status) { return ole_untold; }
    virtual OVRESULT NotifyViewChange(std::uint32_t /*code*/, ole_status) { return ole_untold; }
    virtual OVRESULT NotifyDataChange(std::uint32_t /*code*/, ole_status) { return ole_untold; }
    virtual OVRESULT NotifySave(std::uint32_t /*code*/, ole_status) { return ole_untold; }
    // Gets what the user has drawn on an ink picture (oleink.h).
    virtual OVRESULT TakeInk(const ole_drawn_ink* /*drawn*/, ole_status) { return ole_untold; }
    virtual OVRESULT NotifyRename(std::uint32_t /*code*/, ole_status) { return ole_untold; }
    virtual OVRESULT NotifyClose(std::uint32_t /*code*/, ole_status) { return ole_untold; }

    // Set the pointer while the control is dragged. The result is 1 when that is done; 0: the caller does it.
    virtual OVRESULT GiveCopyFeedback(ole_status) { return ole_untold; }
    virtual OVRESULT GiveMoveFeedback(ole_status) { return ole_untold; }
    virtual OVRESULT GiveLinkFeedback(ole_status) { return ole_untold; }
    virtual OVRESULT EndDragFeedback(ole_status) { return ole_untold; }

    // The user begins or ends work on the object in place.
    virtual OVRESULT OnUIActivate(ole_status) { return ole_untold; }
    virtual OVRESULT OnUIDeactivate(ole_status) { return ole_untold; }
    virtual OVRESULT RequestInPlaceDeactivate(ole_status) { return ole_untold; }
    virtual OVRESULT Reserved21(std::uintptr_t, std::uint16_t, ole_status) { return ole_untold; }
    virtual OVRESULT Reserved22(ole_status) { return ole_untold; }
    virtual OVRESULT Reserved23(ole_status) { return ole_untold; }
    virtual OVRESULT Reserved24(ole_status) { return ole_untold; }
    virtual OVRESULT Reserved25(ole_status) { return ole_untold; }
    virtual OVRESULT Reserved26(ole_status) { return ole_untold; }
    virtual OVRESULT Reserved27(ole_status) { return ole_untold; }
    virtual OVRESULT Reserved28(ole_status) { return ole_untold; }
    virtual OVRESULT Reserved29(std::uintptr_t, ole_status) { return ole_untold; }
    // The object asks for this rectangle in the document's window; with left and top 0, only for this size.
    virtual OVRESULT OnPosRectChange(const RECT* /*place*/, ole_status) { return ole_untold; }
    virtual OVRESULT OnStorageReleased(ole_status) { return ole_untold; }

    // Reserve room for the tools of an object that works in place, as widths at the four sides.
    virtual OVRESULT SetFrameBorderSpace(const RECT* /*widths*/, ole_status) { return ole_untold; }
    virtual OVRESULT SetDocumentBorderSpace(const RECT* /*widths*/, ole_status) { return ole_untold; }
    virtual OVRESULT Reserved34(std::uint32_t, ole_status) { return ole_untold; }
    virtual OVRESULT Reserved35(std::uintptr_t, ole_status) { return ole_untold; }
    virtual OVRESULT Reserved36(std::uint32_t, ole_status) { return ole_untold; }
    virtual OVRESULT Reserved37(std::uintptr_t, ole_status) { return ole_untold; }
    virtual OVRESULT GetFrameBorder(RECT* /*area*/, ole_status) { return ole_untold; }
    virtual OVRESULT GetDocumentBorder(RECT* /*area*/, ole_status) { return ole_untold; }

    // The document's window is the sheet, or the frame when there are no sheets. A control written in native
    // code gets the messages of the control's window first.
    virtual OVRESULT GetDocumentWindow(HWND* /*window*/, ole_status) { return ole_untold; }
    virtual OVRESULT GetControlWindow(HWND* /*window*/, ole_status) { return ole_untold; }
    virtual OVRESULT GetFrameWindow(HWND* /*window*/, ole_status) { return ole_untold; }
    virtual OVRESULT IsMdiFrame(std::uint32_t* /*is*/, ole_status) { return ole_untold; }
    virtual OVRESULT Reserved44(std::uintptr_t, std::uintptr_t, ole_status) { return ole_untold; }
    // These rectangles are in the document's window.
    virtual OVRESULT GetObjectRect(RECT* /*area*/, ole_status) { return ole_untold; }
    virtual OVRESULT GetPosRect(RECT* /*area*/, ole_status) { return ole_untold; }
    virtual OVRESULT GetClipRect(RECT* /*area*/, ole_status) { return ole_untold; }
    virtual OVRESULT RequestFrameBorderSpace(const RECT* /*widths*/, ole_status) { return ole_untold; }
    virtual OVRESULT RequestDocumentBorderSpace(const RECT* /*widths*/, ole_status) { return ole_untold; }
    virtual OVRESULT GetMenuGroupCount(std::uint32_t* /*count*/, ole_status) { return ole_untold; }
    virtual OVRESULT GetMenuGroups(void* /*groups*/, ole_status) { return ole_untold; }

    // Whether the window is being designed, or used.
    virtual OVRESULT QueryDesignFlag1(std::uint32_t* /*designs*/, ole_status) { return ole_untold; }
    virtual OVRESULT QueryDesignFlag2(std::uint32_t* /*designs*/, ole_status) { return ole_untold; }
    virtual OVRESULT GetUserMode(std::uint32_t* /*uses*/, ole_status) { return ole_untold; }
    virtual OVRESULT GetDesignMode(std::uint32_t* /*designs*/, ole_status) { return ole_untold; }

    virtual OVRESULT GetAmbientForeColor(std::uint32_t* /*colour*/, ole_status) { return ole_untold; }
    virtual OVRESULT GetAmbientBackColor(std::uint32_t* /*colour*/, ole_status) { return ole_untold; }
    // Gives a LOGFONTW, which is valid until the next call.
    virtual OVRESULT GetAmbientFont(const void** /*font*/, ole_status) { return ole_untold; }
    // Gives 0 for left, 1 for centre, 2 for right.
    virtual OVRESULT GetAmbientTextAlign(std::uint32_t* /*alignment*/, ole_status) { return ole_untold; }
    virtual OVRESULT Reserved60(std::uintptr_t, ole_status) { return ole_untold; }

  protected:
    ~IROIControlSite() = default;
};

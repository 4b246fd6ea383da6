// The window around a control, as the control sees it. Hosts that show a control in a window of their own
// implement this; that of a form comes from OVROI_ControlGetIROIControlSite.
//
// All operations belong to the control's thread. The last argument gets the outcome: 0 when it is done, 1 for
// what is refused, and for notices the answer of the form's script, below 0 to refuse. Colours are
// 0x00BBGGRR. What a host leaves out the control does without.
#pragma once

#include "hostwindows.h"
#include "interop.h"

struct ole_drawn_ink;
inline constexpr OVRESULT ole_untold = static_cast<OVRESULT>(0x80004001);
using ole_status = std::uint32_t*;

struct LOGFONTW {
    std::int32_t lfHeight;  // above 0 that of a line, below 0 that of its letters, in pixels
    std::int32_t lfWidth, lfEscapement, lfOrientation;
    std::int32_t lfWeight;  // 400 is usual, 700 bold
    std::uint8_t lfItalic, lfUnderline, lfStrikeOut, lfCharSet;
    std::uint8_t lfOutPrecision, lfClipPrecision, lfQuality, lfPitchAndFamily;
    char16_t lfFaceName[32];
};
static_assert(sizeof(LOGFONTW) == 92);

inline constexpr OVIID OVIID_IROIControlSite{
    0xA4C1E5B2, 0x6D37, 0x4F0E, {0x92, 0x5B, 0x3E, 0x81, 0xD6, 0x0C, 0x47, 0xF8}};

class OV_INTERFACE IROIControlSite : public OVIUnknown {
  public:
    // It is to be painted anew.
    virtual OVRESULT InvalidateControl(ole_status) { return ole_untold; }
    virtual OVRESULT Reserved4(ole_status) { return ole_untold; }

    // Notices. The code is that of the event: 2 to 4 for what is dragged over the control, 5 when it was
    // dropped, 6 and 7 for new data and a new look, 8 to 11 for save, rename, close and saveobject.
    virtual OVRESULT NotifyDragEnter(std::uint32_t /*code*/, ole_status) { return ole_untold; }
    virtual OVRESULT NotifyDragWithin(std::uint32_t /*code*/, ole_status) { return ole_untold; }
    virtual OVRESULT NotifyDragLeave(std::uint32_t /*code*/, ole_status) { return ole_untold; }
    virtual OVRESULT NotifyViewChange(std::uint32_t /*code*/, ole_status) { return ole_untold; }
    virtual OVRESULT NotifyDataChange(std::uint32_t /*code*/, ole_status) { return ole_untold; }
    virtual OVRESULT NotifySave(std::uint32_t /*code*/, ole_status) { return ole_untold; }
    // Somebody has drawn on an ink picture (oleink.h).
    virtual OVRESULT TakeInk(const ole_drawn_ink* /*drawn*/, ole_status) { return ole_untold; }
    virtual OVRESULT NotifyRename(std::uint32_t /*code*/, ole_status) { return ole_untold; }
    virtual OVRESULT NotifyClose(std::uint32_t /*code*/, ole_status) { return ole_untold; }

    // The pointer while the control is dragged: 1 when the window has set one, else the caller does.
    virtual OVRESULT GiveCopyFeedback(ole_status) { return ole_untold; }
    virtual OVRESULT GiveMoveFeedback(ole_status) { return ole_untold; }
    virtual OVRESULT GiveLinkFeedback(ole_status) { return ole_untold; }
    virtual OVRESULT EndDragFeedback(ole_status) { return ole_untold; }

    // The object works in place, or no longer.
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
    // The object wants this place, in the document's window; with 0, 0 it only wants this size.
    virtual OVRESULT OnPosRectChange(const RECT* /*place*/, ole_status) { return ole_untold; }
    virtual OVRESULT OnStorageReleased(ole_status) { return ole_untold; }

    // Room for the tools of what works in place, as widths at the four sides.
    virtual OVRESULT SetFrameBorderSpace(const RECT* /*widths*/, ole_status) { return ole_untold; }
    virtual OVRESULT SetDocumentBorderSpace(const RECT* /*widths*/, ole_status) { return ole_untold; }
    virtual OVRESULT Reserved34(std::uint32_t, ole_status) { return ole_untold; }
    virtual OVRESULT Reserved35(std::uintptr_t, ole_status) { return ole_untold; }
    virtual OVRESULT Reserved36(std::uint32_t, ole_status) { return ole_untold; }
    virtual OVRESULT Reserved37(std::uintptr_t, ole_status) { return ole_untold; }
    virtual OVRESULT GetFrameBorder(RECT* /*area*/, ole_status) { return ole_untold; }
    virtual OVRESULT GetDocumentBorder(RECT* /*area*/, ole_status) { return ole_untold; }

    // The windows: that of the document, which is the frame where there are no sheets, and the control's own.
    // A control that somebody has written gets the messages of its own window first.
    virtual OVRESULT GetDocumentWindow(HWND* /*window*/, ole_status) { return ole_untold; }
    virtual OVRESULT GetControlWindow(HWND* /*window*/, ole_status) { return ole_untold; }
    virtual OVRESULT GetFrameWindow(HWND* /*window*/, ole_status) { return ole_untold; }
    virtual OVRESULT IsMdiFrame(std::uint32_t* /*is*/, ole_status) { return ole_untold; }
    virtual OVRESULT Reserved44(std::uintptr_t, std::uintptr_t, ole_status) { return ole_untold; }
    // In the document's window.
    virtual OVRESULT GetObjectRect(RECT* /*area*/, ole_status) { return ole_untold; }
    virtual OVRESULT GetPosRect(RECT* /*area*/, ole_status) { return ole_untold; }
    virtual OVRESULT GetClipRect(RECT* /*area*/, ole_status) { return ole_untold; }
    virtual OVRESULT RequestFrameBorderSpace(const RECT* /*widths*/, ole_status) { return ole_untold; }
    virtual OVRESULT RequestDocumentBorderSpace(const RECT* /*widths*/, ole_status) { return ole_untold; }
    virtual OVRESULT GetMenuGroupCount(std::uint32_t* /*count*/, ole_status) { return ole_untold; }
    virtual OVRESULT GetMenuGroups(void* /*groups*/, ole_status) { return ole_untold; }

    // Whether people design the window, or use it.
    virtual OVRESULT QueryDesignFlag1(std::uint32_t* /*designs*/, ole_status) { return ole_untold; }
    virtual OVRESULT QueryDesignFlag2(std::uint32_t* /*designs*/, ole_status) { return ole_untold; }
    virtual OVRESULT GetUserMode(std::uint32_t* /*uses*/, ole_status) { return ole_untold; }
    virtual OVRESULT GetDesignMode(std::uint32_t* /*designs*/, ole_status) { return ole_untold; }

    virtual OVRESULT GetAmbientForeColor(std::uint32_t* /*colour*/, ole_status) { return ole_untold; }
    virtual OVRESULT GetAmbientBackColor(std::uint32_t* /*colour*/, ole_status) { return ole_untold; }
    // A LOGFONTW, which stays until the next question for it.
    virtual OVRESULT GetAmbientFont(const void** /*font*/, ole_status) { return ole_untold; }
    // 0 to 2: left, centre, right.
    virtual OVRESULT GetAmbientTextAlign(std::uint32_t* /*alignment*/, ole_status) { return ole_untold; }
    virtual OVRESULT Reserved60(std::uintptr_t, ole_status) { return ole_untold; }

  protected:
    ~IROIControlSite() = default;
};

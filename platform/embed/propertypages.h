// Pages on which users set an object's properties, and the dialog that shows them.
//
// A page is a component of its own, which is told of the object. It makes its window in that of the dialog
// when it is activated.
#pragma once

#include "com/com.h"
#include "gui/window.h"

struct PROPPAGEINFO {
    std::uint32_t cb;
    char16_t* pszTitle;  // this and the other texts are the caller's
    struct {
        std::int32_t cx, cy;
    } size;
    char16_t* pszDocString;
    char16_t* pszHelpFile;
    std::uint32_t dwHelpContext;
};

// The dialog, as its pages see it.
class IPropertyPageSite : public IUnknown {
  public:
    using parent = IUnknown;
    static constexpr IID id{0xB196B28C, 0xBAB4, 0x101A, {0xB6, 0x9C, 0x00, 0xAA, 0x00, 0x34, 0x1D, 0x07}};

    virtual HRESULT OnStatusChange(std::uint32_t what) = 0;
    virtual HRESULT GetLocaleID(LCID* locale) = 0;
    virtual HRESULT GetPageContainer(IUnknown** container) = 0;
    virtual HRESULT TranslateAccelerator(MSG* key) = 0;

  protected:
    ~IPropertyPageSite() = default;
};

class IPropertyPage : public IUnknown {
  public:
    using parent = IUnknown;
    static constexpr IID id{0xB196B28D, 0xBAB4, 0x101A, {0xB6, 0x9C, 0x00, 0xAA, 0x00, 0x34, 0x1D, 0x07}};

    // Called with null at the end.
    virtual HRESULT SetPageSite(IPropertyPageSite* site) = 0;
    virtual HRESULT Activate(HWND parent, const RECT* area, std::int32_t is_modal) = 0;
    virtual HRESULT Deactivate() = 0;
    virtual HRESULT GetPageInfo(PROPPAGEINFO* info) = 0;
    virtual HRESULT SetObjects(std::uint32_t count, IUnknown** objects) = 0;
    virtual HRESULT Show(std::uint32_t how) = 0;
    virtual HRESULT Move(const RECT* area) = 0;
    virtual HRESULT IsPageDirty() = 0;
    virtual HRESULT Apply() = 0;
    virtual HRESULT Help(const char16_t* folder) = 0;
    virtual HRESULT TranslateAccelerator(MSG* key) = 0;

  protected:
    ~IPropertyPage() = default;
};

struct CAUUID {
    std::uint32_t cElems;
    GUID* pElems;  // freed by the caller
};

// An object that has pages.
class ISpecifyPropertyPages : public IUnknown {
  public:
    using parent = IUnknown;
    static constexpr IID id{0xB196B28B, 0xBAB4, 0x101A, {0xB6, 0x9C, 0x00, 0xAA, 0x00, 0x34, 0x1D, 0x07}};

    virtual HRESULT GetPages(CAUUID* classes) = 0;

  protected:
    ~ISpecifyPropertyPages() = default;
};

// Returns when the user has closed the dialog. Leaves out pages that can't be made. Returns E_FAIL when none
// is left, or there is no screen.
HRESULT OleCreatePropertyFrame(HWND owner, std::uint32_t x, std::uint32_t y, const char16_t* caption,
                               std::uint32_t object_count, IUnknown** objects, std::uint32_t page_count,
                               const CLSID* pages, LCID locale, std::uint32_t reserved, void* reserved_too);

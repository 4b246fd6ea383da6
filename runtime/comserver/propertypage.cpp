// The page stores nothing that the user sets on it, and ignores the objects that it is shown for.
#include "propertypage.h"

#include "comserver.h"
#include "embed/propertypages.h"
#include "gui/controls/button/button.h"
#include "gui/controls/edit/edit.h"
#include "gui/dialogs/dialog.h"
#include "win/module.h"

namespace comserver {

namespace {

constexpr std::uint32_t product = 8009;
constexpr draw::size whole{396, 268};
constexpr int read_only = 1040, label = 1090, no_number = 0xFFFF;

HWND make_window(HWND parent) {
    const HWND made = gui::dialog::make_panel(parent, whole);
    if (!made) return nullptr;
    const HWND title = gui::dialog::make_label(made, u"OV Attributes:"),
               attributes = gui::dialog::make_control(made, u"edit", ES_AUTOHSCROLL | WS_TABSTOP, u"",
                                                      no_number, WS_EX_CLIENTEDGE),
               box = gui::dialog::make_control(made, u"button", BS_AUTOCHECKBOX | WS_TABSTOP, u"&Read Only",
                                               read_only);
    SetWindowLongPtrW(title, GWLP_ID, label);
    MoveWindow(title, 9, 12, 114, 18, false);
    MoveWindow(attributes, 9, 32, 135, 24, false);
    MoveWindow(box, 312, 136, 84, 24, false);
    OVOLE_PainterPropertyPageProc(made, WM_INITDIALOG, 0, 0);
    return made;
}

class property_page : public com::object<IPropertyPage> {
  public:
    ~property_page() override { (void)Deactivate(); }  // does nothing without a window

    HRESULT SetPageSite(IPropertyPageSite* site) override {
        site_ = com::reference(site);
        if (site) area_ = whole;
        return S_OK;
    }
    HRESULT Activate(HWND parent, const RECT* area, std::int32_t) override {
        if (IsWindow(window_)) return E_UNEXPECTED;
        window_ = make_window(parent);
        return window_ ? Move(area) : E_OUTOFMEMORY;
    }
    HRESULT Deactivate() override {
        if (!IsWindow(window_)) return E_UNEXPECTED;
        DestroyWindow(window_);
        return S_OK;
    }
    HRESULT GetPageInfo(PROPPAGEINFO* info) override {
        if (!info) return E_FAIL;
        *info = {sizeof *info,
                 com::task_text(win::find_string(product)).release(),
                 {area_.width, area_.height},
                 nullptr,
                 nullptr,
                 0};
        return info->pszTitle ? S_OK : E_FAIL;
    }
    HRESULT SetObjects(std::uint32_t, IUnknown**) override { return S_OK; }
    HRESULT Show(std::uint32_t how) override {
        if (!IsWindow(window_)) return E_UNEXPECTED;
        ShowWindow(window_, static_cast<int>(how));
        if (how == SW_SHOWNORMAL || how == SW_SHOW) SetFocus(window_);
        return S_OK;
    }
    HRESULT Move(const RECT* area) override {
        MoveWindow(window_, area->left, area->top, area->right - area->left, area->bottom - area->top, true);
        return S_OK;
    }
    HRESULT IsPageDirty() override { return S_FALSE; }
    HRESULT Apply() override { return S_OK; }
    HRESULT Help(const char16_t*) override { return S_FALSE; }
    HRESULT TranslateAccelerator(MSG*) override { return E_NOTIMPL; }

  private:
    com::reference<IPropertyPageSite> site_;
    HWND window_ = nullptr;
    draw::size area_{300, 100};  // until the page has a site
};

}  // namespace

com::reference<IPropertyPage> make_property_page() { return com::make<property_page>(); }

}  // namespace comserver

std::intptr_t OVOLE_PainterPropertyPageProc(HWND page, std::uint32_t message, std::uintptr_t, std::intptr_t) {
    constexpr int first = 1;
    if (const HWND item = message == WM_INITDIALOG ? GetDlgItem(page, first) : nullptr) SetFocus(item);
    return 0;
}

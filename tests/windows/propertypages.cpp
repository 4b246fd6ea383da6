// The pages on which users set the properties of a control stand in one dialog.
#include "embed/propertypages.h"

#include "com/memory.h"
#include "embed/controlbase.h"
#include "embed/propertydialog.h"
#include "gui/controls/button/button.h"
#include "gui/dialogs/dialog.h"
#include "gui/user.h"

namespace {

using com::reference;

constexpr CLSID colour_page{0x51F0A9C2, 0x7A11, 0x4C0B, {0x91, 1, 2, 3, 4, 5, 6, 7}};

// Refuses an empty colour.
struct page : com::object<IPropertyPage> {
    HRESULT SetPageSite(IPropertyPageSite* given) override {
        site = reference(given);
        return S_OK;
    }
    HRESULT Activate(HWND parent, const RECT*, std::int32_t) override {
        window = gui::dialog::make_panel(parent, {200, 60});
        field = gui::dialog::make_control(window, u"edit", WS_TABSTOP, u"red", 7);
        MoveWindow(field, 10, 10, 100, 24, true);
        return S_OK;
    }
    HRESULT Deactivate() override { return S_OK; }
    HRESULT GetPageInfo(PROPPAGEINFO* info) override {
        *info = {sizeof *info, com::task_text(u"Colour").release(), {200, 60}, nullptr, nullptr, 0};
        return S_OK;
    }
    HRESULT SetObjects(std::uint32_t count, IUnknown** objects) override {
        return count == 1 && objects[0] ? S_OK : E_FAIL;
    }
    HRESULT Show(std::uint32_t how) override { return ShowWindow(window, static_cast<int>(how)), S_OK; }
    HRESULT Move(const RECT*) override { return S_OK; }
    HRESULT IsPageDirty() override { return text() == applied ? S_FALSE : S_OK; }
    HRESULT Apply() override { return text().empty() ? E_FAIL : (applied = text(), S_OK); }
    HRESULT Help(const char16_t*) override { return S_FALSE; }
    HRESULT TranslateAccelerator(MSG*) override { return E_NOTIMPL; }

    std::u16string text() const {
        char16_t text[20];
        return {text, static_cast<std::size_t>(GetWindowTextW(field, text, 20))};
    }
    reference<IPropertyPageSite> site;
    HWND window = nullptr, field = nullptr;
    std::u16string applied = u"red";
};

struct page_factory : com::object<IClassFactory> {
    reference<page> made = com::make<page>();
    HRESULT CreateInstance(IUnknown*, const IID& interface, void** object) override {
        return made->QueryInterface(interface, object);
    }
    HRESULT LockServer(std::int32_t) override { return S_OK; }
};

struct control : embed::control_base {
    HRESULT GetPages(CAUUID* told) override {
        constexpr CLSID unknown{1, 2, 3, {}}, all[] = {CLSID_PropertyPage, unknown, colour_page};
        *told = {std::size(all), static_cast<GUID*>(CoTaskMemAlloc(sizeof all))};
        std::ranges::copy(all, told->pElems);
        return S_OK;
    }
    void paint(draw::painter&, const draw::rectangle&, const gui::look&) override {}
};

TEST(PropertyPages, StandInOneDialog) {
    tests::user user;
    const auto factory = com::make<page_factory>();
    const page& own = *factory->made;
    std::uint32_t number;
    ASSERT_EQ(CoRegisterClassObject(colour_page, factory.get(), 0, 0, &number), S_OK);
    user.then([&] {
        EXPECT_TRUE(user.sees(u"OV Attributes:"));
        user.type(u"abc");
        user.press("Tab Space");
        EXPECT_EQ(SendMessageW(user.find(u"Read Only"), BM_GETCHECK, 0, 0), 1);
        if (const char* const folder = std::getenv("OV_SHOW"))
            user.save_picture(std::string(folder) + "/propertypage.png", GetActiveWindow());
        user.press("Ctrl+Tab Tab");
        EXPECT_EQ(GetFocus(), own.field);
        user.press("Delete Enter");  // the page refuses this
        EXPECT_EQ(own.applied, u"red");
        user.type(u"blue");
        user.press("Ctrl+Tab");
        user.click(u"OK");
    });
    EXPECT_TRUE(embed::show_properties(u"Dial", com::make<control>()));
    EXPECT_EQ(own.applied, u"blue");
    EXPECT_FALSE(own.site);
    EXPECT_EQ(CoRevokeClassObject(number), S_OK);
}

// The product's page is used as other programs use pages in their own dialogs.
TEST(PropertyPages, OfTheProductAreMadeOnceAtATime) {
    const tests::user user;
    reference<IPropertyPage> made;
    ASSERT_EQ(CoCreateInstance(CLSID_PropertyPage, nullptr, CLSCTX_INPROC_SERVER, IPropertyPage::id,
                               made.receive()),
              S_OK);
    PROPPAGEINFO info;
    ASSERT_EQ(made->GetPageInfo(&info), S_OK);
    const com::task_owned<char16_t[]> title(info.pszTitle);
    EXPECT_EQ(title.get(), std::u16string_view(u"Orvant"));
    EXPECT_EQ(info.size.cx, 300);
    const HWND frame =
        CreateWindowExW(0, u"button", u"", WS_POPUP, 0, 0, 500, 300, nullptr, nullptr, nullptr, nullptr);
    const RECT area{10, 20, 410, 290};
    EXPECT_EQ(made->Show(SW_SHOW), E_UNEXPECTED);
    EXPECT_EQ(made->Activate(frame, &area, 0), S_OK);
    EXPECT_EQ(made->Activate(frame, &area, 0), E_UNEXPECTED);
    EXPECT_EQ(made->Deactivate(), S_OK);
    EXPECT_EQ(made->Deactivate(), E_UNEXPECTED);
    EXPECT_EQ(made->IsPageDirty(), S_FALSE);
    DestroyWindow(frame);
}

}  // namespace

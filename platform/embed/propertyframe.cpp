/*
 * Shows the property pages of COM objects as the tabs of one dialog. OleCreatePropertyFrame makes
 * each page, gives it the site and the objects, and runs a property_frame, which activates the
 * pages in panels and applies them on OK or Apply. The pages report changes to the shared site,
 * which enables the Apply button. The calls to pages go through `ask`, so one that crashes counts
 * as failed. A page must be deactivated before its site is taken away, so the frame is gone before
 * the site is withdrawn.
 */
#include "embed/controlcall.h"
#include "embed/propertypages.h"
#include "gui/dialogs/sheet.h"

namespace embed {

namespace {

constexpr int apply_button = 100;

struct shown_page {
    com::reference<IPropertyPage> page;
    std::u16string title;
    draw::size area;
    HWND panel = nullptr;
};

// The status of a call that may crash.
template <class Call>
HRESULT ask(Call call) {
    // A crash gives E_FAIL too, so callers need only look at the status.
    HRESULT told = E_FAIL;
    return guarded([&] { told = call(); }) ? told : E_FAIL;
}

class site : public com::object<IPropertyPageSite> {
  public:
    explicit site(LCID locale) : locale_(locale) {}
    // Null before the frame has made its button and again once the frame is being destroyed, as
    // pages may report at either time.
    HWND apply = nullptr;

    // Any report enables Apply, whatever its flags; whether a page has something to apply is asked
    // of the page itself in apply_all.
    HRESULT OnStatusChange(std::uint32_t) override {
        EnableWindow(apply, true);
        return S_OK;
    }
    HRESULT GetLocaleID(LCID* locale) override {
        *locale = locale_;
        return S_OK;
    }
    // COM wants the pointer null when a call fails, so that the page doesn't release garbage.
    HRESULT GetPageContainer(IUnknown** container) override {
        *container = nullptr;
        return E_NOTIMPL;
    }
    // S_FALSE says that the key wasn't handled, which leaves it to the page.
    HRESULT TranslateAccelerator(MSG*) override { return S_FALSE; }

  private:
    const LCID locale_;
};

class property_frame final : public gui::sheet {
  public:
    property_frame(HWND owner, std::u16string_view title, std::vector<shown_page>& pages, site& its_site)
        : sheet(owner, title, room_for(pages)), pages_(pages), site_(its_site) {
        for (shown_page& each : pages_) {
            // The panel comes first, since Activate needs it as the parent of the page's window.
            // It is stored in the caller's vector, which must outlive the frame.
            each.panel = make_panel(window(), each.area);
            const RECT area{0, 0, each.area.width, each.area.height};
            // A page that fails stays empty.
            (void)ask([&] { return each.page->Activate(each.panel, &area, true); });
            (void)ask([&] { return each.page->Show(SW_SHOW); });
            adopt_controls(GetWindow(each.panel, GW_CHILD));
            add_page(each.title, {each.panel});
        }
        accept_ = add_button(u"OK", IDOK, true);
        cancel_ = add_button(u"Cancel", IDCANCEL);
        site_.apply = add_button(u"&Apply", apply_button);
        // Pages that reported a change while they were activated had no button to enable, so Apply
        // starts disabled for all.
        EnableWindow(site_.apply, false);
        show_page(0);
        SetFocus(first_field());
    }
    ~property_frame() override {
        // The site outlives the frame, and a page may still report while it is deactivated. The
        // pages are deactivated here, before the base class is destroyed.
        site_.apply = nullptr;
        for (const shown_page& each : pages_) (void)ask([&] { return each.page->Deactivate(); });
    }

  protected:
    void arrange(draw::size room) override {
        const draw::rectangle in = place_pages(room);
        for (const shown_page& each : pages_) place(each.panel, in);
        place_buttons({site_.apply, cancel_, accept_});
    }
    void told(int id, int code) override {
        if (code || id == IDCANCEL) return sheet::told(id, code);
        // Any other click applies the changes, but only OK also ends the dialog. If a page
        // refuses, it stays open.
        if (apply_all() && id == IDOK) end(IDOK);
    }

  private:
    HWND first_field() const {
        // The first child of the panel is the page's own window, and its children are the
        // controls. The result is null for a page that failed or has no control with WS_TABSTOP.
        HWND each = GetWindow(GetWindow(pages_[0].panel, GW_CHILD), GW_CHILD);
        while (each && !(gui::style_of(each).style & WS_TABSTOP)) each = GetWindow(each, GW_HWNDNEXT);
        return each;
    }
    // Width and height are the largest of each, perhaps from different pages: 300 x 100 and 200 x
    // 250 need 300 x 250, before the tabs, margins and buttons are added.
    static draw::size room_for(const std::vector<shown_page>& pages) {
        constexpr int around = 4 * margin + 2, tabs = row_height + 4;
        draw::size room{};
        for (const shown_page& each : pages) {
            room.width = std::max(room.width, each.area.width);
            room.height = std::max(room.height, each.area.height);
        }
        return {room.width + around, room.height + around + tabs + button_height};
    }
    // Shows the first page that refuses. A script may end the dialog meanwhile.
    bool apply_all() {
        for (std::size_t i = 0; i < pages_.size(); ++i) {
            IPropertyPage& page = *pages_[i].page;
            // S_OK means changed and S_FALSE unchanged. Only a changed page is applied; one that
            // fails to answer is passed over and doesn't hold up the dialog.
            const bool is_done = ask([&] { return page.IsPageDirty(); }) != S_OK ||
                                 SUCCEEDED(ask([&] { return page.Apply(); }));
            if (!IsWindow(window())) return false;
            if (!is_done) {
                show_page(static_cast<int>(i));
                return false;
            }
        }
        // Reached only when no page refused. Pages applied before a refusal keep their changes,
        // while Apply stays enabled for the rest.
        EnableWindow(site_.apply, false);
        return true;
    }

    std::vector<shown_page>& pages_;
    site& site_;
    HWND accept_, cancel_;
};

// Nothing for a page that can't be made.
std::optional<shown_page> make_page(const CLSID& id, std::span<IUnknown*> objects, site& its_site) {
    shown_page made;
    PROPPAGEINFO info{};
    // The caller must fill in the size of the structure before GetPageInfo.
    info.cb = sizeof info;
    // Each step runs only if the one before it succeeded, and the first failure is the result.
    const HRESULT done = ask([&] {
        HRESULT told =
            CoCreateInstance(id, nullptr, CLSCTX_INPROC_SERVER, IPropertyPage::id, made.page.receive());
        if (SUCCEEDED(told)) told = made.page->SetPageSite(&its_site);
        if (SUCCEEDED(told))
            told = made.page->SetObjects(static_cast<std::uint32_t>(objects.size()), objects.data());
        return SUCCEEDED(told) ? made.page->GetPageInfo(&info) : told;
    });
    // The strings belong to the caller of GetPageInfo. They are taken over before the return
    // below, so they are freed in either case; those not filled in are null.
    const com::task_owned<char16_t[]> title(info.pszTitle), document(info.pszDocString),
        help(info.pszHelpFile);
    if (FAILED(done)) return std::nullopt;
    if (title) made.title = title.get();
    made.area = {info.size.cx, info.size.cy};
    return made;
}

}  // namespace

}  // namespace embed

HRESULT OleCreatePropertyFrame(HWND owner, std::uint32_t, std::uint32_t, const char16_t* caption,
                               std::uint32_t object_count, IUnknown** objects, std::uint32_t page_count,
                               const CLSID* pages, LCID locale, std::uint32_t, void*) {
    if (!gui::has_screen()) return E_FAIL;
    // One site serves all pages and is held until this function ends, so the frame can refer to
    // it.
    const auto site = com::make<embed::site>(locale);
    std::vector<embed::shown_page> shown;
    for (const CLSID& each : std::span(pages, page_count))
        if (auto page = embed::make_page(each, {objects, object_count}, *site))
            shown.push_back(std::move(*page));
    // A page that can't be made is left out, and the call fails only if none is left. The frame
    // relies on this when it looks at the first page.
    if (shown.empty()) return E_FAIL;
    // The frame is a temporary, destroyed at the end of this statement. Its destructor has thus
    // deactivated the pages before the loop below takes their site away.
    const int answer = embed::property_frame(owner, caption, shown, *site).run();
    for (const embed::shown_page& each : shown)
        // the page is released in any case
        (void)embed::ask([&] { return each.page->SetPageSite(nullptr); });
    return answer ? S_OK : E_FAIL;
}

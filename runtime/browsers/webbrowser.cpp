// The control `webbrowser`: its functions, and how its window shows the page of its object.
#include "controls/controls.h"
#include "gui/keys.h"
#include "objmgr/backing.h"
#include "openpage.h"
#include "sysfunc/nativepart.h"
#include "systemtypes/controls.h"
#include "win/latepart.h"

using browser::outcome;
using sysfunc::arguments;

namespace {

using field = system_type::webbrowser::field;

struct page_part {
    std::shared_ptr<browsers::open_page> page;
    ~page_part() {
        if (page) page->end();
    }
};

constinit win::late_part<browser::engine> engine_part(u"ovwebbrowser190.dll", "ov_browser_engine");

std::shared_ptr<browsers::open_page> make_page(COB_THIS* session, OB_OBJECT* object) {
    auto page = browsers::open_page::open(session, object);
    if (page) sysfunc::parts_of<page_part>(session).make(session, object, field::browser).page = page;
    return page;
}

void end_page(COB_THIS* session, OB_OBJECT* object) {
    if (object && ob_get_longptr_field(session, object, field::browser))
        sysfunc::parts_of<page_part>(session).end(session, object, field::browser);
}

const struct : control_family {
    HWND make(const FN_CTLDATA& record, const new_control& wanted) const override {
        browsers::register_view();
        return control_family::make(record, wanted);
    }
    void made(FN_CTLDATA& record) const override {
        auto page = browsers::page_of(record.session, record.object);
        if (!page) page = make_page(record.session, record.object);
        browsers::show_page(record.window, page);
        if (!page) return;
        page->take_settings();
        page->load_first();
    }
    void assigned(FN_CTLDATA& record, attribute) const override {
        if (const auto page = browsers::page_of(record.session, record.object)) page->take_settings();
    }
    std::optional<LRESULT> take(FN_CTLDATA& record, std::uint32_t message, WPARAM first,
                                LPARAM second) const override {
        if (message == WM_DESTROY) end_page(record.session, record.object);
        if (message == WM_KEYDOWN && wants_key(record, static_cast<std::uint32_t>(first))) {
            // The page gets the key, and the window only its event: no button of the window reacts.
            const kept_control kept(&record);
            if (const FN_CTLDATA* const around = record.window_around())
                app::fire(around->window, first, second, ovm_keydown);
            if (!kept) return 0;
        }
        return browsers::offer_key(record.window, message, first, second) ? std::optional<LRESULT>(0)
                                                                          : std::nullopt;
    }
    // The page has fields of its own to go to; Ctrl+Tab leaves it.
    bool wants_key(FN_CTLDATA&, std::uint32_t key) const override {
        return key != VK_TAB || GetKeyState(VK_CONTROL) >= 0;
    }
    bool takes_text(const FN_CTLDATA&) const override { return true; }
} family;

const struct : object_backing {
    void ends(COB_THIS* session, OB_OBJECT* object) const override { end_page(session, object); }
} page_objects;

std::shared_ptr<browsers::open_page> current_page(COB_THIS* session) {
    return browsers::page_of(session, session->current_object);
}

constexpr std::int16_t as_result(outcome result) {
    return result == outcome::done ? std::int16_t{1} : static_cast<std::int16_t>(-static_cast<int>(result));
}
std::uint32_t give_status(COB_THIS* session, outcome result) {
    return sysfunc::give_int(session, as_result(result));
}

// Calls a function that changes the page, after the page has taken the object's settings.
template <class Call>
std::uint32_t go(COB_THIS* session, const Call& call) {
    const auto page = current_page(session);
    if (!page) return give_status(session, outcome::failed);
    page->take_settings();
    return give_status(session, call(page->page()));
}

std::uint32_t change_download(COB_THIS* session, std::uint32_t count, outcome (browser::page::*change)(int)) {
    arguments given(session, count);
    const int id = given.int_number();
    if (given.has_null()) return sysfunc::give_null(session, type_int);
    const auto page = current_page(session);
    return give_status(session, page ? (page->page().*change)(id) : outcome::failed);
}

}  // namespace

browser::engine* browsers::engine() { return engine_part.get(); }

void browsers::use_engine(browser::engine* other) { engine_part.use(other); }

std::shared_ptr<browsers::open_page> browsers::page_of(COB_THIS* session, OB_OBJECT* object) {
    const page_part* const part = sysfunc::part_of<page_part>(session, object, field::browser);
    return part ? part->page : nullptr;
}

const control_family& web_browsers() { return family; }

namespace backing {

const object_backing& web_pages() { return page_objects; }

}  // namespace backing

OV_EXPORT std::uint32_t fnWebBrowserCreateObject(COB_THIS* session, std::uint32_t) {
    OB_OBJECT* const object = session->current_object;
    return sysfunc::give_success(session, object && make_page(session, object));
}
OV_EXPORT std::uint32_t fnWebBrowserDestroyObject(COB_THIS* session, std::uint32_t) {
    end_page(session, session->current_object);
    ot_no_return_val(session);
    return 1;
}

OV_EXPORT std::uint32_t fnWebBrowserCanGoBack(COB_THIS* session, std::uint32_t) {
    const auto page = current_page(session);
    return sysfunc::give_boolean(session, page && page->page().can_go_back());
}
OV_EXPORT std::uint32_t fnWebBrowserCanGoForward(COB_THIS* session, std::uint32_t) {
    const auto page = current_page(session);
    return sysfunc::give_boolean(session, page && page->page().can_go_forward());
}
OV_EXPORT std::uint32_t fnWebBrowserGoBack(COB_THIS* session, std::uint32_t) {
    return go(session, [](browser::page& page) { return page.go(-1); });
}
OV_EXPORT std::uint32_t fnWebBrowserGoForward(COB_THIS* session, std::uint32_t) {
    return go(session, [](browser::page& page) { return page.go(1); });
}
OV_EXPORT std::uint32_t fnWebBrowserRefresh(COB_THIS* session, std::uint32_t) {
    return go(session, [](browser::page& page) { return page.reload(); });
}
OV_EXPORT std::uint32_t fnWebBrowserNavigate(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::u16string_view address = given.text();
    if (given.has_null()) return sysfunc::give_null(session, type_int);
    const auto page = current_page(session);
    if (page) page->take_settings();
    const outcome result = page ? page->page().navigate(address) : outcome::failed;
    if (result == outcome::refused && sysfunc::is_refused(session, u"Navigate")) return 0;
    return give_status(session, result);
}
OV_EXPORT std::uint32_t fnWebBrowserStopNavigation(COB_THIS* session, std::uint32_t) {
    const auto page = current_page(session);
    const std::int32_t result = as_result(page ? page->page().stop() : outcome::failed);
    return sysfunc::give_ulong(session, static_cast<std::uint32_t>(result));
}
OV_EXPORT std::uint32_t fnWebBrowserGetSource(COB_THIS* session, std::uint32_t) {
    const auto page = current_page(session);
    return sysfunc::give_text(session,
                              page ? page->wait_for(page->page().ask_source()).text : std::u16string());
}

OV_EXPORT std::uint32_t fnWebBrowserZoom(COB_THIS* session, std::uint32_t count) {
    constexpr int most = 500;
    arguments given(session, count);
    const int percent = given.int_number();
    if (given.has_null()) return sysfunc::give_null(session, type_int);
    const auto page = current_page(session);
    const bool is_sound = percent >= 0 && percent <= most;
    return give_status(session, page ? page->page().zoom(is_sound ? percent : 0) : outcome::failed);
}
OV_EXPORT std::uint32_t fnWebBrowserGetZoomLevel(COB_THIS* session, std::uint32_t) {
    const auto page = current_page(session);
    return sysfunc::give_ulong(session, page ? static_cast<std::uint32_t>(page->page().zoomed()) : 1);
}

OV_EXPORT std::uint32_t fnWebBrowserPrint(COB_THIS* session, std::uint32_t) {
    const auto page = current_page(session);
    return give_status(session, page ? page->print() : outcome::failed);
}
OV_EXPORT std::uint32_t fnWebBrowserPrintAsPDF(COB_THIS* session, std::uint32_t count) {
    if (sysfunc::is_refused(session, u"PrintAsPDF")) return 0;
    arguments given(session, count);
    const std::u16string path(given.text());
    if (given.has_null()) return sysfunc::give_null(session, type_int);
    const auto page = current_page(session);
    return give_status(session, page ? page->save_pdf(path) : outcome::failed);
}

OV_EXPORT std::uint32_t fnWebBrowserGetDownloadItemCount(COB_THIS* session, std::uint32_t) {
    const auto page = current_page(session);
    return sysfunc::give_int(session, static_cast<std::int16_t>(page ? page->page().downloads() : 1));
}
OV_SYSTEM_FUNCTION(fnWebBrowserPauseDownload, change_download, &browser::page::pause)
OV_SYSTEM_FUNCTION(fnWebBrowserResumeDownload, change_download, &browser::page::resume)
OV_SYSTEM_FUNCTION(fnWebBrowserCancelDownload, change_download, &browser::page::cancel)

// Settings hold for all pages, whatever object asks.
OV_EXPORT std::uint32_t fnWebBrowserSet(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::u16string_view name = given.text(), value = given.text();
    if (given.has_null()) return sysfunc::give_null(session, type_int);
    const bool is_folder = name == u"datafolder" || name == u"downloadfolder";
    if (is_folder && sysfunc::is_refused(session, u"WebBrowserSet")) return 0;
    browser::engine* const engine = browsers::engine();
    return give_status(session, engine ? engine->set(name, value) : outcome::failed);
}
// Gives 1, 0 when the value is empty, or -1 after a failure.
OV_EXPORT std::uint32_t fnWebBrowserGet(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::u16string_view name = given.text();
    const bool is_null = given.has_null();
    const sysfunc::variable result = given.reference();
    browser::engine* const engine = is_null ? nullptr : browsers::engine();
    const auto value = engine ? engine->get(name) : std::nullopt;
    result.set_text(value.value_or(u""));
    if (is_null) return sysfunc::give_null(session, type_int);
    return value && value->empty() ? sysfunc::give_int(session, 0)
                                   : sysfunc::give_success(session, value.has_value());
}

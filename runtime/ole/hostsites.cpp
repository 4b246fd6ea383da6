/*
 * Joins a control to whatever surrounds it, in both directions. Around a foreign host, `host_site`
 * turns the control's requests into calls of the host's `IROIControlSite`, all through `ask`,
 * which yields nothing when a call fails. `object_changes` ties the shown object to this site and
 * puts `give_to_control` before the procedure of the host's window; `belongs_to` must have run by
 * then, since messages find the control through `own_`. In a form the roles are reversed:
 * `form_site` is itself the `IROIControlSite`, and `with` passes its calls to the control's own
 * site while the control and its window exist.
 */
#include "hostsites.h"

#include <map>

#include "automation/outsidecall.h"
#include "embed/controlobject.h"
#include "gui/theme/theme.h"
#include "objmgr/interopobject.h"
#include "oleink.h"

namespace ole {

using automation::call_outside;

// The codes for events in IROIControlSite are those of `notice` less this number.
static constexpr std::uint32_t first_notice = 30;

// Callers give all arguments but the last: the address of the status is added here, so `question`
// must end with that parameter. Without a host the result stays `ole_untold`. A status of 0 is
// still an answer and differs from the empty optional, so testing the optional tells only whether
// the host answered, not what.
template <class... Parameters, class... Given>
std::optional<std::uint32_t> host_site::ask(OVRESULT (IROIControlSite::*question)(Parameters...),
                                            Given... given) const {
    // Keeps the host's object alive until the call returns, even if the call leads to the end of
    // this site.
    const com::reference<IROIControlSite> asked = site_;
    std::uint32_t status = 0;
    OVRESULT result = ole_untold;
    const bool has_answered =
        !asked || call_outside(session_, [&] { result = (asked.get()->*question)(given..., &status); });
    return has_answered && result >= 0 ? std::optional(status) : std::nullopt;
}

namespace {

// Windows of hosts on this thread. As in forms, the control gets their messages first.
struct led_window {
    WNDPROC usual;
    std::weak_ptr<control> shows;
};
// Each thread has its own map, so no lock is needed. A window must be entered on the thread that
// handles its messages; elsewhere `give_to_control` would not find it and would fall back to the
// default procedure.
std::map<HWND, led_window>& led_windows() {
    static thread_local std::map<HWND, led_window> all;
    return all;
}

// The pointer is captured while its button is pressed, so that the control also gets the release.
LRESULT give_to_control(HWND window, std::uint32_t message, WPARAM first, LPARAM second) {
    const auto found = led_windows().find(window);
    if (found == led_windows().end()) return DefWindowProcW(window, message, first, second);
    // A copy, because the entry may be erased on the next line, and because the control can change
    // the map while it handles the message. The old procedure is needed after both.
    const led_window its = found->second;
    // Windows can give the handle to a new window later. A stale entry would make `lead_messages`
    // believe that the new window already has its procedure replaced.
    if (message == WM_NCDESTROY) led_windows().erase(found);
    const std::shared_ptr<control> shown = its.shows.lock();
    // The control may have gone, or may sit in another window by now. Then the message goes to the
    // usual procedure alone.
    if (shown && shown->is_component() && shown->site().window() == window) {
        if (message == WM_LBUTTONDOWN) SetCapture(window);
        const auto answer = shown->take({window, message, first, second});
        if (message == WM_LBUTTONUP && GetCapture() == window) ReleaseCapture();
        // An empty answer means that the control leaves the message to the usual procedure. If its
        // work destroyed the window, there is nothing left to call, and the result is 0.
        if (answer || !IsWindow(window)) return answer.value_or(0);
    }
    return CallWindowProcW(its.usual, window, message, first, second);
}

void lead_messages(HWND window, const std::weak_ptr<control>& to) {
    if (!IsWindow(window)) return;
    led_window& its = led_windows()[window];
    its.shows = to;
    // Done once for each window. A second replacement would store `give_to_control` as its own
    // `usual`, and messages would go round without end. Later calls change only the control that
    // gets the messages.
    if (!its.usual)
        its.usual = reinterpret_cast<WNDPROC>(
            SetWindowLongPtrW(window, GWLP_WNDPROC, reinterpret_cast<std::intptr_t>(give_to_control)));
}

}  // namespace

// The shown control can outlive this site, so it must drop its pointer to the site first.
host_site::~host_site() { object_changes(nullptr); }

// Returns the host's status, or 0 both for a notice without a row, where the host is not asked,
// and for a call that failed. `save` and `save_object` share a method, so the host can tell them
// apart only by the code. A notice numbered 37 would go out as 7, and `form_site::tell` would make
// 37 of it again.
std::int32_t host_site::tell(notice what) {
    using site = IROIControlSite;
    constexpr struct {
        notice what;
        OVRESULT (site::*tells)(std::uint32_t, ole_status);
    } rows[] = {{notice::drag_enter, &site::NotifyDragEnter},
                {notice::drag_within, &site::NotifyDragWithin},
                {notice::drag_leave, &site::NotifyDragLeave},
                {notice::drag_drop, &site::NotifyDataChange},
                {notice::data_change, &site::NotifyDataChange},
                {notice::view_change, &site::NotifyViewChange},
                {notice::save, &site::NotifySave},
                {notice::rename, &site::NotifyRename},
                {notice::close, &site::NotifyClose},
                {notice::save_object, &site::NotifySave}};
    const auto* const row = std::ranges::find(rows, what, [](const auto& each) { return each.what; });
    if (row == std::end(rows)) return 0;
    return static_cast<std::int32_t>(
        ask(row->tells, static_cast<std::uint32_t>(what) - first_notice).value_or(0));
}

// The answers to these messages mean nothing.
void host_site::repaint() { (void)ask(&IROIControlSite::InvalidateControl); }
void host_site::leaves_storage() { (void)ask(&IROIControlSite::OnStorageReleased); }

// The old control loses its host before `shown_` is replaced; afterwards it could no longer be
// reached. Null, or an object of another class than `control_object`, leaves `shown_` empty, and
// the host's window is then left alone.
void host_site::object_changes(embed::held_object* object) {
    const auto lead = [this](embed::control_host* host) {
        if (shown_) (void)call_outside(session_, [&] { shown_->set_host(host); });  // crashes are ignored
    };
    lead(nullptr);
    auto* const its = dynamic_cast<embed::control_object*>(object);
    shown_ = com::reference(its ? &its->control() : nullptr);
    lead(this);
    if (shown_) lead_messages(window(), own_);
}

void host_site::wake() {
    // The task holds a weak pointer, so waiting work does not keep a control alive, and a control
    // that has gone by then is skipped.
    thread_.post([own = own_] {
        if (const auto control = own.lock()) control->take_news();
    });
}

HWND host_site::window() const {
    HWND found = nullptr;
    // A status of 0 counts as an answer too. After a failure the handle is dropped, even if the
    // host has written one.
    return ask(&IROIControlSite::GetControlWindow, &found) ? found : nullptr;
}

// When one ink picture serves many places, as in a column, each stroke is stored at once.
void host_site::has_changed(std::u16string_view property) {
    const auto own = own_.lock();
    if (own && property == u"Ink") (void)OVROI_ControlSaveData_InkPic(own.get());  // fails for other objects
}

// Returns only this object, since the others in a host's window are unknown.
std::vector<com::reference<IUnknown>> host_site::objects_around() {
    const auto own = own_.lock();
    if (!own || !own->has_object()) return {};
    return {own->identity()};
}

// Only a status of 0 means that the host took the ink. An empty optional is unequal to 0, so a
// failed call gives false as well.
bool host_site::take_ink(const ole_drawn_ink& drawn) { return ask(&IROIControlSite::TakeInk, &drawn) == 0u; }

HRESULT host_site::ambient(DISPID which, com::variant& value) {
    const auto own = own_.lock();
    const auto give = [&value](auto told) {
        value = com::variant(told);
        return S_OK;
    };
    // Shared by the questions below. It is used only after an answer, so what a failing host may
    // have left in it has no effect.
    std::uint32_t told = 0;
    switch (which) {
        case embed::ambient_back_colour:
            if (!ask(&IROIControlSite::GetAmbientBackColor, &told)) break;
            return give(static_cast<std::int32_t>(told));
        case embed::ambient_text_colour:
            if (!ask(&IROIControlSite::GetAmbientForeColor, &told)) break;
            return give(static_cast<std::int32_t>(told));
        case embed::ambient_text_alignment:
            if (!ask(&IROIControlSite::GetAmbientTextAlign, &told)) break;
            return give(told_alignment(static_cast<std::int32_t>(told)));
        // Unlike colours and alignment, the two modes always succeed. A host that does not answer
        // counts as one not in design mode: `ambient_ui_dead` is then false and
        // `ambient_user_mode` true.
        case embed::ambient_ui_dead: return give(ask(&IROIControlSite::GetDesignMode, &told) && told != 0);
        case embed::ambient_user_mode: return give(!ask(&IROIControlSite::GetDesignMode, &told) || told == 0);
        default: return own ? own->ambient(which, value) : DISP_E_MEMBERNOTFOUND;
    }
    return DISP_E_MEMBERNOTFOUND;
}

// Text colour and font come from the window, or from a default look when there is none. The
// background is replaced in either case: by the ambient colour if the site is a `control_host`
// that tells one, otherwise by white.
gui::look look_at(control_site& site) {
    gui::look made = site.window() ? gui::look_of(site.window()) : gui::look();
    auto* const host = dynamic_cast<embed::control_host*>(&site);
    com::variant ground;
    const bool is_told = host && SUCCEEDED(host->ambient(embed::ambient_back_colour, ground));
    made.background =
        is_told ? draw::colour::of_number(static_cast<std::uint32_t>(ground.lVal)) : draw::white;
    return made;
}

namespace {

constexpr OVIID classic_root{0, 0, 0, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};

bool is_sheet_area(HWND window) {
    char16_t name[16] = {};
    return window && GetClassNameW(window, name, std::size(name)) &&
           std::u16string_view(name) == u"mdiclient";
}

LOGFONTW told_font(const draw::font_request& font) {
    LOGFONTW told{};
    told.lfHeight = -font.pixels;  // negative: the height of letters, not of lines
    told.lfWeight = font.weight;
    told.lfItalic = font.italic;
    told.lfUnderline = font.underlined;
    told.lfStrikeOut = font.struck;
    told.lfCharSet = font.char_set;
    told.lfPitchAndFamily = font.pitch_and_family;
    // Copies at most 31 of the 32 characters. `copy` writes no final zero; the one from the
    // cleared structure ends the name.
    font.face.copy(told.lfFaceName, std::size(told.lfFaceName) - 1);
    return told;
}

// Answers hosts for a control in a form. All functions fail when its window has gone.
class form_site
    : public interop::object<interop::answers<IROIControlSite, OVIID_IROIControlSite, classic_root>> {
  public:
    explicit form_site(control& own) : own_(own.weak_from_this()) {}

    OVRESULT InvalidateControl(ole_status status) override {
        return with(status, [](control& own) { own.site().repaint(); });
    }
    OVRESULT NotifyDragEnter(std::uint32_t code, ole_status status) override { return tell(code, status); }
    OVRESULT NotifyDragWithin(std::uint32_t code, ole_status status) override { return tell(code, status); }
    OVRESULT NotifyDragLeave(std::uint32_t code, ole_status status) override { return tell(code, status); }
    OVRESULT NotifyViewChange(std::uint32_t code, ole_status status) override { return tell(code, status); }
    OVRESULT NotifyDataChange(std::uint32_t code, ole_status status) override { return tell(code, status); }
    OVRESULT NotifySave(std::uint32_t code, ole_status status) override { return tell(code, status); }
    OVRESULT NotifyRename(std::uint32_t code, ole_status status) override { return tell(code, status); }
    OVRESULT NotifyClose(std::uint32_t code, ole_status status) override { return tell(code, status); }
    OVRESULT OnStorageReleased(ole_status status) override {
        return with(status, [](control& own) { own.site().leaves_storage(); });
    }

    OVRESULT GiveCopyFeedback(ole_status status) override { return show_drag(status); }
    OVRESULT GiveMoveFeedback(ole_status status) override { return show_drag(status); }
    OVRESULT GiveLinkFeedback(ole_status status) override { return show_drag(status); }
    // Nothing to do: the next move of the pointer restores its shape.
    OVRESULT EndDragFeedback(ole_status status) override {
        return with(status, [](control&) {});
    }
    OVRESULT RequestInPlaceDeactivate(ole_status status) override {
        return with(status, [](control& own) { (void)own.end_work(); });  // an object may refuse
    }
    // Takes the same coordinates that `GetPosRect` gives, those of the document window, and turns
    // them into those of the parent of the control's window. A rectangle that starts at 0, 0 is
    // passed on unchanged: 0, 0, 100, 20 sets a size of 100 by 20 at the parent's corner. `place`
    // is read before any check and must not be null.
    OVRESULT OnPosRectChange(const RECT* place, ole_status status) override {
        return with(status, [wanted = *place](control& own) mutable {
            const HWND window = own.site().window();
            if (wanted.left || wanted.top)
                MapWindowPoints(document_around(window), GetParent(window), reinterpret_cast<POINT*>(&wanted),
                                2);
            own.site().place_object({wanted.left, wanted.top, wanted.right, wanted.bottom});
        });
    }

    OVRESULT GetControlWindow(HWND* window, ole_status status) override {
        return give(window, status, [](HWND own) { return own; });
    }
    OVRESULT GetDocumentWindow(HWND* window, ole_status status) override {
        return give(window, status, document_around);
    }
    OVRESULT GetFrameWindow(HWND* window, ole_status status) override {
        return give(window, status, frame_around);
    }
    OVRESULT IsMdiFrame(std::uint32_t* is, ole_status status) override {
        return give(is, status, [](HWND own) { return document_around(own) != frame_around(own); });
    }
    OVRESULT GetFrameBorder(RECT* area, ole_status status) override {
        return with(status, [area](control& own) {
            const HWND window = own.site().window(), frame = frame_around(window);
            *area = inside(frame);
            if (document_around(window) != frame) area->bottom -= own.site().help_line_height();
        });
    }
    OVRESULT GetDocumentBorder(RECT* area, ole_status status) override {
        return give(area, status, [](HWND own) { return inside(document_around(own)); });
    }
    OVRESULT GetClipRect(RECT* area, ole_status status) override { return GetDocumentBorder(area, status); }
    // The client area of the control's window, in coordinates of the document window. The
    // rectangle is mapped as two points.
    OVRESULT GetObjectRect(RECT* area, ole_status status) override {
        return give(area, status, [](HWND own) {
            RECT place = inside(own);
            MapWindowPoints(own, document_around(own), reinterpret_cast<POINT*>(&place), 2);
            return place;
        });
    }
    OVRESULT GetPosRect(RECT* area, ole_status status) override { return GetObjectRect(area, status); }

    OVRESULT QueryDesignFlag1(std::uint32_t* is, ole_status status) override {
        return GetDesignMode(is, status);
    }
    OVRESULT QueryDesignFlag2(std::uint32_t* is, ole_status status) override {
        return GetDesignMode(is, status);
    }
    // A form is shown to hosts as in use, not in design, so this is 0 whenever the window exists,
    // and `GetUserMode` is 1.
    OVRESULT GetDesignMode(std::uint32_t* is, ole_status status) override {
        return give(is, status, [](HWND) { return 0; });
    }
    OVRESULT GetUserMode(std::uint32_t* is, ole_status status) override {
        return give(is, status, [](HWND) { return 1; });
    }
    OVRESULT GetAmbientForeColor(std::uint32_t* colour, ole_status status) override {
        return give(colour, status, [](HWND own) { return gui::look_of(own).text.number(); });
    }
    OVRESULT GetAmbientBackColor(std::uint32_t* colour, ole_status status) override {
        return give(colour, status, [](HWND own) { return gui::look_of(own).background.number(); });
    }
    // The caller gets a pointer into this object, not a copy. It is valid while the site lives,
    // and the next call overwrites what it points to. After a failure it is null.
    OVRESULT GetAmbientFont(const void** font, ole_status status) override {
        *font = nullptr;
        return with(status, [&](control& own) {
            const auto shown = gui::look_of(own.site().window()).font;
            font_ = told_font((shown ? shown : gui::theme::usual_font())->request());
            *font = &font_;
        });
    }
    // Hosts count alignments from 0, the ambient value from 1: 1 becomes 0 and 3 becomes 2. An
    // ambient value that is missing or not positive gives 0.
    OVRESULT GetAmbientTextAlign(std::uint32_t* alignment, ole_status status) override {
        return with(status, [alignment](control& own) {
            auto* const host = dynamic_cast<embed::control_host*>(&own.site());
            com::variant told;
            const bool is_told = host && SUCCEEDED(host->ambient(embed::ambient_text_alignment, told));
            *alignment = is_told && told.iVal > 0 ? static_cast<std::uint32_t>(told.iVal - 1) : 0;
        });
    }

  private:
    // Every answer to a host passes through here. The status is cleared first, so it is 0 even on
    // failure. The locked pointer keeps the control alive until `step` returns, even if the step
    // makes the form drop it.
    template <class Step>
    OVRESULT with(ole_status status, Step step) const {
        if (status) *status = 0;
        const auto own = own_.lock();
        if (!own || !IsWindow(own->site().window())) return E_FAIL;
        step(*own);
        return S_OK;
    }
    // Writes `value` only if the window exists; after E_FAIL it holds what the caller had put
    // there.
    template <class Value, class Answer>
    OVRESULT give(Value* value, ole_status status, Answer answer) const {
        return with(status, [&](control& own) { *value = static_cast<Value>(answer(own.site().window())); });
    }
    OVRESULT show_drag(ole_status status) const {
        bool is_shown = false;
        const OVRESULT done = with(status, [&](control& own) { is_shown = own.site().show_drag_pointer(); });
        // Set after `with`, which has cleared it: 1 if the pointer was shown, 0 if not or if the
        // window has gone.
        if (status) *status = is_shown;
        return done;
    }
    // Code 0 stands for no notice: the site hears nothing, and the host gets success with status
    // 0. A negative answer is reported twice, as E_FAIL and, unchanged in its bits, in the status:
    // -1 arrives there as 0xFFFFFFFF.
    OVRESULT tell(std::uint32_t code, ole_status status) const {
        std::int32_t answer = 0;
        const OVRESULT told = with(status, [&](control& own) {
            if (code) answer = own.site().tell(static_cast<notice>(code + first_notice));
        });
        if (status) *status = static_cast<std::uint32_t>(answer);
        return answer < 0 ? E_FAIL : told;
    }

    // The style is tested before each step up, because for a popup window `GetParent` returns the
    // owner, which must not be taken for the frame.
    static HWND frame_around(HWND window) {
        while (GetWindowLongPtrW(window, GWL_STYLE) & WS_CHILD) window = GetParent(window);
        return window;
    }
    static HWND document_around(HWND window) {
        for (HWND each = window; each; each = GetParent(each))
            if (is_sheet_area(GetParent(each))) return each;
        return frame_around(window);
    }
    static RECT inside(HWND window) {
        RECT area{};
        GetClientRect(window, &area);
        return area;
    }

    const std::weak_ptr<control> own_;
    LOGFONTW font_{};
};

}  // namespace

IROIControlSite* site_for_hosts(control& own) {
    IROIControlSite* made = nullptr;
    // Null if the object can't be made, so callers must check before they hand it to a host.
    return interop::create<form_site>(&made, own) == 0 ? made : nullptr;
}

}  // namespace ole

// Documents in forms: the window around an object.
#include "componentsite.h"
#include "engine/errornumbers.h"
#include "gui/controls/button/button.h"
#include "gui/dialogs.h"
#include "gui/keys.h"
#include "shr/format.h"
#include "systemtypes.h"
#include "win/module.h"
#include "windows/windows.h"
#include "windows/work.h"

namespace {

using controls::component_site, controls::held_control;
using system_type::olecontrol, system_type::oledisplaytype, system_type::olelinkupdate,
    system_type::oletrigger;

constexpr std::uint32_t was_dropped = 0x502;

class document_site final : public component_site {
  public:
    using component_site::component_site;

    std::shared_ptr<ole::work_window> open_work(ole::control& its) override {
        return windows::open_work(window_, its);
    }

    bool shows_icon() const override {
        const FN_CTLDATA* const record = FN_CtlDataFromHwnd(window_);
        return record &&
               visible_fields(*record).number(attribute::displaytype) == oledisplaytype::item::oledisplayicon;
    }
    void show_icon(bool as_icon) override {
        set(attribute::displaytype,
            as_icon ? oledisplaytype::item::oledisplayicon : oledisplaytype::item::oledisplaycontent);
        repaint();
    }
    void follow_links(bool always) override {
        set(attribute::linkupdateoption,
            always ? olelinkupdate::item::olelinkautomatic : olelinkupdate::item::olelinkmanual);
    }

  private:
    void set(attribute name, std::int32_t item) const {
        const FN_CTLDATA* const record = FN_CtlDataFromHwnd(window_);
        if (record && record->object) visible_fields(*record).set(name, item);
    }
};

// What is dragged over the control. Scripts may refuse it by a number below 0, and may close the window.
class dropped_objects : public gui::drop_target {
  public:
    dropped_objects(HWND window, const held_control& held) : window_(window), held_(held) {}

    gui::drop_effect enter(gui::drop_effect wanted) override { return ask(ole::notice::drag_enter, wanted); }
    gui::drop_effect within(gui::drop_effect wanted) override {
        return ask(ole::notice::drag_within, wanted);
    }
    void leave() override { tell(ole::notice::drag_leave); }
    // The event follows when the other program has its answer.
    gui::drop_effect drop(gui::drop_effect wanted) override {
        const held_control held = held_.lock();
        const gui::drop_effect done = held ? held->take_drop(wanted) : gui::drop_effect::none;
        if (done == gui::drop_effect::none)
            leave();
        else
            PostMessageW(window_, was_dropped, 0, 0);
        return done;
    }

  private:
    LRESULT tell(ole::notice what) const {
        return FN_CtlNotifyParent(window_, static_cast<std::int32_t>(what));
    }
    gui::drop_effect ask(ole::notice what, gui::drop_effect wanted) const {
        const bool is_refused = static_cast<std::int32_t>(tell(what)) < 0;
        const held_control held = held_.lock();
        return is_refused || !held ? gui::drop_effect::none : held->looks_at(wanted);
    }

    const HWND window_;
    const std::weak_ptr<ole::control> held_;
};

void show(FN_CTLDATA& record) {
    const auto paint = [control = kept_control(&record)](draw::painter& on, const draw::rectangle& area) {
        const held_control* const held = control ? control->attached.find<held_control>() : nullptr;
        if (!held || !(*held)->has_object()) return;
        const visible_fields fields(*control);
        const embed::wanted_view how{
            fields.number(attribute::displaytype) == oledisplaytype::item::oledisplayicon,
            fields.number(attribute::sizemode) == 1};
        (*held)->object()->paint(on, area, gui::look_of(control->window), how);
    };
    const bool has_frame = visible_fields(record).is_true(attribute::focusrectangle);
    gui::button::draw_as(record.window, gui::button::drawing{paint, has_frame});
}

// For the user, who gets no status.
void work_on_object(const kept_control& control) {
    const held_control held = control->attached.get<held_control>();
    if (held->run(embed::verb_primary) != ole::outcome::no_verbs) return;
    const std::u16string type = held->object()->short_type_name();
    gui::ask(control->window, shr::format(win::find_string(error::no_program_for_type).data(), type.c_str()),
             held->object()->name(), MB_OK | MB_ICONASTERISK);
}

const struct : control_family {
    void choose_styles(const visible_fields& fields, control_styles& styles) const override {
        if (!fields.is_true(attribute::border3d)) return;
        styles.style &= ~WS_BORDER;
        styles.extended_style |= WS_EX_CLIENTEDGE;
    }

    void made(FN_CTLDATA& record) const override {
        auto& held = record.attached.get<held_control>();
        const bool is_new = !held;
        if (is_new)
            held = std::make_shared<ole::control>(
                std::make_unique<document_site>(record, olecontrol::field::object));
        ob_set_longptr_field(record.session, record.object, olecontrol::field::site,
                             reinterpret_cast<std::intptr_t>(held.get()));
        assigned(record, attribute::none_);
        if (is_new) controls::load_first(record, *held);
    }
    void assigned(FN_CTLDATA& record, attribute) const override {
        const visible_fields fields(record);
        const held_control& held = record.attached.get<held_control>();
        held->follow_links(fields.number(attribute::linkupdateoption) == 0);
        const bool takes_drops = fields.is_true(attribute::droptarget);
        gui::take_drops(record.window,
                        takes_drops ? std::make_shared<dropped_objects>(record.window, held) : nullptr);
        held->allow(static_cast<embed::contents>(fields.number(attribute::contentsallowed)));
        show(record);
    }

    std::optional<LRESULT> take(FN_CTLDATA& record, std::uint32_t message, WPARAM wparam,
                                LPARAM lparam) const override {
        const kept_control control(&record);
        if (const held_control held = record.attached.get<held_control>(); held && held->is_worked_on())
            return take_at_work(control, *held, {record.window, message, wparam, lparam});
        const std::int32_t trigger = visible_fields(record).number(attribute::activation);
        switch (message) {
            case component_site::has_news:
                if (const held_control held = record.attached.get<held_control>()) held->take_news();
                return 0;
            case was_dropped:
                FN_CtlNotifyParent(record.window, static_cast<std::int32_t>(ole::notice::drag_drop));
                return 0;
            case WM_LBUTTONDBLCLK:
                if (trigger == oletrigger::item::oletriggerdoubleclick) work_on_object(control);
                break;
            // Coming back from another program is no reason to go there again.
            case WM_SETFOCUS:
                if (trigger == oletrigger::item::oletriggergetfocus && wparam) work_on_object(control);
                break;
            case WM_LBUTTONDOWN:
                if (const held_control held = record.attached.get<held_control>();
                    held && held->has_object() && visible_fields(record).is_true(attribute::dragauto)) {
                    (void)held->drag();  // the user sees what has come of it
                    return 0;
                }
                if (trigger == oletrigger::item::oletriggergetfocus && GetFocus() == record.window)
                    work_on_object(control);
                break;
            default: break;
        }
        if (control) return {};
        return 0;
    }
    bool wants_key(FN_CTLDATA& record, std::uint32_t key) const override {
        const held_control held = record.attached.get<held_control>();
        return held && held->wants_key(key);
    }
    bool takes_text(const FN_CTLDATA& record) const override {
        const held_control* const held = record.attached.find<held_control>();
        return held && *held && (*held)->takes_text();
    }

  private:
    // All is the object's but what leads away from it.
    static std::optional<LRESULT> take_at_work(const kept_control& control, ole::control& held,
                                               const embed::window_message& told) {
        switch (told.message) {
            case ole::work_can_end:
                if (held.end_work() == ole::outcome::ok && told.wparam)
                    PostMessageW(reinterpret_cast<HWND>(told.wparam), static_cast<std::uint32_t>(told.lparam),
                                 0, 0);
                return 0;
            case ole::work_is_left: windows::leave_work_now(told.window); return 0;
            case WM_KILLFOCUS: windows::leave_work(reinterpret_cast<HWND>(told.wparam)); break;
            default: break;
        }
        if (const auto answer = held.take(told)) return answer;
        if (!control) return 0;
        if (told.message != WM_KEYDOWN || told.wparam != VK_ESCAPE) return {};
        (void)held.end_work();  // else it stays
        return 0;
    }
} family;

}  // namespace

const control_family& ole_controls() { return family; }

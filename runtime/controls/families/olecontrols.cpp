// The control that shows a document, such as a letter, in a form.
#include "componentsite.h"
#include "engine/errornumbers.h"
#include "gui/dialogs.h"
#include "gui/keys.h"
#include "shr/format.h"
#include "systemtypes/enumerations.h"
#include "systemtypes/ole.h"
#include "win/module.h"
#include "windows/windows.h"
#include "windows/work.h"

namespace {

using controls::component_site, controls::held_control;
using system_type::olecontrol, system_type::oletrigger;

class document_site final : public component_site {
  public:
    using component_site::component_site;

    bool offers_work() const override { return true; }
    std::shared_ptr<ole::work_window> open_work(ole::control& its) override {
        return windows::open_work(window_, its);
    }
    void has_set(const ole::control_settings& chosen) override {
        const FN_CTLDATA* const record = app::record_of(window_);
        if (!record || !record->object) return;
        const visible_fields fields(*record);
        fields.set(attribute::displaytype, static_cast<std::int32_t>(chosen.shown));
        fields.set(attribute::linkupdateoption, static_cast<std::int32_t>(chosen.link_update));
    }
};

// Starts work on the document for the user. No script gets the result, so the user is told of a broken link
// or a missing program.
void work_on_object(const kept_control& control) {
    const held_control held = control->attached.get<held_control>();
    const ole::outcome result = held->run(embed::verb_primary);
    // Lets the user choose another file for a broken link.
    if (result == ole::outcome::verb_failed) return (void)held->check_link();
    if (result != ole::outcome::no_verbs) return;
    const std::u16string type = held->object()->short_type_name();
    gui::ask(control->window, shr::format(win::find_string(error::no_program_for_type).data(), type.c_str()),
             held->object()->name(), MB_OK | MB_ICONASTERISK);
}

const struct : control_family {
    void made(FN_CTLDATA& record) const override {
        auto& held = record.attached.get<held_control>();
        const bool is_new = !held;
        if (is_new)
            held = std::make_shared<ole::control>(std::make_unique<document_site>(record.window),
                                                  ole::members_for(record.session, record.object));
        ob_set_longptr_field(record.session, record.object, olecontrol::field::site,
                             reinterpret_cast<std::intptr_t>(held.get()));
        assigned(record, attribute::none_);
        if (is_new) controls::load_first(record, *held);
    }
    void assigned(FN_CTLDATA& record, attribute) const override {
        const visible_fields fields(record);
        const held_control& held = record.attached.get<held_control>();
        held->set({static_cast<ole::display>(fields.number(attribute::displaytype)),
                   static_cast<embed::contents>(fields.number(attribute::contentsallowed)),
                   static_cast<std::uint32_t>(fields.number(attribute::linkupdateoption)),
                   static_cast<std::uint32_t>(fields.number(attribute::sizemode))});
        held->take_drops(fields.is_true(attribute::droptarget));
        controls::show_object(record);
    }

    std::optional<LRESULT> take(FN_CTLDATA& record, std::uint32_t message, WPARAM wparam,
                                LPARAM lparam) const override {
        const kept_control control(&record);
        if (message == ole::tell_saved) {
            if (const held_control held = controls::held_by(record)) held->take_saved();
            return 0;
        }
        if (const held_control held = controls::held_by(record); held && held->is_worked_on())
            return take_at_work(control, *held, {record.window, message, wparam, lparam});
        const std::int32_t trigger = visible_fields(record).number(attribute::activation);
        switch (message) {
            case component_site::has_news:
                if (const held_control held = record.attached.get<held_control>()) held->take_news();
                return 0;
            case WM_LBUTTONDBLCLK:
                if (trigger == oletrigger::item::oletriggerdoubleclick) work_on_object(control);
                break;
            case WM_KEYDOWN:
                if (wparam == VK_F1 + 1 && trigger == oletrigger::item::oletriggerdoubleclick)
                    work_on_object(control);
                break;
            // Only focus that comes from the same window starts the work: not when the user returns from
            // another program or a message box.
            case WM_SETFOCUS:
                if (trigger == oletrigger::item::oletriggergetfocus &&
                    GetAncestor(reinterpret_cast<HWND>(wparam), GA_ROOT) ==
                        GetAncestor(record.window, GA_ROOT))
                    work_on_object(control);
                break;
            case WM_LBUTTONDOWN:
                if (const held_control held = record.attached.get<held_control>();
                    held && held->has_object() && visible_fields(record).is_true(attribute::dragauto)) {
                    (void)held->drag();  // the user sees the result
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
        const held_control held = controls::held_by(record);
        return held && held->is_worked_on() && held->wants_key(key);
    }
    bool takes_text(const FN_CTLDATA& record) const override {
        const held_control held = controls::held_by(record);
        return held && held->is_worked_on() && held->takes_text();
    }

  private:
    // While the user works on the object, it gets all messages, except those that end the work.
    static std::optional<LRESULT> take_at_work(const kept_control& control, ole::control& held,
                                               const embed::window_message& told) {
        switch (told.message) {
            case ole::work_can_end:
                if (held.end_work() == ole::outcome::ok && told.wparam)
                    PostMessageW(reinterpret_cast<HWND>(told.wparam), static_cast<std::uint32_t>(told.lparam),
                                 0, 0);
                return 0;
            case ole::work_is_left: windows::leave_work_now(told.window); return 0;
            case WM_SHOWWINDOW:
                if (!told.wparam) windows::leave_work_now(told.window);
                break;
            case WM_KILLFOCUS: windows::leave_work(reinterpret_cast<HWND>(told.wparam)); break;
            default: break;
        }
        if (const auto answer = held.take(told)) return answer;
        if (!control) return 0;
        if (told.message != WM_KEYDOWN || told.wparam != VK_ESCAPE) return {};
        (void)held.end_work();  // after a failure the work goes on
        return 0;
    }
} family;

}  // namespace

const control_family& ole_controls() { return family; }

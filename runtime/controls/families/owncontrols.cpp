// Component controls in forms. All calls to them are guarded: a crash ends only the call.
#include "componentsite.h"
#include "embed/controlobject.h"
#include "shr/compound.h"
#include "windowbuttons.h"

namespace {

using controls::held_by, controls::held_control;
using system_type::olecustomcontrol;

// Makes or loads the control: `entryname` names a registered control, or an entry that stores one.
void begin(const FN_CTLDATA& record, ole::control& held) {
    const auto id = embed::control_named(visible_fields(record).text(attribute::entryname));
    if (!id) return controls::load_first(record, held);
    const auto fresh = shr::write_compound(*embed::folder_of_control(*id));
    if (fresh) (void)held.load(*fresh);  // on failure the control stays empty
}

// Resets justified text, which components don't know.
void limit_alignment(const FN_CTLDATA& record) {
    constexpr std::int32_t last = 2;
    const visible_fields fields(record);
    if (const std::int32_t how = fields.number(attribute::alignment); how < 0 || how > last)
        fields.set(attribute::alignment, 0);
}

const struct : control_family {
    void made(FN_CTLDATA& record) const override {
        auto& held = record.attached.get<held_control>();
        const bool is_new = !held;
        if (is_new)
            held = std::make_shared<ole::control>(std::make_unique<controls::component_site>(record.window),
                                                  ole::members_for(record.session, record.object));
        ob_set_longptr_field(record.session, record.object, olecustomcontrol::field::site,
                             reinterpret_cast<std::intptr_t>(held.get()));
        limit_alignment(record);
        controls::show_object(record);
        const held_control its = held;
        const kept_control kept(&record);
        its->set_name(visible_fields(record).text(attribute::displayname));
        its->take_drops(visible_fields(record).is_true(attribute::droptarget));
        if (is_new) begin(record, *its);
        if (!kept) return;
        if (its->manners() & embed::never_seen) {
            visible_fields(record).set(attribute::visible, 0);
            ShowWindow(record.window, SW_HIDE);
        }
        if (kept) window_buttons::made(record);
    }
    void assigned(FN_CTLDATA& record, attribute changed) const override {
        const held_control held = held_by(record);
        const kept_control kept(&record);
        limit_alignment(record);
        window_buttons::assigned(record, changed);
        if (changed == attribute::displayname)
            held->set_name(visible_fields(record).text(attribute::displayname));
        if (changed == attribute::droptarget)
            held->take_drops(visible_fields(record).is_true(attribute::droptarget));
        held->field_changed(record.its_class.field_of(changed));
        if (kept) controls::show_object(record);
    }
    bool can_assign(const FN_CTLDATA& record, attribute which) const override {
        const held_control held = which == attribute::visible ? held_by(record) : nullptr;
        return !held || !(held->manners() & embed::never_seen);
    }

    std::optional<LRESULT> take(FN_CTLDATA& record, std::uint32_t message, WPARAM wparam,
                                LPARAM lparam) const override {
        const kept_control kept(&record);
        const held_control held = held_by(record);
        if (!held) return {};
        if (message == controls::window_site::has_news) {
            held->take_news();
            return 0;
        }
        if (message == WM_DESTROY)
            window_buttons::forget(record);
        else if ((message == WM_SETFOCUS || message == WM_KILLFOCUS) && held->manners() & embed::like_button)
            window_buttons::take(record, message, wparam);
        if (!kept) return 0;
        const auto answer = held->take({record.window, message, wparam, lparam});
        return answer || kept ? answer : 0;
    }
    bool wants_key(FN_CTLDATA& record, std::uint32_t key) const override {
        const held_control held = held_by(record);
        return held && held->wants_key(key);
    }
    bool takes_text(const FN_CTLDATA& record) const override {
        const held_control held = held_by(record);
        return held && held->takes_text();
    }
    bool is_tab_stop(FN_CTLDATA& record) const override {
        const held_control held = held_by(record);
        return !held || !(held->manners() & embed::never_focused);
    }
} family;

}  // namespace

const control_family& ole_custom_controls() { return family; }

// Controls that others have written, in forms. Whatever they do is guarded: a crash ends no more than the
// call.
#include "automation/outsidecall.h"
#include "componentsite.h"
#include "embed/controlobject.h"
#include "gui/controls/button/button.h"
#include "shr/compound.h"

namespace {

using automation::call_outside;
using controls::held_control;
using system_type::olecustomcontrol;

// Null when the place is empty.
com::reference<embed::window_control> control_of(const FN_CTLDATA& record) {
    const held_control* const held = record.attached.find<held_control>();
    const auto* const its =
        held && *held ? dynamic_cast<embed::control_object*>((*held)->object().get()) : nullptr;
    return com::reference(its ? &its->control() : nullptr);
}

void show(FN_CTLDATA& record) {
    const auto paint = [control = kept_control(&record)](draw::painter& on, const draw::rectangle& area) {
        const held_control* const held = control ? control->attached.find<held_control>() : nullptr;
        const auto object = held && *held ? (*held)->object() : nullptr;
        if (!object) return;
        const gui::look look = gui::look_of(control->window);
        // What has crashed lacks a part.
        (void)call_outside(control->session, [&] { object->paint(on, area, look, {}); });
    };
    const bool has_frame = visible_fields(record).is_true(attribute::focusrectangle);
    gui::button::draw_as(record.window, gui::button::drawing{paint, has_frame});
}

// `entryname` names a registered control, or the entry with a stored one.
void begin(const FN_CTLDATA& record, ole::control& held) {
    const auto id = embed::control_named(visible_fields(record).text(attribute::entryname));
    if (!id) return controls::load_first(record, held);
    const auto fresh = shr::write_compound(*embed::folder_of_control(*id));
    if (fresh) (void)held.load(*fresh);  // one that can't be made leaves the place empty
}

const struct : control_family {
    void made(FN_CTLDATA& record) const override {
        auto& held = record.attached.get<held_control>();
        const bool is_new = !held;
        if (is_new) {
            held = std::make_shared<ole::control>(
                std::make_unique<controls::component_site>(record, olecustomcontrol::field::object));
        }
        ob_set_longptr_field(record.session, record.object, olecustomcontrol::field::site,
                             reinterpret_cast<std::intptr_t>(held.get()));
        show(record);
        const held_control kept = held;
        if (is_new) begin(record, *kept);
    }
    void assigned(FN_CTLDATA& record, attribute) const override { show(record); }

    std::optional<LRESULT> take(FN_CTLDATA& record, std::uint32_t message, WPARAM wparam,
                                LPARAM lparam) const override {
        const kept_control kept(&record);
        if (message == controls::window_site::has_news) {
            if (const held_control held = record.attached.get<held_control>()) held->take_news();
            return 0;
        }
        const auto control = control_of(record);
        if (!control) return {};
        LRESULT answer = 0;
        bool is_taken = false;
        (void)call_outside(record.session, [&] {  // then all goes on as if it had not taken it
            is_taken = control->take({record.window, message, wparam, lparam}, answer);
        });
        if (is_taken || !kept) return answer;
        return {};
    }
    bool wants_key(FN_CTLDATA& record, std::uint32_t key) const override {
        return ask(record, [key](embed::window_control& its) { return its.wants_key(key); });
    }
    bool takes_text(const FN_CTLDATA& record) const override {
        return ask(record, [](embed::window_control& its) { return its.takes_text(); });
    }

  private:
    template <class Question>
    static bool ask(const FN_CTLDATA& record, Question question) {
        const auto control = control_of(record);
        bool answer = false;
        if (control) (void)call_outside(record.session, [&] { answer = question(*control); });  // else no
        return answer;
    }
} family;

}  // namespace

const control_family& ole_custom_controls() { return family; }

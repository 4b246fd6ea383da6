// Check boxes and radio buttons.
//
// Checking an automatic radio button unchecks the others of its group. The arrow keys move within the group
// and choose. The Tab key stops at one button of it and chooses nothing, so a group may stay without a
// choice.
#include "../radiogroups.h"
#include "controls/taborder.h"
#include "gui/controls/button/button.h"
#include "gui/keys.h"
#include "systemtypes/controls.h"
#include "windows/windows.h"

namespace {

constexpr std::uint32_t no_check = 0, checked = 1, third_state = 2;

void set_check(HWND button, std::uint32_t state) { SendMessageW(button, BM_SETCHECK, state, 0); }

void check_alone(FN_CTLDATA& button) {
    std::vector<HWND> others;
    for (FN_CTLDATA* each : radio_group_of(button))
        if (each != &button && visible_fields(*each).is_true(attribute::automatic))
            others.push_back(each->window);
    const HWND own = button.window;
    for (HWND each : others) set_check(each, no_check);
    set_check(own, checked);
}

FN_CTLDATA* next_in_group(FN_CTLDATA& button, bool backwards) {
    const std::vector<FN_CTLDATA*> group = radio_group_of(button);
    const std::size_t count = group.size(),
                      own = static_cast<std::size_t>(std::ranges::find(group, &button) - group.begin());
    for (std::size_t i = 1; i < count; ++i) {
        FN_CTLDATA* const each = group[(own + (backwards ? count - i : i)) % count];
        if (IsWindowVisible(each->window) && IsWindowEnabled(each->window)) return each;
    }
    return nullptr;
}

std::uint32_t state_of(const visible_fields& fields) {
    return fields.is_true(attribute::thirdstate) ? third_state
           : fields.is_true(attribute::checked)  ? checked
                                                 : no_check;
}

const struct : control_family {
    void choose_styles(const visible_fields& fields, control_styles& styles) const override {
        const bool automatic = fields.is_true(attribute::automatic),
                   three = fields.is_true(attribute::threestates);
        if (fields.its_class().id == system_type::radiobutton::id)
            styles.style |= BS_RADIOBUTTON;
        else
            styles.style |=
                three ? (automatic ? BS_AUTO3STATE : BS_3STATE) : (automatic ? BS_AUTOCHECKBOX : BS_CHECKBOX);
    }

    void made(FN_CTLDATA& button) const override {
        const visible_fields fields(button);
        const std::int32_t border = fields.number(attribute::borderstyle);
        using gui::button::edge;
        gui::button::set_edge(button.window, border == 5   ? edge::lowered
                                             : border == 6 ? edge::raised
                                                           : edge::none);
        set_check(button.window, state_of(fields));
    }

    void assigned(FN_CTLDATA& button, attribute changed) const override {
        switch (changed) {
            case attribute::thirdstate:
                // A ticked box has no third state to clear, and keeps its tick.
                if (!visible_fields(button).is_true(changed) &&
                    SendMessageW(button.window, BM_GETCHECK, 0, 0) == checked)
                    return;
                [[fallthrough]];
            case attribute::checked: {
                // BM_SETCHECK sets both fields.
                const std::uint32_t state = !visible_fields(button).is_true(changed) ? no_check
                                            : changed == attribute::checked          ? checked
                                                                                     : third_state;
                if (state == checked && is_radio_button(button) &&
                    visible_fields(button).is_true(attribute::automatic))
                    return check_alone(button);
                return set_check(button.window, state);
            }
            case attribute::automatic:
            case attribute::threestates: return controls::recreate(button);
            case attribute::borderstyle: return made(button);
            default: return;
        }
    }

    std::optional<LRESULT> take(FN_CTLDATA& button, std::uint32_t message, WPARAM wparam,
                                LPARAM) const override {
        if (message == BM_SETCHECK && button.object) {
            const visible_fields fields(button);
            fields.set(attribute::checked, wparam != no_check);
            fields.set(attribute::thirdstate, wparam == third_state);
            controls::forget_tab_order(button);
        }
        if (!is_radio_button(button)) return {};
        if (message == WM_MOVE && button.holder) controls::number_radio_buttons(*button.holder);
        if (message != WM_KEYDOWN || wparam < VK_LEFT || wparam > VK_DOWN) return {};
        FN_CTLDATA* const next = next_in_group(button, wparam == VK_LEFT || wparam == VK_UP);
        if (!next) return {};
        if (visible_fields(*next).is_true(attribute::automatic))
            SendMessageW(next->window, BM_CLICK, 0, 0);
        else
            SetFocus(next->window);
        return 0;
    }

    // The Tab key stops at the checked button of a group, or else at its first one.
    bool is_tab_stop(FN_CTLDATA& button) const override {
        if (!is_radio_button(button)) return true;
        const std::vector<FN_CTLDATA*> group = radio_group_of(button);
        const auto chosen = std::ranges::find_if(
            group, [](const FN_CTLDATA* each) { return visible_fields(*each).is_true(attribute::checked); });
        return &button == (chosen == group.end() ? group.front() : *chosen);
    }

    // When the event `clicked` runs, the other buttons are unchecked already.
    std::uint16_t tells(FN_CTLDATA& button, std::int32_t code, std::uint16_t event, LPARAM) const override {
        if (code == BN_CLICKED && is_radio_button(button) &&
            visible_fields(button).is_true(attribute::automatic))
            check_alone(button);
        return event;
    }
} family;

}  // namespace

const control_family& check_boxes() { return family; }

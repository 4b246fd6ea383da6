// Check boxes and radio buttons.
//
// Radio buttons of one holder belong together when they stand in the same group box, or in none: checking an
// automatic one unchecks the others, the arrow keys go through them, and the Tab key stops at one of them.
#include "controls/controls.h"
#include "gui/controls/button/button.h"
#include "gui/keys.h"
#include "systemtypes.h"
#include "windows/windows.h"

namespace {

// These go out unchanged as the WPARAM of BM_SETCHECK and take compares that WPARAM with them, so
// they must keep the values of BST_UNCHECKED, BST_CHECKED and BST_INDETERMINATE.
constexpr std::uint32_t no_check = 0, checked = 1, third_state = 2;

// Attached to each radio button and filled in by FN_RadioGroupsBuild. Two buttons belong together
// when their stored boxes are equal, so the value must be renewed when a button moves.
struct radio_group {
    HWND box = nullptr;  // null: none is around the button
};

bool is_radio_button(const FN_CTLDATA& control) { return control.class_id() == system_type::radiobutton::id; }

// In the order in which the arrow keys go: from the left, and from the top.
std::vector<FN_CTLDATA*> group_of(FN_CTLDATA& button) {
    std::vector<FN_CTLDATA*> group;
    if (!button.holder) return group;
    const HWND box = button.attached.get<radio_group>().box;
    for (FN_CTLDATA* each : button.holder->parts)
        if (is_radio_button(*each) && each->attached.get<radio_group>().box == box) group.push_back(each);
    // The left edge decides before the top one: a button at (10, 50) comes before one at (20, 10).
    // Buttons at the same corner keep their order in the holder's parts.
    std::ranges::stable_sort(group, {}, [](FN_CTLDATA* each) {
        RECT area{};
        GetWindowRect(each->window, &area);
        return std::pair(area.left, area.top);
    });
    return group;
}

// The group box whose left edge is nearest among those around the button's corner.
HWND find_box(const FN_CTLDATA& button) {
    RECT own{}, box{};
    GetWindowRect(button.window, &own);
    HWND found = nullptr;
    std::int32_t nearest = INT32_MAX;
    for (const FN_CTLDATA* each : button.holder->parts) {
        if (each->class_id() != system_type::groupbox::id || !GetWindowRect(each->window, &box)) continue;
        // Only the button's top left corner counts, and the box's right and bottom edges lie
        // outside it.
        const bool is_around =
            own.left >= box.left && own.left < box.right && own.top >= box.top && own.top < box.bottom;
        // With nested boxes the inner one wins: for a button at 50 and boxes starting at 10 and
        // 40, the distances are 40 and 10. At equal distances the first box found stays.
        if (!is_around || own.left - box.left >= nearest) continue;
        nearest = own.left - box.left;
        found = each->window;
    }
    return found;
}

void set_check(HWND button, std::uint32_t state) { SendMessageW(button, BM_SETCHECK, state, 0); }

void check_alone(FN_CTLDATA& button) {
    // The windows are collected before the first message goes out, so the loop below needs neither
    // the group nor its records while messages are handled.
    std::vector<HWND> others;
    for (FN_CTLDATA* each : group_of(button))
        if (each != &button && visible_fields(*each).is_true(attribute::automatic))
            others.push_back(each->window);
    const HWND own = button.window;
    for (HWND each : others) set_check(each, no_check);
    // The button itself comes last, so the other automatic ones are already unchecked by then.
    // Buttons that are not automatic keep their state.
    set_check(own, checked);
}

HWND next_in_group(FN_CTLDATA& button, bool backwards) {
    const std::vector<FN_CTLDATA*> group = group_of(button);
    const std::size_t count = group.size(),
                      own = static_cast<std::size_t>(std::ranges::find(group, &button) - group.begin());
    for (std::size_t i = 1; i < count; ++i) {
        // Goes round the group from the button's own place. With 4 buttons and own at 1, going
        // backwards tries 0, 3 and 2. Starting at 1 leaves out the button itself, so a lone button
        // gives null.
        const HWND each = group[(own + (backwards ? count - i : i)) % count]->window;
        if (IsWindowVisible(each) && IsWindowEnabled(each)) return each;
    }
    return nullptr;
}

std::uint32_t state_of(const visible_fields& fields) {
    // The third state is asked for first because take sets both fields for it.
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
        // The new window knows nothing of the fields yet, so their state is sent to it.
        set_check(button.window, state_of(fields));
    }

    void assigned(FN_CTLDATA& button, attribute changed) const override {
        switch (changed) {
            case attribute::checked:
            case attribute::thirdstate: {
                // The other field follows.
                const std::uint32_t state = !visible_fields(button).is_true(changed) ? no_check
                                            : changed == attribute::checked          ? checked
                                                                                     : third_state;
                // Checking an automatic radio button from a script must uncheck its group, just as
                // a click does in tells.
                if (state == checked && is_radio_button(button) &&
                    visible_fields(button).is_true(attribute::automatic))
                    return check_alone(button);
                return set_check(button.window, state);
            }
            case attribute::automatic:
            // choose_styles turns these fields into window styles, so the window is made anew to
            // get them.
            case attribute::threestates: return FN_CtlRecreate(button);
            case attribute::borderstyle: return made(button);
            default: return;
        }
    }

    std::optional<LRESULT> take(FN_CTLDATA& button, std::uint32_t message, WPARAM wparam,
                                LPARAM) const override {
        // Brings the fields in line with the window, whoever sent the message. State 2 sets both
        // fields, 1 only `checked`, and 0 clears both. The tab order is forgotten because
        // is_tab_stop depends on `checked`.
        if (message == BM_SETCHECK && button.object) {
            const visible_fields fields(button);
            fields.set(attribute::checked, wparam != no_check);
            fields.set(attribute::thirdstate, wparam == third_state);
            FN_WndForgetTabOrder(button);
        }
        if (!is_radio_button(button)) return {};
        // The move may have taken the button into another group box or out of one.
        if (message == WM_MOVE && button.holder) FN_RadioGroupsBuild(*button.holder);
        // The key codes for left, up, right and down follow one another, so one range covers the
        // four arrows.
        if (message != WM_KEYDOWN || wparam < VK_LEFT || wparam > VK_DOWN) return {};
        const HWND next = next_in_group(button, wparam == VK_LEFT || wparam == VK_UP);
        if (!next) return {};
        SetFocus(next);
        return 0;
    }

    // Radio buttons are chosen by the focus, so the Tab key must not go through all of them.
    bool is_tab_stop(FN_CTLDATA& button) const override {
        if (!is_radio_button(button)) return true;
        const std::vector<FN_CTLDATA*> group = group_of(button);
        const auto chosen = std::ranges::find_if(
            group, [](const FN_CTLDATA* each) { return visible_fields(*each).is_true(attribute::checked); });
        // The first checked button in arrow key order is the stop, or the group's first button
        // when none is checked.
        return &button == (chosen == group.end() ? group.front() : *chosen);
    }

    // By its event the button is what the user has made of it.
    std::uint16_t tells(FN_CTLDATA& button, std::int32_t code, std::uint16_t event, LPARAM) const override {
        // Runs before the event is returned to the caller, so the fields already show the new
        // choice by then.
        if (code == BN_CLICKED && is_radio_button(button) &&
            visible_fields(button).is_true(attribute::automatic))
            check_alone(button);
        return event;
    }
} family;

}  // namespace

const control_family& check_boxes() { return family; }

void FN_RadioGroupsBuild(FN_CTLDATA& holder) {
    // Buttons without a window are passed over, since find_box compares positions on the screen.
    for (FN_CTLDATA* each : holder.parts)
        if (is_radio_button(*each) && each->window) each->attached.get<radio_group>().box = find_box(*each);
}

// Returns the button of this box at which the Tab key stops, or null when the box has no radio
// buttons. It relies on the groups as last built, and the box must have a holder.
HWND FN_RadioButtonIn(const FN_CTLDATA& box) {
    for (FN_CTLDATA* each : box.holder->parts)
        if (is_radio_button(*each) && each->attached.get<radio_group>().box == box.window &&
            family.is_tab_stop(*each))
            return each->window;
    return nullptr;
}

#include "radiogroups.h"

#include "app/records/controldata.h"
#include "controls/taborder.h"

namespace {

struct radio_group {
    HWND box = nullptr;  // the group box around the button; null when there is none
};

// Finds the group box around the button's corner; of several, the one whose left edge is nearest.
HWND find_box(const FN_CTLDATA& button) {
    const draw::point own = gui::area_of(button.window).corner();
    HWND found = nullptr;
    std::int32_t nearest = INT32_MAX;
    for (const FN_CTLDATA* each : button.holder->parts) {
        const draw::rectangle box = gui::area_of(each->window);
        if (each->class_id() != system_type::groupbox::id || !box.contains(own) ||
            own.x - box.left >= nearest)
            continue;
        nearest = own.x - box.left;
        found = each->window;
    }
    return found;
}

}  // namespace

std::vector<FN_CTLDATA*> radio_group_of(FN_CTLDATA& button) {
    std::vector<FN_CTLDATA*> group;
    if (!button.holder) return group;
    const HWND box = button.attached.get<radio_group>().box;
    for (FN_CTLDATA* each : button.holder->parts)
        if (is_radio_button(*each) && each->attached.get<radio_group>().box == box) group.push_back(each);
    std::ranges::stable_sort(group, {}, [](FN_CTLDATA* each) {
        const draw::point corner = gui::area_of(each->window).corner();
        return std::pair(corner.x, corner.y);
    });
    return group;
}

void controls::number_radio_buttons(FN_CTLDATA& holder) {
    for (FN_CTLDATA* each : holder.parts)
        if (is_radio_button(*each) && each->window) each->attached.get<radio_group>().box = find_box(*each);
}

HWND controls::radio_button_in(const FN_CTLDATA& box) {
    for (FN_CTLDATA* each : box.holder->parts)
        if (is_radio_button(*each) && each->attached.get<radio_group>().box == box.window &&
            each->family.is_tab_stop(*each))
            return each->window;
    return nullptr;
}

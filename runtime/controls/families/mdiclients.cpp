// The area of a frame that holds its sheets.
#include "controls/controls.h"
#include "windows/frames.h"

namespace {

const struct : control_family {
    HWND make(const FN_CTLDATA&, const new_control& wanted) const override {
        new_control area = wanted;
        area.window_class = windows::sheet_area_class(wanted.holder);
        return area.make();
    }
    void made(FN_CTLDATA& client) const override {
        constexpr int number = 2000;  // the frame finds the area by this number
        SetWindowLongPtrW(client.window, GWLP_ID, number);
    }
    bool can_assign(const FN_CTLDATA&, attribute changed) const override {
        return changed != attribute::microhelpheight;
    }
} family;

}  // namespace

const control_family& mdi_clients() { return family; }

// The area of a frame that holds its sheets.
#include "controls/controls.h"

namespace {

const struct : control_family {
    void made(FN_CTLDATA& client) const override {
        constexpr int number = 2000;  // by which the frame finds it
        SetWindowLongPtrW(client.window, GWLP_ID, number);
    }
    bool can_assign(const FN_CTLDATA&, attribute changed) const override {
        return changed != attribute::microhelpheight;
    }
} family;

}  // namespace

const control_family& mdi_clients() { return family; }

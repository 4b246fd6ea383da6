// Methods of progress bars and track bars. The attributes get the position as the control has limited it.
#include "gui/controls/ranges.h"

#include "controls/controls.h"
#include "method.h"

using namespace ctlmethods;

namespace {

bool set_range(FN_CTLDATA& bar, std::int32_t least, std::int32_t most) {
    const visible_fields fields(bar);
    fields.set(attribute::minimum, least);
    fields.set(attribute::maximum, most);
    bar.family.assigned(bar, attribute::maximum);
    return true;
}

bool move(FN_CTLDATA& record, std::uint32_t message, std::int32_t by) {
    const kept_control bar(&record);
    send(record.window, message, by);
    const std::int32_t position = bar ? gui::progress::position(record.window) : 0;
    if (bar && record.object) visible_fields(record).set(attribute::position, position);
    return true;
}

bool offset_position(FN_CTLDATA& bar, std::int32_t by) { return move(bar, PBM_DELTAPOS, by); }
bool step(FN_CTLDATA& bar) { return move(bar, PBM_STEPIT, 0); }

bool set_selection(HWND bar, std::int32_t start, std::int32_t end) {
    gui::track_bar::set_selection(bar, start, end);
    return true;
}

}  // namespace

OV_METHOD(fnPRSetRange, success, set_range)
OV_METHOD(fnPROffsetPos, success, offset_position)
OV_METHOD(fnPRStepIt, success, step)
OV_METHOD(fnTRSetSelectionRange, success, set_selection)

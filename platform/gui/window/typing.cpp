#include "gui/typing.h"

#include "gui/control.h"
#include "gui/window/parts.h"

namespace gui {

namespace {

// A sheet counts as a window.
HWND window_around(HWND control) {
    HWND around = control;
    while (!(style_of(around).extended_style & WS_EX_MDICHILD) && GetAncestor(around, GA_PARENT))
        around = GetAncestor(around, GA_PARENT);
    return around;
}

}  // namespace

void take_typed() {
    for (HWND each = GetFocus(); each; each = GetParent(each))
        if (auto* const field = control_of<typed_field>(each))
            return keep_control(each, [field] { field->take_typed(); });
}

bool has_gone_on(HWND from) {
    const HWND now = GetFocus();
    return now && !lies_in(from, now) && window_around(now) == window_around(from);
}

}  // namespace gui

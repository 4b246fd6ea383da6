// Areas in which scripts open and close user objects while the program runs.
#include "draw/painter.h"
#include "gui/theme/theme.h"
#include "gui/windowclass.h"
#include "innercontrols.h"

namespace {

LRESULT area_procedure(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam) {
    if (message != WM_PAINT) return DefWindowProcW(window, message, wparam, lparam);
    const gui::painting on(window);
    (*on).fill((*on).clipped(), gui::theme::colours().window);
    return 0;
}

const struct : control_family {
    std::optional<LRESULT> take(FN_CTLDATA& area, std::uint32_t message, WPARAM wparam,
                                LPARAM lparam) const override {
        return hand_on(area, message, wparam, lparam);
    }
} family;

}  // namespace

const control_family& dynamic_tabs() {
    static const bool is_known = gui::register_kind(u"dynamictab", area_procedure);
    static_cast<void>(is_known);
    return family;
}

// Operations that fill a document's fields from rows.
#include "control.h"

using namespace rich_text;

namespace {

std::int32_t go_on(HWND window, std::int32_t by) {
    // The true marks the number as a step from the present row. RTC_ScrollToRow leaves it out and
    // passes a row.
    return with(window, [&](rich_control& control) { return control.letters().go_to_row(by, true); });
}

}  // namespace

std::int32_t RTC_GTShareData(HWND window, rows* shared) {
    return with(window, [&](rich_control& control) {
        // shared_from_this turns the raw pointer into a further owner. The rows must therefore
        // already belong to a shared_ptr, or it throws. Null hands over an empty pointer.
        control.letters().share(shared ? shared->shared_from_this() : nullptr);
    });
}

std::int32_t RTC_ScrollToRow(HWND window, std::int32_t row) {
    return with(window, [&](rich_control& control) { return control.letters().go_to_row(row); });
}
std::int32_t RTC_ScrollNextRow(HWND window) { return go_on(window, 1); }
std::int32_t RTC_ScrollPriorRow(HWND window) { return go_on(window, -1); }

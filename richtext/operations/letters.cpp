// Rows for the fields of a document.
#include "control.h"

using namespace rich_text;

std::int32_t RTC_GTShareData(HWND window, rows* shared) {
    return with(window, [&](rich_control& control) {
        control.letters().share(shared ? shared->shared_from_this() : nullptr);
        return answer::done;
    });
}

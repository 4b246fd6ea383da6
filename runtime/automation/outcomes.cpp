/*
 * Finds the text for an outcome and shows it in a message box with the number and the detail taken
 * out of a status. The sign of the status decides between the wording for a failure and for
 * information.
 */
#include "automation/outcomes.h"

#include "gui/dialogs.h"
#include "objmgr/serverhost.h"
#include "objmgr/session.h"
#include "olethreads.h"
#include "shr/format.h"
#include "win/module.h"

namespace automation {

std::u16string_view text_of(outcome number) {
    const auto code = static_cast<std::int32_t>(number);
    constexpr std::int32_t first_of_calls = -5000;
    // Opposite numbers share a text: 5 and -5 both give 6005. From -5000 downwards the base is
    // 5000, so -5001 gives 10,001.
    const std::int32_t text = code > 0 ? 6000 + code : code > first_of_calls ? 6000 - code : 5000 - code;
    return code ? win::find_string(static_cast<std::uint32_t>(text)) : std::u16string_view();
}

}  // namespace automation

// Shows a message for the status, unless its number is beyond 6000: those are for callers alone.
std::uint32_t OVROI_ErrorMessage(HWND owner, std::uint32_t status) {
    using namespace automation;
    constexpr std::int32_t last_shown = 6000;
    constexpr std::uint32_t information = 8021, failure = 8022;
    const bool has_failed = static_cast<std::int32_t>(status) < 0;
    const auto [number, detail] = take_apart(status);
    const auto code = static_cast<std::int32_t>(number);
    if (status && std::abs(code) <= last_shown && !rt_in_server_component(rt_get_current_this())) {
        const std::u16string format(win::find_string(has_failed ? failure : information));
        const std::u16string told(text_of(number));
        gui::ask(owner, shr::format(format.c_str(), -code, told.c_str(), std::int32_t{detail}),
                 u"OV Remote Object", MB_OK);
    }
    // Tells whether the status is a failure, even when no message was shown, as in a server
    // component.
    return has_failed;
}

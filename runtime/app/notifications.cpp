// Handles the notifications that controls send to their window or user object.
#include "app/app.h"
#include "controls/controls.h"
#include "dragging.h"
#include "extension/visualextensions.h"
#include "gui/typing.h"
#include "menus/menus.h"
#include "records/toldmessage.h"

namespace {

struct notification {
    HWND sender = nullptr;
    std::int32_t code = 0;
};

// Reads the sender and the code, as the class texts (runtime/classes/*.txt) have it. Codes of an NMHDR are
// below 0.
notification read(std::uint32_t message, WPARAM wparam, LPARAM lparam) {
    if (message == WM_NOTIFY) {
        NMHDR header{};
        app::read_memory(lparam, &header, sizeof header);
        return {header.hwndFrom, header.code};
    }
    const auto sender = reinterpret_cast<HWND>(lparam);
    return {sender, static_cast<std::int16_t>(message == WM_COMMAND ? wparam >> 16 : wparam)};
}

// Returns the event of a code. Extensions decide for their controls, except for the codes of dragging.
std::uint16_t event_of(const FN_CTLDATA& sender, std::int32_t code, HWND told, std::uint32_t message,
                       WPARAM wparam, LPARAM lparam) {
    const control_kind& kind = *sender.its_class.kind;
    void* extension = extension::visual_part_of(sender.object);
    if (!extension || code == kind.drag_enter || code == kind.drag_within || code == kind.drag_leave ||
        code == kind.drag_drop)
        return kind.event_of_code(code);
    return static_cast<std::uint16_t>(ObHvppGetEventID(extension, told, message, wparam, lparam));
}

}  // namespace

LRESULT app::route_notification(HWND window, std::uint32_t message, WPARAM wparam, LPARAM lparam) {
    const notification told = read(message, wparam, lparam);
    const kept_control sender(app::record_of(told.sender));
    if (!sender || sender->as_window) return toolbars::take_notification(told.sender, told.code, wparam);
    if (!sender->its_class.kind) return 0;
    std::uint16_t event = event_of(*sender, told.code, window, message, wparam, lparam);
    if (!sender) return 0;
    event = sender->family.tells(*sender, told.code, event, lparam);
    // Clicking a text or picture doesn't move the focus, so the text being typed is taken here.
    if (sender && event == ovm_bnclicked) gui::take_typed();
    if (!sender || event == no_event) return 0;
    event_result result;
    {
        const app::told_message about(sender->session, wparam, lparam);
        const app::message_answer answer(about);
        result = app::fire(sender->session, sender->object, wparam, lparam, event);
    }
    if (sender) sender->family.has_told(*sender, told.code, event, lparam, result);
    app::begin_told_drag(sender, told.code, lparam);
    return result.answer;
}

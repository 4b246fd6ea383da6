#include "hyperlinks.h"

#include "controls/controls.h"
#include "gui/accessible.h"
#include "objmgr/context.h"
#include "shr/process.h"
#include "windows/windows.h"

void tell_address(FN_CTLDATA& link, std::uint32_t message, WPARAM wparam) {
    if (gui::accessible* const what = message == WM_GETOBJECT ? gui::asked_by(wparam) : nullptr)
        what->role = gui::accessible_role::link;
    const bool ends = message == WM_MOUSELEAVE || message == WM_DESTROY;
    if (!ends && message != WM_MOUSEMOVE) return;
    const std::u16string address = visible_fields(link).text(attribute::hyperlinkaddress);
    ends ? windows::clear_help_line(link.window, address) : windows::set_help_line(link.window, address);
}

void open_address(FN_CTLDATA& link) {
    if (link.session->service_flags & service_withholds_internet) return;
    const std::u16string address = visible_fields(link).text(attribute::hyperlinkaddress);
    // If this fails, the desktop has shown an error.
    if (!address.empty()) static_cast<void>(shr_open_hyperlink(address));
}

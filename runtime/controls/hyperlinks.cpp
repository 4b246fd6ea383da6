#include "hyperlinks.h"

#include "context.h"
#include "controls.h"
#include "shr/process.h"
#include "windows.h"

void tell_address(FN_CTLDATA& link, std::uint32_t message) {
    if (message == WM_MOUSEMOVE)
        FN_WndSetMicroHelp(link.window, visible_fields(link).text(attribute::hyperlinkaddress));
    if (message == WM_MOUSELEAVE || message == WM_DESTROY) FN_WndSetMicroHelp(link.window, {});
}

void open_address(FN_CTLDATA& link) {
    if (link.session->service_flags & service_withholds_internet) return;
    const std::u16string address = visible_fields(link).text(attribute::hyperlinkaddress);
    // The desktop has told what went wrong, if anything has.
    if (!address.empty()) static_cast<void>(shr_open_hyperlink(address));
}

#include "answers.h"

#include "gridlets/gridlets.h"

std::uint32_t richtext::give(COB_THIS* session, answer what) {
    switch (what.type) {
        case type_long: return sysfunc::give_long(session, what.number);
        case type_int: return sysfunc::give_int(session, static_cast<std::int16_t>(what.number));
        case type_boolean: return sysfunc::give_boolean(session, what.number != 0);
        default:
            return sysfunc::give_plain(session, {static_cast<std::uint16_t>(what.number),
                                                 value_word::inline16 | value_flag::enumerated, what.type});
    }
}

HWND richtext::current_control(COB_THIS* session) {
    const FN_CTLDATA* const record = app::record_of(session, session->current_object);
    const HWND window = record ? record->window : nullptr;
    if (!window || FN_RTCGetProps(window)) return window;
    const auto gridlet = gridlets::find(session, session->current_object);
    const HWND letter = gridlet ? gridlet->letter() : nullptr;
    return letter ? letter : window;
}

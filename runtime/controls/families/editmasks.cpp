// Edit masks. A mask has buttons that step its value, or a calendar that drops down, or neither.
#include "gui/controls/masks/editmask.h"

#include "controls/taborder.h"
#include "edits.h"
#include "gui/controls/dates/calendar.h"
#include "gui/controls/edit/edit.h"
#include "windows/resources/resources.h"
#include "windows/windows.h"

namespace {

// Attached to a control when its mask is set. Changes before that aren't the user's, and fire no event.
struct has_mask {};

void set_buttons(FN_CTLDATA& mask) {
    const visible_fields fields(mask);
    const bool steps = fields.is_true(attribute::spin), drops = fields.is_true(attribute::dropdowncalendar);
    gui::edit_mask::set_steps(mask.window,
                              steps ? std::optional(fields.real(attribute::increment)) : std::nullopt);
    if (!drops) return gui::edit_mask::set_calendar(mask.window, std::nullopt);
    constexpr std::pair<attribute, int> colours[] = {{attribute::calendarcolor1, gui::MCSC_TEXT},
                                                     {attribute::calendarcolor2, gui::MCSC_TITLETEXT},
                                                     {attribute::calendarcolor3, gui::MCSC_TRAILINGTEXT},
                                                     {attribute::calendarcolor4, gui::MCSC_MONTHBK},
                                                     {attribute::calendarcolor5, gui::MCSC_TITLEBK}};
    gui::edit_mask::calendar_colours wanted;
    for (const auto& [name, which] : colours)
        wanted[static_cast<std::size_t>(which)] = colour_of_script(fields.number(name)).number();
    gui::edit_mask::set_calendar(mask.window, wanted);
}

const struct : edit_family {
    void made(FN_CTLDATA& mask) const override {
        const kept_control kept(&mask);
        const visible_fields fields(mask);
        if (fields.is_true(attribute::spin)) fields.set(attribute::dropdowncalendar, 0);
        gui::edit_mask::set_mask(mask.window,
                                 static_cast<gui::mask_kind>(fields.number(attribute::maskdatatype)),
                                 fields.text(attribute::mask));
        if (kept) mask.attached.get<has_mask>();
        if (kept) set_buttons(mask);
        if (kept) edit_family::made(mask);
    }

    void assigned(FN_CTLDATA& mask, attribute changed) const override {
        const kept_control kept(&mask);
        const visible_fields fields(mask);
        if (changed == attribute::maskdatatype || changed == attribute::mask) return made(mask);
        if (changed == attribute::text) SendMessageW(mask.window, EM_SETMODIFY, 1, 0);
        // Buttons and calendar exclude each other: setting one attribute resets the other.
        if (changed == attribute::spin && fields.is_true(changed)) fields.set(attribute::dropdowncalendar, 0);
        if (changed == attribute::dropdowncalendar && fields.is_true(changed)) fields.set(attribute::spin, 0);
        if (kept) set_buttons(mask);
        if (kept) edit_family::assigned(mask, changed);
    }

    // An edit mask has one line, which always scrolls by itself.
    bool can_assign(const FN_CTLDATA&, attribute changed) const override {
        return changed != attribute::hscrollbar && changed != attribute::vscrollbar &&
               changed != attribute::automatichorizontalscrolling &&
               changed != attribute::automaticverticalscrolling;
    }

    std::uint16_t tells(FN_CTLDATA& mask, std::int32_t code, std::uint16_t event,
                        LPARAM lparam) const override {
        const kept_control kept(&mask);
        if (code == gui::EN_MASKFULL && visible_fields(mask).is_true(attribute::masksetting))
            controls::go_on_from(kept, false);
        if (!kept) return no_event;
        event = edit_family::tells(mask, code, event, lparam);
        return kept && mask.attached.find<has_mask>() ? event : no_event;
    }
} family;

}  // namespace

const control_family& edit_masks() { return family; }

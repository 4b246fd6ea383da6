#include "windows/controlhelp.h"

#include "app/sessionwindows.h"
#include "controls/controls.h"
#include "gui/notes.h"
#include "shr/help.h"
#include "shr/text.h"

bool FN_ShowControlHelp(COB_THIS* session, OB_OBJECT* control, const char16_t* file, std::int32_t context) {
    const FN_CTLDATA* const record = FN_CtlDataFromObInst(session, control);
    if (!record || !windows_of(session) || !FN_CtlDataFromHwnd(windows_of(session)->active)) return false;
    const auto topic = static_cast<std::uint32_t>(context);
    std::u16string name(file);
    shr_text_lower(name.data());
    if (name.size() > 4 && name.ends_with(u".hlp"))
        return WinHelpW(record->window, file, HELP_CONTEXT, topic);
    // A page within a help file stands behind its name.
    const std::size_t page = name.find(u"::/");
    const std::u16string_view help_file = std::u16string_view(name).substr(0, page);
    if (help_file.ends_with(u".chm"))
        return HtmlHelpW(record->window, std::u16string(file, help_file.size()).c_str(), HH_HELP_CONTEXT,
                         topic);
    if (page != name.npos || !IsWindowVisible(record->window)) return false;
    gui::show_note(record->window, file);
    return true;
}

// Shows help for a control, in a window beside it.
#include "controls/controls.h"
#include "gui/notes.h"
#include "objmgr/sessionwindows.h"
#include "shr/help.h"
#include "shr/text.h"
#include "sysfunc/arguments.h"

namespace {

bool show_help(COB_THIS* session, OB_OBJECT* control, const char16_t* file, std::int32_t context) {
    const FN_CTLDATA* const record = app::record_of(session, control);
    if (!record || !windows_of(session) || !app::record_of(windows_of(session)->active)) return false;
    const auto topic = static_cast<std::uint32_t>(context);
    std::u16string name(file);
    shr_text_lower(name.data());
    if (name.size() > 4 && name.ends_with(u".hlp"))
        return WinHelpW(record->window, file, HELP_CONTEXT, topic);
    // The file's name may be followed by a page in it.
    const std::size_t page = name.find(u"::/");
    const std::u16string_view help_file = std::u16string_view(name).substr(0, page);
    if (help_file.ends_with(u".chm"))
        return HtmlHelpW(record->window, std::u16string(file, help_file.size()).c_str(), HH_HELP_CONTEXT,
                         topic);
    if (page != name.npos || !IsWindowVisible(record->window)) return false;
    gui::show_note(record->window, file);
    return true;
}

}  // namespace

OV_EXPORT std::uint32_t fnShowPopupHelp(COB_THIS* session, std::uint32_t count) {
    using namespace sysfunc;
    constexpr std::int16_t shown = 1, not_shown = -1;
    if (is_refused(session, u"ShowPopupHelp")) return 0;
    arguments given(session, count);
    std::u16string_view file = given.text();
    OB_OBJECT* control = given.object();
    std::int32_t context = given.long_number();
    if (given.has_null()) return give_null(session, type_int);
    bool is_shown = control && show_help(session, control, file.data(), context);
    return give_int(session, is_shown ? shown : not_shown);
}

// Help for the user, and the bell.
#include "shr/help.h"

#include "objmgr/sessionwindows.h"
#include "sysfunc/arguments.h"
#include "systemtypes/enumerations.h"

using namespace sysfunc;

namespace {

using command_item = system_type::helpcommand::item;

constexpr std::int16_t shown = 1, not_shown = -1;

// `topic` is a number for a context and a text for a keyword; all other commands take none.
bool show_help(COB_THIS* session, const char16_t* file, std::int16_t command, const value_record* topic) {
    HWND owner = windows_of(session) ? windows_of(session)->active : nullptr;
    bool is_html = shr::is_html_help(file);
    if (command == command_item::helpcontext) {
        if (!topic || !is_number(*topic)) return false;
        std::uint32_t context = ot_get_ulong_value(session, topic);
        return is_html ? HtmlHelpW(owner, file, HH_HELP_CONTEXT, context)
                       : WinHelpW(owner, file, HELP_CONTEXT, context);
    }
    if (command == command_item::helpkeyword) {
        if (!topic || topic->type != type_string) return false;
        const char16_t* keyword = ot_get_string_value(session, topic);
        HH_AKLINK link{keyword ? keyword : u""};
        return is_html
                   ? HtmlHelpW(owner, file, HH_KEYWORD_LOOKUP, reinterpret_cast<std::uintptr_t>(&link))
                   : WinHelpW(owner, file, HELP_PARTIALKEY, reinterpret_cast<std::uintptr_t>(link.keywords));
    }
    if (topic) return false;
    if (is_html) return HtmlHelpW(owner, file, HH_DISPLAY_TOPIC, 0);
    return WinHelpW(owner, file, command == command_item::helpfinder ? HELP_FINDER : HELP_CONTENTS, 0);
}

}  // namespace

OV_EXPORT std::uint32_t fnBeep(COB_THIS* session, std::uint32_t count) {
    constexpr std::int16_t most = 10;
    arguments given(session, count);
    for (int left = std::min(given.int_number(), most); left > 0; --left) MessageBeep(0);
    return give_number<type_int>(session, 1, given.has_null());
}

OV_EXPORT std::uint32_t fnShowHelp(COB_THIS* session, std::uint32_t count) {
    if (is_refused(session, u"ShowHelp")) return 0;
    arguments given(session, count);
    std::u16string_view file = given.text();
    std::int16_t command = given.enumerated();
    const value_record* topic = given.has_more() ? given.value() : nullptr;
    if (given.has_null()) return give_null(session, type_int);
    return give_int(session, show_help(session, file.data(), command, topic) ? shown : not_shown);
}

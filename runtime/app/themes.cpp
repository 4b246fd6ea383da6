// Finds and applies a program's theme.
#include "app/app.h"
#include "controls/controls.h"
#include "gui/theme/themefile.h"
#include "objmgr/sessionwindows.h"
#include "shr/profile.h"
#include "sysfunc/arguments.h"
#include "sysfunc/programfiles.h"
#include "systemtypes/base.h"
#include "windows/resources/resources.h"
#include "windows/windows.h"

using namespace sysfunc;

namespace {

constexpr std::u16string_view built_in = u"windows classic style";

bool apply(COB_THIS* session, const std::u16string& name) {
    if (name.empty() || name.ends_with(u'/') || name.ends_with(u'\\')) return false;
    if (is_built_in_theme(name)) {
        gui::theme::apply(nullptr);
        return true;
    }
    const std::u16string path = find_theme(session, name).value_or(theme_file(name));
    const std::string bytes = windows::find_bytes(session, path);
    const auto read = gui::theme::theme_file::read(bytes, path.substr(0, path.find_last_of(u"/\\")));
    if (!read) return false;
    gui::theme::apply(read);
    return true;
}

// A setting of the user takes precedence over the application's attribute.
std::u16string name_for(COB_THIS* session) {
    char16_t wanted[260];
    if (shr_profile_get_string(u"Themes", u"ThemeStyleName", u"", wanted, std::size(wanted))) return wanted;
    if (!session->appl_object) return {};
    const std::u16string own = app::text_of_application(session, system_type::application::field::themename);
    return own.empty() ? std::u16string(built_in) : own;
}

struct taken_theme {
    std::optional<std::shared_ptr<const gui::theme::theme_file>> theme;  // empty: not looked up yet
};

}  // namespace

void app::take_theme(COB_THIS* session) {
    const std::u16string name = name_for(session);
    // The default theme isn't applied, since another program of the process may have a theme of its own.
    if (name != built_in) apply(session, name);
}

void app::theme_changed(COB_THIS* session) {
    session_windows& windows = *windows_of(session);
    auto& taken = windows.attached.get<taken_theme>().theme;
    const auto now = gui::theme::current();
    if (std::exchange(taken, now) == now) return;  // each window gets WM_THEMECHANGED, but once is enough
    std::vector<kept_control> all;
    windows.controls.for_each([&](FN_CTLDATA& each) {
        if (each.as_window) all.emplace_back(&each);
    });
    for (const kept_control& each : all)
        if (each) controls::take_colours(*each);
}

void fnGetThemeType(COB_THIS* session, char16_t* name, char16_t* folder) {
    constexpr std::size_t room = 260;
    if (!name || !folder) return;
    name[name_for(session).copy(name, room - 1)] = 0;
    *folder = 0;
}

OV_EXPORT std::uint32_t fnApplyTheme(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const std::u16string name(given.text());
    if (given.has_null()) return give_null(session, type_int);
    return give_success(session, apply(session, name));
}

// Returns the name of the theme's folder, or its path when the argument isn't 0.
OV_EXPORT std::uint32_t fnGetTheme(COB_THIS* session, std::uint32_t count) {
    arguments given(session, count);
    const bool wants_path = given.has_more() && given.int_number();
    if (given.has_null()) return give_null(session, type_string);
    const auto now = gui::theme::current();
    const std::u16string_view folder = now ? std::u16string_view(now->folder()) : std::u16string_view();
    const std::size_t name = wants_path ? 0 : folder.find_last_of(u"/\\") + 1;
    return give_text(session, folder.substr(name));
}

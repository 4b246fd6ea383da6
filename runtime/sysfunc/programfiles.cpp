#include "sysfunc/programfiles.h"

#include "objmgr/librarylist.h"
#include "objmgr/loader.h"
#include "objmgr/rtdata.h"
#include "shr/text.h"
#include "win/module.h"
#include "win/path.h"

std::u16string sysfunc::program_file(COB_THIS* session) {
    if (HMODULE host = FN_GetExeInstance(session)) return win::module_path(host);
    const char16_t* library = session->default_appl_file;
    return library && !shr_text_same_name(library, runtime_library_name) ? library : u"";
}

// Returns the first library of the list that isn't the runtime's own. Its folder is searched for programs
// without an application, such as classes that run in another program.
static std::u16string first_library(COB_THIS* session) {
    for (const std::u16string& each : objmgr::libraries_of(session))
        if (!shr::same_name(each, runtime_library_name)) return each;
    return {};
}

// The library "x.ovl" lies beside the folder "x" with its sources.
std::optional<std::u16string> sysfunc::find_file(COB_THIS* session, std::u16string_view name) {
    std::u16string file = program_file(session);
    if (file.empty()) file = first_library(session);
    const std::size_t slash = file.find_last_of(u"/\\");
    if (slash == file.npos) return SearchPathW(name, {});
    const std::u16string folders[] = {file.substr(0, std::max(file.rfind(u'.'), slash + 1)),
                                      file.substr(0, slash)};
    return SearchPathW(name, folders);
}

bool sysfunc::is_built_in_theme(std::u16string_view name) {
    return name == u"windows classic style" || name == u"Do Not Use Themes";
}

static bool is_path(const std::u16string& name) { return name.find_first_of(u"/\\") != name.npos; }

std::u16string sysfunc::theme_file(const std::u16string& name) {
    return (is_path(name) ? u"" : u"theme190/") + name + u"/theme.json";
}

std::optional<std::u16string> sysfunc::find_theme(COB_THIS* session, const std::u16string& name) {
    const std::u16string file = theme_file(name);
    if (const auto found = find_file(session, file); found || is_path(name)) return found;
    const std::u16string runtime = win::module_path(nullptr);
    return SearchPathW(file, std::vector{runtime.substr(0, runtime.find_last_of(u"/\\"))});
}

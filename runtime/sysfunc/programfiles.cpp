#include "sysfunc/programfiles.h"

#include "app/app.h"
#include "objmgr/loader.h"
#include "shr/text.h"
#include "win/module.h"
#include "win/path.h"

std::u16string sysfunc::program_file(COB_THIS* session) {
    if (HMODULE host = FN_GetExeInstance(session)) return win::module_path(host);
    const char16_t* library = session->default_appl_file;
    return library && !shr_text_same_name(library, runtime_library_name) ? library : u"";
}

// What is made of the sources in a folder "x" is "x.ovl" beside it.
std::optional<std::u16string> sysfunc::find_file(COB_THIS* session, std::u16string_view name) {
    const std::u16string file = program_file(session);
    const std::size_t slash = file.find_last_of(u"/\\");
    if (slash == file.npos) return SearchPathW(name, {});
    const std::u16string folders[] = {file.substr(0, std::max(file.rfind(u'.'), slash + 1)),
                                      file.substr(0, slash)};
    return SearchPathW(name, folders);
}

#include "programfiles.h"

#include <vector>

#include "app.h"
#include "loader.h"
#include "rtdata.h"
#include "shr/text.h"
#include "win/module.h"
#include "win/path.h"

std::u16string sysfunc::program_file(COB_THIS* session) {
    if (HMODULE host = FN_GetExeInstance(session)) return win::module_path(host);
    const char16_t* library = session->default_appl_file;
    return library && !shr_text_same_name(library, runtime_library_name) ? library : u"";
}

std::optional<std::u16string> sysfunc::find_file(COB_THIS* session, std::u16string_view name) {
    std::vector<std::u16string> folders;
    if (session->rtdata && session->rtdata->source_folder) folders = {session->rtdata->source_folder};
    const std::u16string file = program_file(session);
    if (const std::size_t end = file.find_last_of(u"/\\"); end != file.npos)
        folders.push_back(file.substr(0, end));
    return SearchPathW(name, folders);
}

// Starts an executable. Its groups get the ids that they were written with, so no reference is searched for.
#include "builds/builds.h"
#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "objmgr/classes.h"
#include "objmgr/libraryfiles.h"
#include "objmgr/librarylist.h"
#include "objmgr/loader.h"
#include "objmgr/names.h"
#include "programentry.h"
#include "win/path.h"

using builds::program_entry;

namespace {

// Reads the text that tells how the program is put together. ob_is_executable takes an empty text
// to mean that the library is no executable.
std::u16string stored_program_entry(const char16_t* executable) {
    return libraries::text_of(libraries::open(executable, SHR_LIB_READ).get(), builds::program_entry_name);
}

// Sets the session's libraries. Separate ones are named without a folder, and mostly beside the executable.
void set_libraries(COB_THIS* session, const std::u16string& executable,
                   const std::vector<std::u16string>& others) {
    // Keeps the final slash: "/opt/app/run" gives "/opt/app/". Without a slash, rfind returns
    // npos, and npos + 1 wraps to 0, so the folder is empty.
    const std::u16string folder = executable.substr(0, executable.rfind(u'/') + 1);
    // The executable goes first in the list, ahead of the separate libraries.
    std::vector<std::u16string> paths{executable};
    for (const std::u16string& each : others)
        paths.push_back(win::is_plain_file(folder + each) ? folder + each : each);
    // These pointers refer to the strings in paths, so paths must be complete before the loop and
    // outlive the call.
    std::vector<const char16_t*> names;
    for (const std::u16string& each : paths) names.push_back(each.c_str());
    ob_set_liblist(session, names.data(), static_cast<std::uint32_t>(names.size()), 0);
}

bool load_groups(COB_THIS* session, const std::vector<std::u16string>& groups) {
    std::u16string names;
    // Packs the names one after another, each with its own terminating zero: "a" and "b" become a,
    // 0, b, 0, passed with a count of 2.
    for (const std::u16string& each : groups) names.append(each).push_back(0);
    if (!groups.empty() && session->group_loader->loadGroupTable(
                               session, names.c_str(), static_cast<std::uint32_t>(groups.size())) < 0)
        return false;
    // The runtime's own types are opened even when the program lists no groups.
    return ob_open_typedef_group(session, runtime_library_name, typedef_entry_name, 0) != 0;
}

ob_class_hndl find_application(COB_THIS* session, const std::u16string& entry) {
    const std::u16string name(objmgr::name_part(entry));
    const char16_t* library = ob_grp_srch_in_appl(session, entry.c_str());
    ob_group* group =
        library ? ob_load_group_by_lib_entry(session, library, entry.c_str(), lock_none, 0) : nullptr;
    if (!group) return no_class_handle;
    // Reached after the group has loaded, so a failure leaves the session's default application
    // alone.
    ob_set_default_appl(session, library, name.c_str());
    return ob_class_reference(session, group->id, name.c_str());
}

}  // namespace

bool ob_is_executable(const char16_t* library) { return !stored_program_entry(library).empty(); }

ob_class_hndl ob_init_executable(COB_THIS* session, const char16_t* executable) {
    const program_entry entry = program_entry::read(stored_program_entry(executable));
    if (entry.application.empty()) return no_class_handle;
    if (!entry.allows_traces) session->run_flags |= run_without_traces;
    // The library list must be set before groups are loaded, since the application's entry is
    // searched for through the session.
    set_libraries(session, executable, entry.libraries);
    if (!load_groups(session, entry.groups)) {
        rt_error(session, error::no_system_classes);
        return no_class_handle;
    }
    const ob_class_hndl application = find_application(session, entry.application);
    if (class_of(application) != no_class) return application;
    // The status left in the session tells an application that is too old from one that can't be
    // found or loaded.
    if (session->last_status == group_too_old)
        rt_formatted_error(session, error::out_of_date, entry.application.c_str());
    else
        rt_error(session, error::no_application);
    return no_class_handle;
}

// Builds executables: a copy of the launcher `ovprogram`, which contains the whole runtime, followed by a
// library of all that the application needs.
//
// The linker follows the references from the application to all groups, and resolves them to group ids. The
// groups are stored with these ids, which the program entry gives them again when the program starts.
#include <algorithm>

#include "devtools/machinecode.h"
#include "engine/errornumbers.h"
#include "objmgr/elements.h"
#include "objmgr/libraryfiles.h"
#include "objmgr/librarylist.h"
#include "objmgr/names.h"
#include "programentry.h"
#include "project.h"
#include "win/module.h"

namespace {

using objmgr::elements;

// Starts with a separator because it is appended directly to the runtime folder.
constexpr char16_t launcher_name[] = u"/ovprogram";

// Lives for one build. The project is constructed before the output and so outlives it; the
// request is only referenced and must outlive both.
class executable_build {
  public:
    executable_build(COB_THIS* session, OB_BUILD_REQUEST& request)
        : session_(session), request_(request), project_(session, request), output_(request.output) {}

    // Links, collects, writes and finishes, in that order, and reports a different error for
    // linking, resources and writing. Collecting must come before writing, since it determines the
    // groups and resources to write.
    bool run(shr_list* objects) {
        // If the output can't be made, nothing is linked. After the first object that fails, the
        // others are skipped as well.
        bool is_linked = output_ && project_.link_application();
        for (const OB_BUILD_OBJECT* each : elements<OB_BUILD_OBJECT>(objects))
            is_linked = is_linked && project_.link(*each);
        if (!is_linked) return fail(error::build_failed);
        if (!project_.collect_resources()) return fail(error::resources_not_resolved);
        if (!write()) return fail(error::objects_not_written);
        // `fail` returns false, so the right-hand side only adds the error report and the result
        // stays false.
        return output_.finish((win::runtime_folder() + launcher_name).c_str()) || fail(error::build_failed);
    }

  private:
    // Returns false so that callers can report and leave in one statement.
    bool fail(std::uint32_t message) {
        ob_report_link_error(session_, message, nullptr);
        return false;
    }

    bool write() {
        builds::trace_step(session_, "%ld 'Before writing out all groups'\n");
        const libraries::open_library to = libraries::open(output_.name(), SHR_LIB_READ_WRITE);
        // The entry functions used below take no library argument, so the target is set in the
        // session. It is reset before `to` goes out of scope, which would otherwise leave a
        // dangling pointer.
        session_->entry->library = to.get();
        const bool is_written =
            to && write_program_entry() && write_groups() && project_.resources().write(to.get());
        session_->entry->library = nullptr;
        builds::trace_step(session_, "%ld 'After writing out all groups'\n");
        return is_written;
    }

    bool write_program_entry() {
        builds::program_entry entry;
        entry.allows_traces = !(session_->run_flags & run_without_traces);
        entry.application = session_->default_appl_name;
        for (const OB_BUILD_LIBRARY* each : elements<OB_BUILD_LIBRARY>(request_.libraries)) {
            // For "libs\tools.x" the last separator is at 4, so the file part starts at 5. Without
            // a separator, `npos + 1` wraps to 0 and the whole path is kept.
            const std::u16string_view path = each->path, file = path.substr(path.find_last_of(u"/\\") + 1);
            if (each->is_separate)
                entry.libraries.push_back(std::u16string(objmgr::name_part(file)) + u".ovd");
        }
        // Takes every named slot of the table, not just the groups of the project, so that
        // positions in the list match the ids used in the linked code.
        for (std::uint32_t id = 0; id < session_->group_table_size; ++id)
            if (const char16_t* name = session_->group_table[id].entry_name) {
                // Fills the gap before this id with empty names. For names at ids 2 and 5, the
                // list grows to 2, 3, 5 and then 6 elements, and 0, 1, 3 and 4 stay empty. As ids
                // ascend, this never cuts anything off.
                entry.groups.resize(id);
                entry.groups.push_back(name);
            }
        const std::u16string stored = entry.write();
        // These calls return 0 on success. The size is in bytes, twice the number of units.
        return ob_open_entry_for_write(session_, builds::program_entry_name, nullptr) == 0 &&
               ob_write(session_, stored.data(),
                        static_cast<std::uint32_t>(stored.size() * sizeof(char16_t))) == 0 &&
               ob_close_entry(session_) == 0;
    }

    // Writes the groups, with the pictures that the development environment stores beside them.
    bool write_groups() {
        // Stops at the first group that fails, or when the progress callback asks to stop.
        return std::ranges::all_of(project_.groups(), [this](std::uint16_t id) {
            const std::u16string entry = session_->group_table[id].entry_name,
                                 library = session_->group_table[id].library->name;
            if (!builds::report(request_, build_adds_entry, entry.c_str(), library.c_str()) ||
                ob_write_group_entries(session_, nullptr, id, 0, nullptr) != 0)
                return false;
            ob_restore_group(session_, id);
            const libraries::open_library from = libraries::open(library.c_str(), SHR_LIB_READ);
            const std::u16string pictures = std::u16string(objmgr::name_part(entry)) + u".bin";
            const std::int32_t copied =
                from ? shr_lib_entry_copy(from.get(), session_->entry->library, pictures.c_str())
                     : std::int32_t{SHR_LIB_FAILED};
            // A group without pictures is normal, so a missing entry counts as success. A library
            // that can't be opened doesn't.
            return copied == SHR_LIB_OK || copied == SHR_LIB_NO_ENTRY;
        });
    }

    COB_THIS* session_;
    OB_BUILD_REQUEST& request_;
    builds::project project_;
    libraries::new_library output_;
};

// Shared by both entry points. Returns false without a trace or report if the session, the request
// or the output name is missing.
bool make_executable(COB_THIS* session, OB_BUILD_REQUEST* request, shr_list* objects) {
    if (!session || !request || !request->output) return false;
    builds::trace_step(session, "%ld 'Starting .exe generation'\n");
    builds::report(*request, build_begins, nullptr, nullptr);
    // The builder is a temporary, so its project has already restored the session when the next
    // line traces the end.
    const bool is_made = executable_build(session, *request).run(objects);
    builds::trace_step(session, "%ld 'Finished .exe generation'\n");
    return is_made;
}

}  // namespace

// Machine code is generated first, so that the link finds it. A null session or request skips this
// step and is then turned down by `make_executable`.
ob_flag ob_create_executable(COB_THIS* session, OB_BUILD_REQUEST* request, const void*, std::uint32_t) {
    if (session && request && request->machine_code && !ob_generate_machine_code(session, request)) return 0;
    return make_executable(session, request, nullptr);
}

// Links the given objects in addition to the default application, and doesn't generate machine
// code, whatever the request says.
ob_flag ob_create_launcher(COB_THIS* session, OB_BUILD_REQUEST* request, shr_list* objects) {
    return make_executable(session, request, objects);
}

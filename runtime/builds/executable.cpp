// Executables: a copy of the program launcher, which has the whole runtime in it, and behind it a library of
// all that the application needs.
//
// The linker walks from the application to every group that it reaches, and finds out where the groups lead.
// They are written with that, and the program entry gives each the same id again when the program starts.
#include <set>

#include "building.h"
#include "elements.h"
#include "errornumbers.h"
#include "libraryfiles.h"
#include "librarylist.h"
#include "loader.h"
#include "names.h"
#include "programentry.h"
#include "resources.h"
#include "systemtypes.h"
#include "win/module.h"

namespace {

using objmgr::elements;

constexpr char16_t launcher_name[] = u"/ovprogram";

// The session's mode, and what linking leaves in it.
class build_scope {
  public:
    build_scope(COB_THIS* session, const OB_BUILD_REQUEST& request)
        : session_(session), mode_(ob_set_mode(session, mode_build)), leftovers_(session) {
        session->linking->request = &request;
        session->linking->has_failed = 0;
        clear();
    }
    ~build_scope() {
        for (std::uint32_t id = 0; id < session_->group_table_size; ++id)
            shr_heap_free(session_->heap, std::exchange(session_->group_table[id].linker_symbols, nullptr));
        session_->linking->request = nullptr;
        ob_set_mode(session_, mode_);
        clear();
    }
    build_scope(const build_scope&) = delete;
    build_scope& operator=(const build_scope&) = delete;

  private:
    // Somebody may be working on groups that are locked.
    void clear() {
        ob_free_liblist_entry_lists(session_);
        ob_clear_unlocked_groups(session_);
        session_->group_loader->clearGroups(session_, true, no_index, true);
    }

    COB_THIS* session_;
    std::uint32_t mode_;
    builds::leftover_trace leftovers_;
};

class executable_build {
  public:
    executable_build(COB_THIS* session, OB_BUILD_REQUEST& request)
        : session_(session),
          request_(request),
          scope_(session, request),
          output_(request.output),
          resources_(session) {}

    bool run(shr_list* objects) {
        if (!output_) return fail(error::build_failed);
        ob_group* application = load(session_->default_appl_file, session_->default_appl_name);
        if (!application) return false;
        builds::trace_step(session_, "%ld 'Before doing link'\n");
        if (!ob_link_project(session_, application->id) || !link_objects(objects))
            return fail(error::build_failed);
        builds::trace_step(session_, "%ld 'Before resolving resources'\n");
        if (!collect_resources()) return fail(error::resources_not_resolved);
        builds::trace_step(session_, "%ld 'Before writing out all groups'\n");
        if (!write()) return fail(error::objects_not_written);
        builds::trace_step(session_, "%ld 'Finished .exe generation'\n");
        return output_.finish((win::runtime_folder() + launcher_name).c_str()) || fail(error::build_failed);
    }

  private:
    bool fail(std::uint32_t message) {
        ob_report_link_error(session_, message, nullptr);
        return false;
    }

    ob_group* load(const char16_t* library, const char16_t* entry) {
        return library && entry ? ob_load_group_by_lib_entry(session_, library, entry, lock_none, 0)
                                : nullptr;
    }

    // What nothing but a text names. References that lead nowhere are left as the application's are.
    bool link_objects(shr_list* objects) {
        session_->linking->is_active = 1;
        bool is_linked = true;
        for (const OB_BUILD_OBJECT* each : elements<OB_BUILD_OBJECT>(objects)) {
            if (each->kind == system_type::gridlet::id) {
                is_linked = resources_.add_gridlet(each->name, nullptr) && is_linked;
                continue;
            }
            const shr::heap_owner entry(session_->heap,
                                        ob_get_qualified_name(session_, each->name, each->kind));
            if (ob_group* group = load(each->library, entry.get()))
                is_linked = is_linked && ob_link_group(session_, group) == 1;
        }
        session_->linking->is_active = 0;
        return is_linked;
    }

    // Calls for each group that goes into the executable.
    template <typename Visit>
    bool for_each_group(Visit visit) {
        for (std::uint32_t id = typedef_group_id + 1; id < session_->group_table_size; ++id) {
            const ob_group_slot& slot = session_->group_table[id];
            if (slot.link_mark && !slot.library_flag && slot.library &&
                slot.library->kind != library_runtime && !visit(static_cast<std::uint16_t>(id)))
                return false;
        }
        return true;
    }

    // Gridlets may call functions that nothing else does, and these lead to more groups.
    bool collect_resources() {
        std::set<std::uint16_t> seen;
        bool is_complete = true;
        for (std::size_t before = SIZE_MAX; std::exchange(before, seen.size()) != seen.size();) {
            for_each_group([&](std::uint16_t id) {
                ob_group* group = seen.insert(id).second ? find_group(session_, id) : nullptr;
                if (group) is_complete &= resources_.add_from(group);
                return true;
            });
            for (const std::u16string& each : resources_.take_functions())
                if (ob_group* group = load(builds::library_with(session_, each).c_str(), each.c_str()))
                    ob_link_group(session_, group);
        }
        for (const ob_liblist_entry* each : elements<ob_liblist_entry>(session_->liblist))
            if (each->kind == library_listed) resources_.add_pipelines(each->name);
        ob_clear_unlocked_groups(session_);
        return is_complete;
    }

    bool write() {
        const libraries::open_library to = libraries::open(output_.name(), SHR_LIB_READ_WRITE);
        session_->entry->library = to.get();
        const bool is_written = to && write_program_entry() && write_groups() && resources_.write(to.get());
        session_->entry->library = nullptr;
        return is_written;
    }

    bool write_entry(const char16_t* name, std::string_view bytes) {
        return ob_open_entry_for_write(session_, name, nullptr) == 0 &&
               (bytes.empty() ||
                ob_write(session_, bytes.data(), static_cast<std::uint32_t>(bytes.size())) == 0) &&
               ob_close_entry(session_) == 0;
    }

    bool write_program_entry() {
        builds::program_entry entry;
        entry.allows_traces = !(session_->run_flags & run_without_traces);
        entry.application = session_->default_appl_name;
        for (const OB_BUILD_LIBRARY* each : elements<OB_BUILD_LIBRARY>(request_.libraries)) {
            const std::u16string_view path = each->path, file = path.substr(path.find_last_of(u"/\\") + 1);
            if (each->is_separate)
                entry.libraries.push_back(std::u16string(objmgr::name_part(file)) + u".ovd");
        }
        for (std::uint32_t id = 0; id < session_->group_table_size; ++id)
            if (const char16_t* name = session_->group_table[id].entry_name) {
                entry.groups.resize(id);
                entry.groups.push_back(name);
            }
        const std::u16string stored = entry.write();
        return write_entry(builds::program_entry_name,
                           {reinterpret_cast<const char*>(stored.data()), stored.size() * sizeof(char16_t)});
    }

    // With the pictures that the development environment keeps beside them.
    bool write_groups() {
        return for_each_group([this](std::uint16_t id) {
            const std::u16string entry = session_->group_table[id].entry_name,
                                 library = session_->group_table[id].library->name;
            session_->last_status = 0;
            if (!builds::report(request_, build_adds_entry, entry.c_str(), library.c_str()) ||
                !find_group(session_, id) || ob_write_group_entries(session_, nullptr, id, 0, nullptr) != 0)
                return false;
            const std::int32_t copied =
                copy(library.c_str(), std::u16string(objmgr::name_part(entry)) + u".bin");
            ob_restore_group(session_, id);
            return copied == SHR_LIB_OK || copied == SHR_LIB_NO_ENTRY;
        });
    }

    std::int32_t copy(const char16_t* library, const std::u16string& entry) {
        const libraries::open_library from = libraries::open(library, SHR_LIB_READ);
        return from ? shr_lib_entry_copy(from.get(), session_->entry->library, entry.c_str())
                    : std::int32_t{SHR_LIB_FAILED};
    }

    COB_THIS* session_;
    OB_BUILD_REQUEST& request_;
    build_scope scope_;
    libraries::new_library output_;
    builds::resource_set resources_;
};

bool make_executable(COB_THIS* session, OB_BUILD_REQUEST* request, shr_list* objects) {
    if (!session || !request || !request->output) return false;
    builds::trace_step(session, "%ld 'Starting .exe generation'\n");
    builds::report(*request, build_begins, nullptr, nullptr);
    return executable_build(session, *request).run(objects);
}

}  // namespace

ob_flag ob_create_executable(COB_THIS* session, OB_BUILD_REQUEST* request, const void*, std::uint32_t) {
    if (request && request->machine_code && !ob_generate_machine_code(session, request)) return 0;
    return make_executable(session, request, nullptr);
}

ob_flag ob_create_launcher(COB_THIS* session, OB_BUILD_REQUEST* request, shr_list* objects) {
    return make_executable(session, request, objects);
}

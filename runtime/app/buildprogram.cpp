// Builds programs from the command line: executables, libraries without sources, proxies and IDL files.
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <filesystem>

#include "appserver/server.h"
#include "builds/builds.h"
#include "devtools/sources.h"
#include "objmgr/elements.h"
#include "objmgr/libraryfiles.h"
#include "objmgr/librarylist.h"
#include "objmgr/names.h"
#include "program.h"
#include "programlibrary.h"
#include "win/replacement.h"
#include "win/utf8.h"

namespace {

// A session that works on a program's library without running it.
class building_session {
  public:
    explicit building_session(const app::program_library& program) : session_(ob_mgr_init(nullptr, heap_)) {
        const char16_t* names[] = {program.path.c_str()};
        if (!session_) return;
        ob_set_mode(session_, mode_design);
        ob_set_liblist(session_, names, 1, 0);
        ob_set_default_appl(session_, names[0], program.application.c_str());
    }
    ~building_session() {
        if (!session_) return;
        ob_free_link_error_list(session_);
        ob_mgr_terminate(session_);
    }
    building_session(const building_session&) = delete;
    building_session& operator=(const building_session&) = delete;

    operator COB_THIS*() const { return session_; }

  private:
    app::own_heap heap_;
    COB_THIS* session_;
};

// Puts all entries into the executable, since scripts may name any of them in a text.
bool build_executable(COB_THIS* session, OB_BUILD_REQUEST& request) {
    const libraries::open_library source = libraries::open(request.source_library, SHR_LIB_READ);
    const std::vector<std::u16string> entries = libraries::entries_of(source.get(), nullptr);
    std::vector<std::u16string> names;
    std::vector<OB_BUILD_OBJECT> objects;
    names.reserve(entries.size());
    for (const std::u16string& each : entries) {
        const std::uint32_t kind = objmgr::system_type_of(each);
        if (!kind) continue;
        names.emplace_back(objmgr::name_part(each));
        objects.push_back({request.source_library, names.back().c_str(), kind});
    }
    shr_list* list = shr_list_create(session->heap, 0);
    for (OB_BUILD_OBJECT& each : objects) shr_list_append(list, &each);
    const bool is_built = ob_create_launcher(session, &request, list) != 0;
    shr_list_destroy(list);
    return is_built;
}

// Writes a proxy's source: the program's entry of this name, or one made for the class of this name.
bool build_proxy(COB_THIS* session, const OB_BUILD_REQUEST& request, const std::u16string& name) {
    const auto source_in = [&](const char16_t* library) {
        return libraries::text_of(libraries::open(library, SHR_LIB_READ).get(), (name + u".srx").c_str());
    };
    std::u16string text = source_in(request.source_library);
    if (text.empty()) {
        const libraries::new_library scratch(request.output);
        std::uint16_t group_id;
        const ob_class_hndl its_class = ob_global_reference(session, name.c_str(), &group_id);
        if (!scratch || class_of(its_class) == no_class) {
            app::tell("The program has no class " + win::to_utf8(name));
            return false;
        }
        if (ob_create_interface_class(session, its_class, name.c_str(), scratch.name(), nullptr, nullptr) <
            0) {
            app::tell("The proxy of " + win::to_utf8(name) + " does not compile");
            return false;
        }
        text = source_in(scratch.name());
    }
    return !text.empty() && win::save_file(request.output, win::to_utf8(text));
}

bool build(COB_THIS* session, OB_BUILD_REQUEST& request, const std::filesystem::path& file,
           const std::string& application) {
    if (file.extension() == ".ovd") return ob_create_library(session, &request) == 1;
    if (file.extension() == ".idl") {
        const std::string text = appserver::write_idl(session, application);
        if (text.empty())
            app::tell(application +
                      " can't be a module's name: these have letters from a to z, digits and _");
        return !text.empty() && win::save_file(request.output, text);
    }
    if (file.extension() == ".srx")
        return build_proxy(session, request, win::from_utf8(file.stem().native()));
    return build_executable(session, request);
}

}  // namespace

int FN_BuildProgram(const char* file, const char* program) {
    constexpr int failed = 1;
    const std::optional<app::program_library> found = app::find_program(program);
    if (!found) return failed;
    const building_session session(*found);
    std::error_code error;
    const std::filesystem::path path = std::filesystem::absolute(file, error);
    const bool is_folder = std::filesystem::is_directory(path, error);
    if (is_folder || access(path.parent_path().c_str(), W_OK) != 0) {
        app::tell(std::string(file) + " can't be written: " + std::strerror(is_folder ? EISDIR : errno));
        return failed;
    }
    const std::u16string output = win::from_utf8(path.native());
    OB_BUILD_REQUEST request{};
    request.output = output.c_str();
    request.source_library = found->path.c_str();
    if (session && build(session, request, path, win::to_utf8(found->application))) return 0;
    if (session)
        for (const char16_t* each : objmgr::elements<char16_t>(ob_get_link_error_list(session)))
            app::tell(win::to_utf8(each));
    app::tell(std::string(file) + " was not built");
    return failed;
}

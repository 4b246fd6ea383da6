// Makes the library of the system classes:
//
//     make_system_library FOLDER-OF-DECLARATIONS LIBRARY FILE-FOR-THE-ENTRY-OF-THE-CLASSES
//
// The library is the first one of the session that makes it, so that it needs no other.
#include <dlfcn.h>

#include "declare.h"
#include "files.h"
#include "members.h"
#include "objmgr/librarylist.h"
#include "objmgr/loader.h"
#include "objmgr/ownsession.h"
#include "shr/library.h"

using namespace classes;

namespace {

constexpr char16_t application_entry[] = u"__ov_default_application.apl";

// Every native function that the declarations name must be there.
void check_exports(declarations& all) {
    // With RTLD_DEFAULT, dlsym searches the symbols loaded in this process, so the native
    // functions must be linked into this tool or its shared libraries and be visible there.
    // Prototypes without an exported name are skipped.
    for (const class_declaration& declared : all.classes)
        for (const prototype& each : prototypes_of(all, declared))
            if (!each.exported.empty() && !dlsym(RTLD_DEFAULT, each.exported.c_str()))
                all.mistakes.push_back(each.where.with("the runtime has no function " + each.exported));
}

bool store_new(COB_THIS* session, ob_group* group, const char16_t* library, const char16_t* entry) {
    // The build time, in seconds, has to be set before the group is written, or the stored entry
    // would lack it.
    group->built = static_cast<std::uint64_t>(std::time(nullptr));
    return store(session, group, library, entry);
}

bool make_types(COB_THIS* session, declarations& types, const char16_t* library) {
    auto numbered = number_classes(types);
    if (!ob_open_typedef_group(session, library, typedef_entry_name, 1)) return false;
    group_declaration(session, session->system_typedef_group, types).declare_system_types(numbered);
    // Declaring collects mistakes instead of stopping, so the list is checked here, before
    // anything is stored.
    return types.mistakes.empty() &&
           store_new(session, session->system_typedef_group, library, typedef_entry_name);
}

bool make_application(COB_THIS* session, declarations& application, const char16_t* library) {
    ob_group* group = ob_load_group_by_lib_entry(session, library, application_entry, lock_none, 1);
    if (!group) return false;
    group_declaration(session, group, application).declare();
    return application.mistakes.empty() && store_new(session, group, library, application_entry);
}

// Copies the raw bytes of an entry to a file of its own. The buffer takes its size from the
// entry's information, so that must be read before the contents.
bool write_entry(const char16_t* library, const char16_t* entry, const std::filesystem::path& path) {
    shr_lib* lib = shr_lib_open(nullptr, library, SHR_LIB_READ);
    shr_lib_entry_data data{};
    if (!lib || shr_lib_entry_open(lib, entry, SHR_LIB_READ, nullptr) != SHR_LIB_OK) return false;
    shr_lib_entry_info(lib, entry, &data);
    std::string bytes(data.length, 0);
    shr_lib_entry_read(lib, bytes.data(), data.length);
    shr_lib_close(lib);
    std::ofstream file(path, std::ios::binary);
    file << bytes;
    // Flushing here brings a failed write, such as one on a full disk, into the result; the
    // destructor would swallow it.
    return static_cast<bool>(file.flush());
}

// Returns false when something fails that is no mistake in the declarations.
bool make_library(declarations& types, declarations& application, const std::filesystem::path& file,
                  const std::filesystem::path& entry_file) {
    const std::u16string library = file.u16string();
    // An old library is removed so that the new one starts empty.
    std::filesystem::remove(file);
    if (shr_lib_create(nullptr, library.c_str(), nullptr) != SHR_LIB_OK) return false;
    const objmgr::own_session session(library.c_str());
    // The order matters: the application is declared against the system types, and write_entry
    // reads back the entry that make_types has stored. The first failure skips the rest.
    bool made = make_types(session, types, library.c_str()) &&
                make_application(session, application, library.c_str()) &&
                write_entry(library.c_str(), typedef_entry_name, entry_file);
    // Runs after a failure too, and while the session still exists.
    ob_close_typedef_group(session);
    return made;
}

}  // namespace

int main(int, char** arguments) {
    const std::filesystem::path folder = arguments[1];
    // Both sets are read and checked before the library is made, so mistakes in either one prevent
    // it.
    declarations types = read_system_types(folder), application = read_application(folder);
    check_exports(types);
    check_exports(application);
    if (types.mistakes.empty() && application.mistakes.empty() &&
        make_library(types, application, arguments[2], arguments[3]))
        return 0;
    // No half-made library may stay behind. This also removes one from an earlier run when the
    // declarations have mistakes.
    std::filesystem::remove(arguments[2]);
    // The application's mistakes are looked at if reporting the types returned false, and the
    // general message follows if both did.
    if (!report_mistakes(types, folder) && !report_mistakes(application, folder))
        std::fprintf(stderr, "%s can't be made\n", arguments[2]);
    return 1;
}

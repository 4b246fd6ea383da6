// Makes the library of the system classes:
//
//     make_system_library FOLDER-OF-DECLARATIONS LIBRARY FILE-FOR-THE-ENTRY-OF-THE-CLASSES
//     make_system_library FOLDER-OF-DECLARATIONS          writes the lists of missing functions instead
//
// The library is the first one of the session that makes it, so that it needs no other.
#include "declare.h"
#include "exports.h"
#include "liblist.h"
#include "loader.h"
#include "session.h"
#include "shr/library.h"

using namespace classes;

namespace {

constexpr char16_t application_entry[] = u"__ov_default_application.apl";

class library_session {
  public:
    explicit library_session(const char16_t* library)
        : heap_(shr_heap_create(0)), session_(ob_mgr_init_ex(nullptr, heap_, library)) {}
    ~library_session() {
        ob_mgr_terminate(session_);
        shr_heap_destroy(heap_);
    }
    operator COB_THIS*() const { return session_; }
    COB_THIS* operator->() const { return session_; }

  private:
    shr_heap* heap_;
    COB_THIS* session_;
};

bool store_new(COB_THIS* session, ob_group* group, const char16_t* library, const char16_t* entry) {
    group->built = static_cast<std::uint64_t>(std::time(nullptr));
    return store(session, group, library, entry);
}

void make_library(declarations& all, declarations& application, const char16_t* library) {
    auto numbered = number_classes(all);
    library_session session(library);
    if (!ob_open_typedef_group(session, library, typedef_entry_name, 1)) {
        all.mistakes.push_back("the group of the system classes can't be made");
        return;
    }
    ob_group* types = session->system_typedef_group;
    group_declaration(session, types, all).declare_system_types(numbered);
    if (!all.mistakes.empty()) return;
    bool stored = store_new(session, types, library, typedef_entry_name);
    ob_group* group = ob_load_group_by_lib_entry(session, library, application_entry, lock_none, 1);
    if (group) {
        group_declaration(session, group, application).declare();
        stored = stored && store_new(session, group, library, application_entry);
    }
    if (!group || !stored) all.mistakes.push_back("the library can't be written");
    ob_close_typedef_group(session);
}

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
    return static_cast<bool>(file.flush());
}

}  // namespace

int main(int count, char** arguments) {
    std::filesystem::path folder = arguments[1];
    declarations all = read_system_types(folder), application = read_application(folder);
    missing_functions missing;
    check_exports(all, folder, missing);
    check_exports(application, folder, missing);
    if (count == 2) {
        write_lists(missing, folder);
        return 0;
    }
    std::filesystem::path file = arguments[2];
    std::filesystem::remove(file);
    if (all.mistakes.empty() && application.mistakes.empty() &&
        shr_lib_create(nullptr, file.u16string().c_str(), nullptr) == SHR_LIB_OK)
        make_library(all, application, file.u16string().c_str());
    if (all.mistakes.empty() && application.mistakes.empty() &&
        !write_entry(file.u16string().c_str(), typedef_entry_name, arguments[3]))
        all.mistakes.push_back("the entry of the classes can't be written");
    int failure = report_mistakes(all, folder) | report_mistakes(application, folder);
    if (failure) std::filesystem::remove(file);
    return failure;
}

#include "com/mediatypes.h"

#include <gio/gio.h>

#include "win/latelibrary.h"
#include "win/path.h"

namespace com {

namespace {

const win::late_library& gio() {
    static const win::late_library library("libgio-2.0.so.0");
    return library;
}

struct unreference {
    void operator()(void* object) const {
        static const auto unref = LATE_FUNCTION(gio(), g_object_unref);
        unref(object);
    }
};
template <class T>
using owned = std::unique_ptr<T, unreference>;

}  // namespace

std::string media_type(std::u16string_view file) {
    // Other file systems would bring modules with threads and connections of their own.
    static const auto local_files = LATE_FUNCTION(gio(), g_vfs_get_local);
    static const auto at = LATE_FUNCTION(gio(), g_vfs_get_file_for_path);
    static const auto ask = LATE_FUNCTION(gio(), g_file_query_info);
    static const auto type_in = LATE_FUNCTION(gio(), g_file_info_get_content_type);
    if (!gio()) return {};
    const owned<GFile> opened(at(local_files(), win::native_path(file).c_str()));
    const owned<GFileInfo> told(
        ask(opened.get(), G_FILE_ATTRIBUTE_STANDARD_CONTENT_TYPE, G_FILE_QUERY_INFO_NONE, nullptr, nullptr));
    const char* const type = told ? type_in(told.get()) : nullptr;
    return type ? type : "";
}

std::string program_for(const std::string& type) {
    static const auto default_for = LATE_FUNCTION(gio(), g_app_info_get_default_for_type);
    static const auto name_of = LATE_FUNCTION(gio(), g_app_info_get_id);
    if (!gio() || type.empty()) return {};
    const owned<GAppInfo> program(default_for(type.c_str(), false));
    const char* const entry = program ? name_of(program.get()) : nullptr;
    const std::string name = entry ? entry : "";
    return name.substr(0, name.rfind(".desktop"));
}

bool open_in_program(const std::string& type, const std::string& native_file) {
    static const auto default_for = LATE_FUNCTION(gio(), g_app_info_get_default_for_type);
    static const auto at = LATE_FUNCTION(gio(), g_file_new_for_path);
    static const auto launch = LATE_FUNCTION(gio(), g_app_info_launch);
    if (!gio() || type.empty()) return false;
    const owned<GAppInfo> program(default_for(type.c_str(), false));
    const owned<GFile> file(at(native_file.c_str()));
    GList files{file.get(), nullptr, nullptr};
    return program && launch(program.get(), &files, nullptr, nullptr);
}

}  // namespace com

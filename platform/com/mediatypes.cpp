/*
 * Asks the desktop about files: their media types and what these are called, their icons, usual
 * endings and programs. Types, descriptions, icon names and programs come from GIO, which is
 * loaded late; without it the functions that need it answer empty or false. Icon files and endings
 * are searched for in the folders of data_folders(), whose order is the precedence. The media type
 * that either media_type() returns is the key that the other lookups take.
 */
#include "com/mediatypes.h"

#include <gio/gio.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <sstream>
#include <vector>

#include "win/latelibrary.h"
#include "win/path.h"
#include "win/utf8.h"

namespace com {

namespace {

const win::late_library& gio() {
    // Loaded once, at first use. Functions that call into the library test gio() before they use
    // what LATE_FUNCTION looked up.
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

// Names of icons for a type, from the type's own to that of any file.
std::vector<std::string> icon_names(const std::string& type) {
    static const auto icon_for = LATE_FUNCTION(gio(), g_content_type_get_icon);
    static const auto names_of = LATE_FUNCTION(gio(), g_themed_icon_get_names);
    if (!gio() || type.empty()) return {};
    const owned<GIcon> icon(icon_for(type.c_str()));
    std::vector<std::string> names;
    // The names belong to the icon, so they are copied before it is released on return.
    for (const char* const* name = names_of(reinterpret_cast<GThemedIcon*>(icon.get())); name && *name;
         ++name)
        names.emplace_back(*name);
    return names;
}

}  // namespace

std::vector<std::string> data_folders() {
    const char* const own = std::getenv("XDG_DATA_HOME");
    const char* const home = std::getenv("HOME");
    const char* const others = std::getenv("XDG_DATA_DIRS");
    std::vector<std::string> folders;
    // An empty variable counts as unset, and without HOME there is then no folder of the user's
    // own.
    if (own && *own)
        folders.emplace_back(own);
    else if (home)
        folders.push_back(std::string(home) + "/.local/share");
    std::istringstream list(others && *others ? others : "/usr/local/share:/usr/share");
    for (std::string each; std::getline(list, each, ':');) folders.push_back(each);
    return folders;
}

std::string media_type(std::u16string_view file) {
    // Only local files: other file systems would bring modules with threads and connections of their own.
    static const auto local_files = LATE_FUNCTION(gio(), g_vfs_get_local);
    static const auto at = LATE_FUNCTION(gio(), g_vfs_get_file_for_path);
    static const auto ask = LATE_FUNCTION(gio(), g_file_query_info);
    static const auto type_in = LATE_FUNCTION(gio(), g_file_info_get_content_type);
    if (!gio()) return {};
    // g_vfs_get_local only lends its object, so the GFile and the info are owned here but the file
    // system isn't.
    const owned<GFile> opened(at(local_files(), win::native_path(file).c_str()));
    const owned<GFileInfo> told(
        ask(opened.get(), G_FILE_ATTRIBUTE_STANDARD_CONTENT_TYPE, G_FILE_QUERY_INFO_NONE, nullptr, nullptr));
    // The text belongs to `told`; the returned string copies it before `told` goes. A file that
    // can't be queried has no info and gives an empty type.
    const char* const type = told ? type_in(told.get()) : nullptr;
    return type ? type : "";
}

std::string media_type(std::u16string_view name, std::string_view bytes) {
    static const auto guess = LATE_FUNCTION(gio(), g_content_type_guess);
    static const auto free_text = LATE_FUNCTION(gio(), g_free);
    if (!gio()) return {};
    // At most the first 65536 bytes are looked at. An empty name is passed as null, so that the
    // bytes alone decide.
    constexpr std::size_t enough = 0x10000;
    const std::string file = win::to_utf8(name);
    char* const type =
        guess(file.empty() ? nullptr : file.c_str(), reinterpret_cast<const unsigned char*>(bytes.data()),
              std::min(bytes.size(), enough), nullptr);
    std::string result = type ? type : "";
    free_text(type);
    return result;
}

std::u16string type_name(const std::string& type) {
    static const auto describe = LATE_FUNCTION(gio(), g_content_type_get_description);
    static const auto free_text = LATE_FUNCTION(gio(), g_free);
    if (!gio() || type.empty()) return {};
    char* const name = describe(type.c_str());
    const std::u16string result = win::from_utf8(name ? name : "");
    free_text(name);
    return result;
}

std::u16string icon_file(const std::string& type, int pixels) {
    static constexpr const char* themes[] = {"hicolor", "Adwaita", "gnome"};
    const std::vector<std::string> folders = data_folders();
    // The loops rank the matches: an earlier name wins over any folder or theme, then the folder
    // counts, then the theme, then the smallest size. For 32 pixels the sizes tried are 32, 48, 64
    // and so on to 256; above 256 nothing is found.
    for (const std::string& name : icon_names(type))
        for (const std::string& folder : folders)
            for (const char* const theme : themes)
                for (int size = pixels; size <= 256; size += 16) {
                    const std::string area = std::to_string(size) + 'x' + std::to_string(size);
                    const std::string file =
                        folder + "/icons/" + theme + '/' + area + "/mimetypes/" + name + ".png";
                    if (access(file.c_str(), R_OK) == 0) return win::from_utf8(file);
                }
    return {};
}

// The desktop's table has lines such as `50:application/pdf:*.pdf`, the weightier ones first.
std::u16string usual_ending(const std::string& type) {
    const std::string wanted = ':' + type + ":*.";
    for (const std::string& folder : data_folders()) {
        std::ifstream table(folder + "/mime/globs2");
        for (std::string line; std::getline(table, line);) {
            const std::size_t at = line.find(wanted);
            if (at == line.npos) continue;
            // For `50:application/pdf:*.pdf` the match is at 2 and `wanted` is 19 long, so the
            // ending starts at 20, with its dot: `.pdf`.
            const std::string ending = line.substr(at + wanted.size() - 1);
            // Endings with a pattern or a further field after a colon are skipped, and the next
            // line is tried.
            if (ending.find_first_of("*?[:") == ending.npos) return win::from_utf8(ending);
        }
    }
    return {};
}

std::string program_for(const std::string& type) {
    static const auto default_for = LATE_FUNCTION(gio(), g_app_info_get_default_for_type);
    static const auto name_of = LATE_FUNCTION(gio(), g_app_info_get_id);
    if (!gio() || type.empty()) return {};
    const owned<GAppInfo> program(default_for(type.c_str(), false));
    const char* const entry = program ? name_of(program.get()) : nullptr;
    const std::string name = entry ? entry : "";
    // `viewer.desktop` becomes `viewer`; without that suffix rfind gives npos and the whole name
    // stays.
    return name.substr(0, name.rfind(".desktop"));
}

bool open_in_program(const std::string& type, const std::string& native_file) {
    static const auto default_for = LATE_FUNCTION(gio(), g_app_info_get_default_for_type);
    static const auto at = LATE_FUNCTION(gio(), g_file_new_for_path);
    static const auto launch = LATE_FUNCTION(gio(), g_app_info_launch);
    if (!gio() || type.empty()) return false;
    const owned<GAppInfo> program(default_for(type.c_str(), false));
    const owned<GFile> file(at(native_file.c_str()));
    // A list of one node on the stack, which borrows the file; both last until launch returns.
    GList files{file.get(), nullptr, nullptr};
    return program && launch(program.get(), &files, nullptr, nullptr);
}

}  // namespace com

#include "gui/dialogs/folder.h"

#include <dirent.h>
#include <fcntl.h>
#include <fnmatch.h>
#include <sys/stat.h>

#include <array>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <memory>

#include "gui/words.h"
#include "shr/country.h"
#include "shr/fileaddress.h"
#include "win/path.h"
#include "win/utf8.h"

namespace gui {

namespace {

struct closed_folder {
    void operator()(DIR* folder) const { closedir(folder); }
};

std::string environment(const char* name) {
    const char* const value = std::getenv(name);
    return value ? value : "";
}

std::string settings_folder() {
    const std::string own = environment("XDG_CONFIG_HOME");
    return own.empty() ? environment("HOME") + "/.config" : own;
}

// Reads a folder from lines such as `XDG_DOCUMENTS_DIR="$HOME/Documents"`.
std::string user_folder(const std::string& name) {
    std::ifstream file(settings_folder() + "/user-dirs.dirs");
    const std::string begin = "XDG_" + name + "_DIR=\"";
    for (std::string line; std::getline(file, line);) {
        if (!line.starts_with(begin)) continue;
        std::string path = line.substr(begin.size(), line.rfind('"') - begin.size());
        if (path.starts_with("$HOME")) path.replace(0, 5, environment("HOME"));
        return path;
    }
    return {};
}

class place_list {
  public:
    std::vector<known_place> all;

    void add(const std::string& path, place_kind kind, std::u16string title = {}) {
        const std::u16string wide = win::from_utf8(path);
        if (path.empty() || !win::is_directory(wide)) return;
        for (const known_place& each : all)
            if (each.path == wide) return;
        if (title.empty()) title = name_of(wide);
        all.push_back({std::move(title), wide, kind});
    }

    // Reads lines such as `file:///home/ann/some%20folder Its name`.
    void add_bookmarks() {
        std::ifstream file(settings_folder() + "/gtk-3.0/bookmarks");
        for (std::string line; std::getline(file, line);) {
            const std::size_t end = std::min(line.find(' '), line.size());
            add(shr::file_at(std::string_view(line).substr(0, end)), place_kind::folder,
                win::from_utf8(std::string_view(line).substr(std::min(end + 1, line.size()))));
        }
    }

    void add_disks() {
        for (const std::string& parent :
             {"/run/media/" + environment("USER"), "/media/" + environment("USER")}) {
            if (const auto names = win::names_in(parent))
                for (const std::string& each : *names) add(parent + '/' + each, place_kind::disk);
        }
    }
};

}  // namespace

std::optional<std::vector<folder_entry>> read_folder(std::u16string_view path) {
    const std::unique_ptr<DIR, closed_folder> folder(opendir(win::native_path(path).c_str()));
    if (!folder) return std::nullopt;
    std::vector<folder_entry> found;
    while (const dirent* const each = readdir(folder.get())) {
        const std::string_view native(each->d_name);
        if (native == "." || native == ".." || native.find('\\') != native.npos) continue;
        std::u16string name = win::from_utf8(native);
        struct stat status;
        if (win::to_utf8(name) != native || fstatat(dirfd(folder.get()), each->d_name, &status, 0) != 0)
            continue;
        found.push_back({std::move(name), S_ISDIR(status.st_mode), status.st_size, status.st_mtime});
    }
    return found;
}

bool fits(std::u16string_view name, const file_filter& filter) {
    const std::string native = win::to_utf8(name);
    for (const std::u16string& each : filter.patterns)
        if (each == u"*.*" || fnmatch(win::to_utf8(each).c_str(), native.c_str(), FNM_CASEFOLD) == 0)
            return true;
    return filter.patterns.empty();
}

// A folder that is the home itself means that there is none.
std::u16string templates_folder() {
    const std::u16string path = whole_path(win::from_utf8(user_folder("TEMPLATES")), u"");
    return path == home_folder() || !win::is_directory(path) ? std::u16string() : path;
}

std::u16string home_folder() { return win::from_utf8(environment("HOME")); }

std::vector<known_place> known_places() {
    place_list places;
    places.add(environment("HOME"), place_kind::home, word(u"Home"));
    places.add(user_folder("DESKTOP"), place_kind::desktop);
    places.add(user_folder("DOCUMENTS"), place_kind::documents);
    places.add(user_folder("DOWNLOAD"), place_kind::downloads);
    places.add_bookmarks();
    places.add("/", place_kind::disk, word(u"Computer"));
    places.add_disks();
    return places.all;
}

std::u16string folder_of(std::u16string_view path) {
    const std::size_t last = path.find_last_of(u'/');
    return std::u16string(last == path.npos || !last ? u"/" : path.substr(0, last));
}

std::u16string_view name_of(std::u16string_view path) { return path.substr(path.find_last_of(u'/') + 1); }

std::u16string joined(std::u16string_view folder, std::u16string_view name) {
    std::u16string whole(folder);
    if (!whole.ends_with(u'/')) whole += u'/';
    return whole += name;
}

std::u16string whole_path(std::u16string_view typed, std::u16string_view from) {
    std::string native = win::native_path(typed);
    if (native == "~" || native.starts_with("~/")) native.replace(0, 1, environment("HOME"));
    std::filesystem::path whole = std::filesystem::path(win::native_path(from)) / native;
    std::string plain = whole.lexically_normal().string();
    if (plain.size() > 1 && plain.ends_with('/')) plain.pop_back();
    return win::from_utf8(plain);
}

std::u16string size_text(std::int64_t bytes) {
    constexpr std::array units{"bytes", "KB", "MB", "GB", "TB"};
    auto size = static_cast<double>(bytes);
    std::size_t unit = 0;
    for (; size >= 1000 && unit + 1 < units.size(); ++unit) size /= 1000;
    char text[40];
    std::snprintf(text, sizeof text, unit && size < 10 ? "%.1f %s" : "%.0f %s", size, units[unit]);
    return shr::number_as_shown(win::from_utf8(text), shr::user_country());
}

std::u16string time_text(std::time_t when) {
    std::tm parts;
    char text[40];
    if (!localtime_r(&when, &parts)) return {};
    return shr::date_as_shown(
        win::from_utf8({text, std::strftime(text, sizeof text, "%Y-%m-%d %H:%M", &parts)}),
        shr::user_country());
}

}  // namespace gui

#include "datafolder.h"

#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <nlohmann/json.hpp>

#include "shr/ownfolder.h"
#include "win/replacement.h"
#include "win/utf8.h"

namespace browser {

namespace {

using json = nlohmann::json;
constexpr char own_name[] = "orvant-pages-", lock_name[] = "/lock";
// The engine puts sockets with such long names into the folder, and the path of a socket has a limit.
constexpr std::size_t longest_path =
    sizeof(sockaddr_un::sun_path) - sizeof "/org.chromium.Chromium.XXXXXX/SingletonSocket";

#include "extension.inc"

bool write_file(const std::string& path, std::string_view text) {
    std::ofstream file(path, std::ios::binary);
    file << text;
    return static_cast<bool>(file.flush());
}

// Changes some settings in a file, and keeps all others.
bool change_settings(const std::string& path, const json& changes) {
    json all = json::object();
    if (std::ifstream file(path); file) all = json::parse(file, nullptr, false);
    if (!all.is_object()) all = json::object();
    all.merge_patch(changes);
    return win::save_file(win::from_utf8(path), all.dump(-1, ' ', false, json::error_handler_t::replace));
}

// Quotes a text as one word for the shell.
std::string quoted(std::string_view text) {
    std::string result = "'";
    for (const char each : text) result += each == '\'' ? std::string("'\\''") : std::string(1, each);
    return result + "'";
}

}  // namespace

std::string text_of(const engine_settings& all, std::u16string_view name) {
    const auto found = all.find(name);
    return found == all.end() ? std::string() : win::to_utf8(found->second);
}

std::unique_ptr<data_folder> data_folder::make(const engine_settings& settings) {
    std::unique_ptr<data_folder> made(new data_folder);
    std::string &path = made->path_, &temporary = made->temporary_;
    temporary = shr::make_temporary_folder(own_name, lock_name + 1, longest_path);
    if (temporary.empty()) return nullptr;
    path = text_of(settings, u"datafolder");
    const bool is_named = !path.empty();
    if (!is_named) path = temporary + "/data";
    std::error_code failure;
    std::filesystem::create_directories(path + "/Default", failure);
    std::filesystem::create_directories(made->programs(), failure);
    made->temporary_lock_ = shr::take_lock(temporary + lock_name);
    if (failure || made->temporary_lock_ < 0) return nullptr;
    if (is_named && (made->lock_ = shr::take_lock(made->programs() + lock_name)) < 0) return nullptr;
    return made->write_settings(settings) && made->write_openers() ? std::move(made) : nullptr;
}

data_folder::~data_folder() {
    std::error_code failure;  // ignored: a file that appears meanwhile is left behind
    if (!temporary_.empty()) std::filesystem::remove_all(temporary_, failure);
    for (const int each : {lock_, temporary_lock_})
        if (each >= 0) close(each);
}

// Turns off windows of the engine itself, such as offers to keep a password. They would be invisible, and
// take the user's clicks.
bool data_folder::write_settings(const engine_settings& settings) const {
    const std::string folder = text_of(settings, u"downloadfolder"),
                      language = text_of(settings, u"language");
    json changes{{"credentials_enable_service", false},
                 {"profile", {{"password_manager_enabled", false}}},
                 {"printing", {{"enabled", false}}},
                 {"browser", {{"enable_spellchecking", false}}},  // sends words to the engine's maker
                 {"download", {{"prompt_for_download", false}}},
                 {"download_bubble", {{"partial_view_enabled", false}}}};
    if (!folder.empty()) changes["download"]["default_directory"] = folder;
    if (!language.empty())
        changes["intl"] = {{"accept_languages", language}, {"selected_languages", language}};
    return change_settings(path_ + "/Default/Preferences", changes) &&
           change_settings(path_ + "/Local State", {{"select_file_dialogs", {{"allowed", false}}}}) &&
           write_file(programs() + "/manifest.json", extension_manifest) &&
           write_file(programs() + "/worker.js", extension_worker);
}

// Writes scripts that open other programs, such as a mail program, on the user's screen.
bool data_folder::write_openers() const {
    std::string text = "#!/bin/sh\nPATH=${PATH#*:}\n";
    for (const char* name : {"DISPLAY", "XAUTHORITY", "WAYLAND_DISPLAY", "TMPDIR"}) {
        const char* const value = std::getenv(name);
        text += value ? std::string("export ") + name + "=" + quoted(value) + "\n"
                      : std::string("unset ") + name + "\n";
    }
    text += "exec \"${0##*/}\" \"$@\"\n";
    return std::ranges::all_of(std::array{"/xdg-open", "/xdg-email"}, [&](const char* name) {
        const std::string file = programs() + name;
        return write_file(file, text) && chmod(file.c_str(), 0700) == 0;
    });
}

}  // namespace browser

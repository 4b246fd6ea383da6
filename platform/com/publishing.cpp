/*
 * Brings the D-Bus service files in the user's folder in line with the programmable classes of the
 * registry. wanted_services builds a map from each bus name to the whole text of its file.
 * publish_classes then strikes out what the folder already has, removes marked files whose class
 * is gone, and writes the rest. The bus is told only if a file has changed.
 */
#include "com/publishing.h"

#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <map>

#include "com/description.h"
#include "com/registry.h"
#include "win/file.h"
#include "win/module.h"
#include "win/registry.h"
#include "win/replacement.h"
#include "win/utf8.h"

namespace com {

namespace {

namespace fs = std::filesystem;

// The mark is the first line of the files written here, and publish_classes replaces or removes
// only files that begin with it. With another mark, files written earlier would count as those of
// other programs.
constexpr std::string_view mark = "# A class of Orvant\n", extension = ".service";

std::string variable(const char* name) {
    const char* const value = std::getenv(name);
    return value ? value : "";
}

fs::path services() {
    const std::string data = variable("XDG_DATA_HOME");
    return fs::path(data.empty() ? variable("HOME") + "/.local/share" : data) / "dbus-1/services";
}

// Quotes an argument for the Exec line of a D-Bus service file.
std::string argument(const std::string& text) {
    std::string result = "\"";
    for (const char each : text) {
        // These characters keep a special meaning within double quotes, so a backslash goes before
        // each: `a$b` becomes `"a\$b"`.
        if (each == '"' || each == '\\' || each == '$' || each == '`') result += '\\';
        result += each;
    }
    return result + '"';
}

// The command is complete, since the bus gives the server neither the caller's folder nor its environment.
std::string service_text(const std::string& name, const std::string& prog_id) {
    std::string command = argument(win::to_utf8(win::runtime_folder()) + "/ovcom");
    if (const std::string registry = variable("ORVANT_REGISTRY"); !registry.empty())
        command =
            "/usr/bin/env " + argument("ORVANT_REGISTRY=" + fs::absolute(registry).string()) + ' ' + command;
    std::string text(mark);
    text.append("[D-BUS Service]\nName=").append(name).append("\nExec=").append(command);
    return text.append(" serve ").append(argument(prog_id)).append("\n");
}

std::map<std::string, std::string> wanted_services() {
    std::map<std::string, std::string> wanted;
    const std::string server = win::to_utf8(win::runtime_folder()) + "/ovcom";
    // Without a server that can be executed no class is wanted, and publish_classes then removes
    // the marked files.
    const auto key =
        access(server.c_str(), X_OK) == 0 ? RegOpenKeyExW(HKEY_CLASSES_ROOT, u"CLSID") : std::nullopt;
    if (!key) return wanted;
    for (const std::u16string& id : RegEnumKeyExW(*key).value_or(std::vector<std::u16string>())) {
        const std::u16string path = u"CLSID\\" + id;
        if (!RegOpenKeyExW(HKEY_CLASSES_ROOT, path + u"\\Programmable")) continue;
        // The name without a version comes first, so that the bus name stays the same from one
        // version to the next.
        std::u16string prog_id = registered_text(path + u"\\VersionIndependentProgID");
        if (prog_id.empty()) prog_id = registered_text(path + u"\\ProgID");
        if (prog_id.empty()) continue;
        const std::string name = win::to_utf8(bus_name_of(prog_id));
        // If two classes lead to the same bus name, the one listed later replaces the other.
        wanted[name] = service_text(name, win::to_utf8(prog_id));
    }
    return wanted;
}

}  // namespace

std::u16string bus_name_of(std::u16string_view prog_id) {
    std::u16string name;
    // For `Shop.Cart`, `begin` is 0, then 5, then 10, which is past the length of 9 and ends the
    // loop. `<=` lets an empty part after a last dot count too.
    for (std::size_t begin = 0; begin <= prog_id.size();) {
        const std::size_t end = std::min(prog_id.find(u'.', begin), prog_id.size());
        if (begin > 0) name += u'.';
        name += win::from_utf8(name_on_bus(prog_id.substr(begin, end - begin)));
        begin = end + 1;
    }
    return name.find(u'.') == name.npos ? u"org.orvant." + name : name;
}

std::vector<std::u16string> publish_classes() {
    std::error_code none;
    const fs::path folder = services();
    fs::create_directories(folder, none);
    std::map<std::string, std::string> wanted = wanted_services();
    std::vector<std::u16string> refused;
    bool has_changed = false;
    // The paths are collected first, since files are removed below and an iterator needn't cope
    // with a folder that changes under it.
    std::vector<fs::path> there;
    for (const auto& each : fs::directory_iterator(folder, none))
        if (each.path().extension() == extension) there.push_back(each.path());
    for (const fs::path& file : there) {
        const auto found = wanted.find(file.stem().string());
        const auto contents = win::read_file(file.u16string());
        // A file that can't be read is treated like one of another program and left alone.
        if (!contents || !contents->starts_with(mark)) {
            if (found == wanted.end()) continue;
            refused.push_back(win::from_utf8(found->first));
            wanted.erase(found);
        } else if (found == wanted.end()) {
            has_changed |= fs::remove(file, none);
        } else if (found->second == *contents) {
            // A marked file with other contents keeps its entry in `wanted`, so the loop below
            // writes it anew.
            wanted.erase(found);
        }
    }
    for (const auto& [name, text] : wanted)
        has_changed |= win::save_file((folder / (name + std::string(extension))).u16string(), text);
    transport* const bus = has_changed ? open_transport() : nullptr;
    if (bus) bus->classes_have_changed();
    return refused;
}

}  // namespace com

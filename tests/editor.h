// A desktop that has one program, an editor for texts, whatever is installed on the machine. It appends " and
// more" in a new file that it puts in the place of the old one, and then "!" in the same file. Pictures of
// texts are one red pixel.
#pragma once

#include <cstdlib>
#include <filesystem>

#include "folders.h"

namespace tests {

// The folder of its user. GIO reads these variables once.
inline const std::filesystem::path& home_with_editor() {
    static const temporary_folder home;
    static const std::filesystem::path made = [] {
        namespace fs = std::filesystem;
        const fs::path folder = home.path();
        setenv("XDG_DATA_HOME", (folder / "data").c_str(), 1);
        setenv("XDG_CONFIG_HOME", (folder / "config").c_str(), 1);
        setenv("XDG_CACHE_HOME", (folder / "cache").c_str(), 1);
        setenv("XDG_DATA_DIRS", (folder / "system").c_str(), 1);
        fs::create_directories(folder / "system");
        fs::create_symlink("/usr/share/mime", folder / "system/mime");
        fs::create_directories(folder / "data/applications");
        fs::create_directories(folder / "config");
        write_file(folder / "editor",
                   "#!/bin/sh\n"
                   "cat \"$1\" > \"$1.new\"; printf ' and more' >> \"$1.new\"; mv \"$1.new\" \"$1\"\n"
                   "sleep 0.6; printf '!' >> \"$1\"\n");
        fs::permissions(folder / "editor", fs::perms::owner_all);
        write_file(
            folder / "painter",
            "#!/bin/sh\n"
            "echo iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8DwHwAFBQIAX8jx0gAAAABJRU5E"
            "rkJggg== | base64 -d > \"$2\"\n");
        fs::permissions(folder / "painter", fs::perms::owner_all);
        fs::create_directories(folder / "data/thumbnailers");
        write_file(folder / "data/thumbnailers/painter.thumbnailer",
                   "[Thumbnailer Entry]\nExec=" + (folder / "painter").string() +
                       " %i %o\nMimeType=text/csv;text/plain;\n");
        write_file(
            folder / "data/applications/editor.desktop",
            "[Desktop Entry]\nType=Application\nName=Editor\nMimeType=text/plain;application/x-desktop;\n"
            "Exec=" +
                (folder / "editor").string() + " %f\n");
        write_file(
            folder / "config/mimeapps.list",
            "[Default Applications]\ntext/plain=editor.desktop\napplication/x-desktop=editor.desktop\n");
        return folder;
    }();
    return made;
}

}  // namespace tests

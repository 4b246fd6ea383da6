// A desktop whose only program for documents is an editor of texts. The editor writes a copy with " and more"
// at the end, puts it in the place of the file, and then appends "!". It keeps the file open and locked, as
// office programs do, until the document is closed. It writes no "!" while a file "editor.waits" is in the
// home folder. The preview of a text is one red pixel.
#pragma once

#include <cstdlib>
#include <filesystem>

#include "folders.h"

namespace tests {

// Returns the home folder of the desktop's user. The first call makes the desktop.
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
                   R"(#!/usr/bin/python3
import fcntl, os, sys, time
name = sys.argv[1]
made = open(name + ".new", "w")
fcntl.lockf(made, fcntl.LOCK_EX)
print(open(name).read(), end=" and more", file=made, flush=True)
os.rename(made.name, name)
while os.path.exists(sys.argv[0] + ".waits"): time.sleep(0.01)
time.sleep(0.6)
print(end="!", file=made, flush=True)
while os.path.exists(name) and os.stat(name).st_mode & 0o200: time.sleep(0.1)
)");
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
        write_file(folder / "data/applications/phone.desktop",
                   "[Desktop Entry]\nType=Application\nName=Phone\nExec=true %u\n"
                   "MimeType=x-scheme-handler/tel;\n");
        write_file(folder / "config/mimeapps.list",
                   "[Default Applications]\ntext/plain=editor.desktop\napplication/x-desktop=editor.desktop\n"
                   "x-scheme-handler/tel=phone.desktop\n");
        return folder;
    }();
    return made;
}

// Made before any test runs: GIO reads the variables only once, maybe in a test that doesn't use the editor.
inline const std::filesystem::path& home_from_the_start = home_with_editor();

}  // namespace tests

// A bus of a test's own, with services in Python from tests/data/bus. Programs that are started meanwhile
// find it, too.
#pragma once

#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdlib>
#include <memory>
#include <string>

#include "folders.h"
#include "shr/watchedprogram.h"

class test_bus {
  public:
    using program = std::unique_ptr<shr::watched_program>;

    // A program that waits for so many answers is told that it may call nobody for now.
    explicit test_bus(int calls_at_once = 1'000) {
        for (const char* const each : {"dbus-1/services", "applications"})
            std::filesystem::create_directories(folder_.path() / each);
        // Services that the bus starts when somebody calls them; the second does not get far.
        add_service("org.test.Startable",
                    "/usr/bin/python3 " + test_data("/bus/service.py") + " org.test.Startable");
        add_service("org.test.Broken", "/bin/false");
        // A program that the desktop has for PDF files.
        write_file(folder_.path() / "applications/org.test.Viewer.desktop",
                   "[Desktop Entry]\nType=Application\nName=Viewer\nExec=true %u\n");
        write_file(folder_.path() / "applications/mimeapps.list",
                   "[Default Applications]\napplication/pdf=org.test.Viewer.desktop\n");
        setenv("XDG_DATA_HOME", folder_.path().c_str(), 1);
        const std::string address = "unix:path=" + (folder_.path() / "bus").string();
        const std::string configuration = folder_.path() / "bus.conf";
        write_file(configuration,
                   "<busconfig><include>/usr/share/dbus-1/session.conf</include>"
                   "<limit name=\"max_replies_per_connection\">" +
                       std::to_string(calls_at_once) + "</limit></busconfig>");
        daemon_ = shr::watched_program::start({{"dbus-daemon", "--nofork", "--print-address",
                                                "--config-file=" + configuration, "--address=" + address},
                                               {},
                                               "",
                                               {STDOUT_FILENO}});
        EXPECT_TRUE(daemon_ && read_line(*daemon_).starts_with(address));
        setenv("DBUS_SESSION_BUS_ADDRESS", address.c_str(), 1);
    }
    ~test_bus() { unsetenv("DBUS_SESSION_BUS_ADDRESS"); }
    test_bus(const test_bus&) = delete;
    test_bus& operator=(const test_bus&) = delete;

    static test_bus& shared() {
        static test_bus it;
        return it;
    }

    // XDG_RUNTIME_DIR and XDG_DATA_HOME of its user.
    const std::filesystem::path& folder() const { return folder_.path(); }

    // Returns when the script has written its first line.
    program start(const std::string& script, const std::string& name = {}) const {
        program started = shr::watched_program::start(
            {{"/usr/bin/python3", "-u", test_data("/bus/" + script), name}, {}, "", {STDOUT_FILENO}});
        EXPECT_TRUE(started && !read_line(*started).empty()) << script;
        return started;
    }

  private:
    void add_service(const std::string& name, const std::string& command) const {
        write_file(folder_.path() / "dbus-1/services" / (name + ".service"),
                   "[D-BUS Service]\nName=" + name + "\nExec=" + command + "\n");
    }

    static std::string read_line(const shr::watched_program& from) {
        std::string line;
        for (char next; read(from.pipe(STDOUT_FILENO), &next, 1) == 1 && next != '\n';) line += next;
        return line;
    }

    const temporary_folder folder_;
    program daemon_;
};

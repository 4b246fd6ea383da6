// A D-Bus session bus for tests, with services in Python from tests/data/bus. Programs that a test starts use
// it, too.
#pragma once

#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdlib>
#include <memory>
#include <string>

#include "editor.h"
#include "folders.h"
#include "shr/watchedprogram.h"

namespace tests {

// Adds a program for PDF files to the desktop of editor.h. Tests start it, and it is called over the bus.
inline const std::filesystem::path& home_with_viewer() {
    static const std::filesystem::path made = [] {
        const std::filesystem::path applications = home_with_editor() / "data/applications";
        write_file(applications / "org.test.Viewer.desktop",
                   "[Desktop Entry]\nType=Application\nName=Viewer\nExec=true %u\n");
        write_file(applications / "mimeapps.list",
                   "[Default Applications]\napplication/pdf=org.test.Viewer.desktop\n");
        return home_with_editor();
    }();
    return made;
}

}  // namespace tests

class test_bus {
  public:
    using program = std::unique_ptr<shr::watched_program>;

    // `calls_at_once`: how many calls of a program may wait for an answer. The bus refuses more.
    explicit test_bus(int calls_at_once = 1'000) {
        std::filesystem::create_directories(services());
        // Services that the bus starts when they are called; the second one ends at once.
        add_service("org.test.Startable",
                    "/usr/bin/python3 '" + test_data("/bus/service.py") + "' org.test.Startable");
        add_service("org.test.Broken", "/bin/false");
        const std::string configuration = folder_.path() / "bus.conf";
        write_file(configuration,
                   "<busconfig><include>/usr/share/dbus-1/session.conf</include>"
                   "<limit name=\"max_replies_per_connection\">" +
                       std::to_string(calls_at_once) + "</limit></busconfig>");
        tell_programs();
        daemon_ = shr::watched_program::start({{"dbus-daemon", "--nofork", "--print-address",
                                                "--config-file=" + configuration, "--address=" + address_},
                                               {},
                                               "",
                                               {STDOUT_FILENO}});
        EXPECT_TRUE(daemon_ && read_line(*daemon_).starts_with(address_));
    }
    ~test_bus() { unsetenv("DBUS_SESSION_BUS_ADDRESS"); }
    test_bus(const test_bus&) = delete;
    test_bus& operator=(const test_bus&) = delete;

    static test_bus& shared() {
        static test_bus it;
        it.tell_programs();  // a test may have had a bus of its own since
        return it;
    }

    // The folder of the bus's socket. Programs that have it as XDG_RUNTIME_DIR find the bus.
    const std::filesystem::path& folder() const { return folder_.path(); }
    // The folder in which the bus finds services that it can start.
    static std::filesystem::path services() { return tests::home_with_viewer() / "data/dbus-1/services"; }

    // Starts a script of tests/data/bus. Returns when it has written its first line.
    program start(const std::string& script, const std::string& name = {}) const {
        program started =
            shr::watched_program::start({{"/usr/bin/python3", "-u", test_data("/bus/" + script), name},
                                         {},
                                         "",
                                         {STDOUT_FILENO, STDERR_FILENO}});
        EXPECT_TRUE(started && !read_line(*started).empty())
            << script << ": " << (started ? started->read_rest(STDERR_FILENO) : "not started");
        return started;
    }

  private:
    void tell_programs() const { setenv("DBUS_SESSION_BUS_ADDRESS", address_.c_str(), 1); }

    static void add_service(const std::string& name, const std::string& command) {
        write_file(services() / (name + ".service"),
                   "[D-BUS Service]\nName=" + name + "\nExec=" + command + "\n");
    }

    static std::string read_line(const shr::watched_program& from) {
        std::string line;
        for (char next; read(from.pipe(STDOUT_FILENO), &next, 1) == 1 && next != '\n';) line += next;
        return line;
    }

    const temporary_folder folder_;
    const std::string address_ = "unix:path=" + (folder_.path() / "bus").string();
    program daemon_;
};

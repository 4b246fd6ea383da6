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

    test_bus() {
        // A service that the bus starts when somebody calls it.
        std::filesystem::create_directories(folder_.path() / "dbus-1/services");
        write_file(folder_.path() / "dbus-1/services/org.test.Startable.service",
                   "[D-BUS Service]\nName=org.test.Startable\nExec=/usr/bin/python3 " +
                       test_data("/bus/service.py") + " org.test.Startable\n");
        daemon_ = shr::watched_program::start({{"dbus-daemon", "--session", "--nofork", "--print-address"},
                                               {"XDG_DATA_HOME=" + folder_.path().string()},
                                               "",
                                               {STDOUT_FILENO}});
        EXPECT_TRUE(daemon_);
        setenv("DBUS_SESSION_BUS_ADDRESS", read_line(*daemon_).c_str(), 1);
    }
    ~test_bus() { unsetenv("DBUS_SESSION_BUS_ADDRESS"); }
    test_bus(const test_bus&) = delete;
    test_bus& operator=(const test_bus&) = delete;

    static test_bus& shared() {
        static test_bus it;
        return it;
    }

    // Returns when the script has written its first line.
    program start(const std::string& script, const std::string& name = {}) const {
        program started = shr::watched_program::start(
            {{"/usr/bin/python3", "-u", test_data("/bus/" + script), name}, {}, "", {STDOUT_FILENO}});
        EXPECT_TRUE(started && !read_line(*started).empty()) << script;
        return started;
    }

  private:
    static std::string read_line(const shr::watched_program& from) {
        std::string line;
        for (char next; read(from.pipe(STDOUT_FILENO), &next, 1) == 1 && next != '\n';) line += next;
        return line;
    }

    const temporary_folder folder_;
    program daemon_;
};

// A print server for a test. Its only printer, "office", writes each job to a file.
#pragma once

#include <dlfcn.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/prctl.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <thread>

#include "endprogram.h"

namespace tests {

// Lets this program print to the server at `socket`. The CUPS library reads the variable only once in each
// thread, unless it is told to forget the server.
inline void use_print_server(const std::filesystem::path& socket) {
    setenv("CUPS_SERVER", socket.c_str(), 1);
    void* const library = dlopen("libcups.so.2", RTLD_NOW);
    if (const auto forget = reinterpret_cast<void (*)(const char*)>(dlsym(library, "cupsSetServer")))
        forget(nullptr);
}

class print_server {
  public:
    print_server() {
        namespace fs = std::filesystem;
        char folder[] = "/tmp/orvant-print-XXXXXX";
        if (!mkdtemp(folder)) return;
        folder_ = folder;
        for (const char* const each : {"spool", "cache", "run", "log", "root", "bin", "bin/backend", "out"})
            fs::create_directory(folder_ / each);
        for (const fs::path& each : {folder_, folder_ / "out"}) fs::permissions(each, fs::perms::all);
        const std::string in = folder_.string();
        std::ofstream(folder_ / "cupsd.conf")
            << "Listen " << in << "/socket\nWebInterface No\nBrowsing No\nDefaultAuthType None\n"
            << "<Location />\nOrder allow,deny\nAllow all\n</Location>\n"
            << "<Policy default>\n<Limit All>\nOrder deny,allow\n</Limit>\n</Policy>\n";
        std::ofstream(folder_ / "cups-files.conf")
            << "ServerBin " << in << "/bin\nServerRoot " << in << "/root\nRequestRoot " << in
            << "/spool\nCacheDir " << in << "/cache\nStateDir " << in << "/run\nTempDir " << in
            << "/spool\nAccessLog " << in << "/log/access\nErrorLog " << in << "/log/error\nPageLog " << in
            << "/log/page\n";
        // The backend is the program that sends a job to the printer. Its arguments are job, user, title,
        // copies, options and file. This one waits until the test has taken the job before.
        const fs::path backend = folder_ / "bin/backend/keep";
        std::ofstream(backend) << "#!/bin/sh\n[ $# -lt 5 ] && exit 0\numask 0\necho $4 >" << in
                               << "/out/copies\ncat ${6:+\"$6\"} >" << in << "/out/part\nwhile [ -e " << in
                               << "/out/printed ]; do sleep 0.05; done\nmv " << in << "/out/part " << in
                               << "/out/printed\n";
        fs::permissions(backend, fs::perms::owner_all | fs::perms::group_read | fs::perms::group_exec |
                                     fs::perms::others_read | fs::perms::others_exec);
        fs::create_symlink("/usr/lib/cups/daemon", folder_ / "bin/daemon");
        use_print_server(in + "/socket");
        process_ = fork();
        if (!process_) {
            prctl(PR_SET_PDEATHSIG, SIGKILL);
            execlp("/usr/sbin/cupsd", "cupsd", "-f", "-c", (in + "/cupsd.conf").c_str(), "-s",
                   (in + "/cups-files.conf").c_str(), nullptr);
            _exit(127);
        }
        const std::string add =
            "/usr/sbin/lpadmin -p office -E -v keep:/ -m raw 2>/dev/null && /usr/sbin/lpadmin -d office";
        for (int tries = 0; tries < 600 && std::system(add.c_str()) != 0; ++tries)
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
    }
    ~print_server() {
        if (process_ > 0) end_program(process_);
        std::error_code none;
        std::filesystem::remove_all(folder_, none);
        unsetenv("CUPS_SERVER");
    }
    print_server(const print_server&) = delete;

    // Waits for the next print job, and returns the file with its data.
    std::filesystem::path next() {
        const std::filesystem::path printed = folder_ / "out/printed",
                                    mine = folder_ / ("job" + std::to_string(++jobs_));
        for (int tries = 0; tries < 1200 && !std::filesystem::exists(printed); ++tries)
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
        std::error_code failure;
        std::filesystem::rename(printed, mine, failure);
        EXPECT_FALSE(failure) << "nothing was printed";
        return mine;
    }

  private:
    std::filesystem::path folder_;
    pid_t process_ = -1;
    int jobs_ = 0;
};

}  // namespace tests

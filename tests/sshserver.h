// An ssh server for a test, through which this machine plays another one, and an `ssh` command, first in
// PATH, that knows these hosts: `office` is this machine, `stranger` refuses our key, `impostor` has another
// host key than before, and `gone` doesn't answer.
#pragma once

#include <gtest/gtest.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <string>

#include "folders.h"
#include "freeport.h"
#include "shr/watchedprogram.h"

class ssh_server {
  public:
    // Commands that run over ssh get `folder` as XDG_RUNTIME_DIR and as HOME, because the start-up files of
    // the user's own shell may take long. They have the XDG_DATA_HOME of this program.
    explicit ssh_server(const std::filesystem::path& folder) {
        for (const char* const key : {"host", "user", "other"})
            run({"ssh-keygen", "-q", "-t", "ed25519", "-N", "", "-f", in(key)});
        const std::string port = std::to_string(free_port());
        std::error_code only_for_root;
        std::filesystem::create_directory("/run/sshd", only_for_root);
        write_file(in("server"), "Port " + port + "\nListenAddress 127.0.0.1\nHostKey " + in("host") +
                                     "\nAuthorizedKeysFile " + in("user.pub") +
                                     "\nStrictModes no\nUsePAM no\nPidFile none\nSetEnv XDG_RUNTIME_DIR=" +
                                     folder.string() + " XDG_DATA_HOME=" + std::getenv("XDG_DATA_HOME") +
                                     " HOME=" + folder.string() + "\n");
        write_file(in("known"), "office " + read_file(in("host.pub")));
        write_file(in("outdated"), "office " + read_file(in("other.pub")));
        write_file(in("client"),
                   "Host stranger\n  IdentityFile " + in("other") + "\nHost impostor\n  UserKnownHostsFile " +
                       in("outdated") + "\nHost gone\n  Port 1\nHost *\n  HostName 127.0.0.1\n  Port " +
                       port + "\n  HostKeyAlias office\n  UserKnownHostsFile " + in("known") +
                       "\n  IdentitiesOnly yes\nHost * !stranger\n  IdentityFile " + in("user") + "\n");
        write_file(in("ssh"), "#!/bin/sh\nexec /usr/bin/ssh -F " + in("client") + " \"$@\"\n");
        std::filesystem::permissions(in("ssh"), std::filesystem::perms::owner_all);
        setenv("PATH", (folder_.path().string() + ":" + path_).c_str(), 1);
        server_ = shr::watched_program::start(
            {{"/usr/sbin/sshd", "-D", "-e", "-f", in("server")}, {}, "", {STDERR_FILENO}});
        EXPECT_TRUE(server_);
        char first;  // its first output says that it listens
        EXPECT_EQ(read(server_->pipe(STDERR_FILENO), &first, 1), 1);
    }
    ~ssh_server() { setenv("PATH", path_.c_str(), 1); }
    ssh_server(const ssh_server&) = delete;
    ssh_server& operator=(const ssh_server&) = delete;

  private:
    std::string in(const std::string& name) const { return (folder_.path() / name).string(); }

    static void run(const std::vector<std::string>& words) {
        const auto program = shr::watched_program::start({words});
        EXPECT_TRUE(program && program->wait()->code == 0) << words[0];
    }

    const temporary_folder folder_;
    const std::string path_ = std::getenv("PATH");
    std::unique_ptr<shr::watched_program> server_;
};

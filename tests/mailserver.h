// Mail servers of a test's own: Dovecot takes messages by SMTP and serves them by IMAP, with the password
// "secret". Between both, aiosmtpd puts them into the Maildir that Dovecot serves, and knows nobody whose
// address begins with "stranger".
#pragma once

#include <gtest/gtest.h>
#include <netinet/in.h>
#include <pwd.h>
#include <sys/socket.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <string>
#include <thread>

#include "folders.h"
#include "shr/watchedprogram.h"

class mail_server {
  public:
    mail_server() {
        const passwd* user = getpwuid(getuid());
        const std::string self = user ? user->pw_name : "root";
        const bool is_root = getuid() == 0;
        // Dovecot gives nobody mail as root, and aiosmtpd works as nobody then.
        const passwd* owner = is_root ? getpwnam("nobody") : user;
        const std::string ids =
            "uid=" + std::to_string(owner->pw_uid) + " gid=" + std::to_string(owner->pw_gid);
        std::filesystem::permissions(folder_.path(), std::filesystem::perms(0755));
        std::filesystem::create_directory(maildir());
        for (const char* each : {"cur", "new", "tmp"}) std::filesystem::create_directory(maildir() / each);
        for (const char* each : {"", "cur", "new", "tmp"})
            EXPECT_EQ(chown((maildir() / each).c_str(), owner->pw_uid, owner->pw_gid), 0);
        write_file(in("handler.py"),
                   "from aiosmtpd.handlers import Mailbox\n"
                   "class Handler(Mailbox):\n"
                   "    async def handle_RCPT(self, server, session, envelope, address, options):\n"
                   "        if address.startswith('stranger'): return '550 nobody of that name'\n"
                   "        envelope.rcpt_tos.append(address)\n"
                   "        return '250 OK'\n");
        const int relay = free_port();
        std::vector<std::string> words{"/usr/bin/python3",
                                       "-m",
                                       "aiosmtpd",
                                       "-l",
                                       "127.0.0.1:" + std::to_string(relay),
                                       "-c",
                                       "handler.Handler",
                                       maildir().string()};
        if (!is_root) words.insert(words.begin() + 3, "-n");
        relay_ = shr::watched_program::start({words, {"PYTHONPATH=" + folder_.path().string()}});
        std::string logins;
        if (!is_root)
            logins = "default_internal_user = " + self + "\ndefault_login_user = " + self +
                     "\ndefault_internal_group = " + std::to_string(getgid()) + "\n";
        const auto login = [](const std::string& protocol, int port) {
            return "service " + protocol + "-login {\n  chroot =\n  inet_listener " + protocol +
                   " {\n    port = " + std::to_string(port) + "\n  }\n}\n";
        };
        write_file(
            in("conf"),
            "protocols = imap submission\nlisten = 127.0.0.1\nssl = no\ndisable_plaintext_auth = no\n"
            "base_dir = " +
                in("run") + "\nlog_path = " + in("log") + "\nmail_location = maildir:" + maildir().string() +
                "\nfirst_valid_uid = 1\nhostname = localhost\n" + logins +
                "passdb {\n  driver = static\n  args = password=secret\n}\nuserdb {\n  driver = static\n" +
                "  args = " + ids + " home=" + folder_.path().string() +
                "\n}\nservice anvil {\n  chroot =\n}\nservice stats {\n  chroot =\n}\n" +
                "submission_relay_host = 127.0.0.1\nsubmission_relay_port = " + std::to_string(relay) + "\n" +
                login("imap", imap) +
                "service imap-login {\n  inet_listener imaps {\n    port = 0\n  }\n}\n" +
                login("submission", smtp));
        server_ = shr::watched_program::start({{"/usr/sbin/dovecot", "-F", "-c", in("conf")}});
        for (const int port : {relay, imap, smtp}) EXPECT_TRUE(answers(port)) << read_log();
    }
    mail_server(const mail_server&) = delete;
    mail_server& operator=(const mail_server&) = delete;

    std::filesystem::path maildir() const { return folder_.path() / "mail"; }
    std::string read_log() const { return std::filesystem::exists(in("log")) ? read_file(in("log")) : ""; }

    const int imap = free_port(), smtp = free_port();

  private:
    std::string in(const std::string& name) const { return (folder_.path() / name).string(); }

    static sockaddr_in loopback(int port) {
        return {AF_INET, htons(static_cast<std::uint16_t>(port)), {htonl(INADDR_LOOPBACK)}, {}};
    }
    static int free_port() {
        const int found = socket(AF_INET, SOCK_STREAM, 0);
        sockaddr_in address = loopback(0);
        socklen_t size = sizeof address;
        EXPECT_EQ(bind(found, reinterpret_cast<sockaddr*>(&address), size), 0);
        getsockname(found, reinterpret_cast<sockaddr*>(&address), &size);
        close(found);
        return ntohs(address.sin_port);
    }
    static bool answers(int port) {
        for (int tries = 0; tries < 200; ++tries) {
            const int client = socket(AF_INET, SOCK_STREAM, 0);
            const sockaddr_in address = loopback(port);
            const bool is_there =
                connect(client, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
            close(client);
            if (is_there) return true;
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
        }
        return false;
    }

    const temporary_folder folder_;
    std::unique_ptr<shr::watched_program> relay_, server_;
};

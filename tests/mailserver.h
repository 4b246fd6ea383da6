// Mail servers for a test: Dovecot takes messages by SMTP and passes them to aiosmtpd, which puts them into
// the Maildir that Dovecot serves by IMAP. The password is "secret". Addresses that begin with "stranger" are
// refused.
#pragma once

#include <grp.h>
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
#include "freeport.h"
#include "shr/watchedprogram.h"

class mail_server {
  public:
    mail_server() {
        std::filesystem::permissions(folder_.path(), std::filesystem::perms(0755));
        for (const char* each : {"", "cur", "new", "tmp"}) {
            std::filesystem::create_directory(maildir() / each);
            EXPECT_EQ(chown((maildir() / each).c_str(), owner_.pw_uid, owner_.pw_gid), 0);
        }
        const auto made = shr::watched_program::start(
            {{"openssl", "req", "-x509", "-newkey", "ec", "-pkeyopt", "ec_paramgen_curve:prime256v1",
              "-nodes", "-subj", "/CN=mail", "-addext", "subjectAltName=IP:127.0.0.1", "-keyout", in("key"),
              "-out", certificate()}});
        EXPECT_TRUE(made && made->wait()->code == 0);
        // Another program may have taken a port that was free a moment ago.
        bool is_up = false;
        for (int tries = 0; !is_up && tries < 3; ++tries) is_up = start();
        EXPECT_TRUE(is_up) << read_log();
    }
    mail_server(const mail_server&) = delete;
    mail_server& operator=(const mail_server&) = delete;

    std::filesystem::path maildir() const { return folder_.path() / "mail"; }
    // The file with the server's own certificate, for 127.0.0.1.
    std::string certificate() const { return in("certificate"); }
    std::string read_log() const { return read_file(in("log")); }

    // Runs Python code and returns what it prints. The code has the Maildir as `dir`, its messages as `box`,
    // oldest first, and `add`, which puts a message there.
    std::string python(const std::string& code) const {
        const auto program = shr::watched_program::start({{"/usr/bin/python3", "-c", R"(
import sys, mailbox, email, email.policy, os
from email.message import EmailMessage
parse = lambda file: email.message_from_binary_file(file, policy=email.policy.default)
dir = mailbox.Maildir(sys.argv[1], factory=parse)
box = [dir[key] for key in sorted(dir.keys())]
def add(message):
    key = dir.add(mailbox.MaildirMessage(message))
    os.chmod(os.path.join(sys.argv[1], 'new', key), 0o666)
)" + code,
                                                           maildir().string()},
                                                          {"PYTHONIOENCODING=utf-8"},
                                                          "",
                                                          {STDOUT_FILENO}});
        return program->read_rest(STDOUT_FILENO);
    }

    int imap = 0, imaps = 0, smtp = 0;

  private:
    std::string in(const std::string& name) const { return (folder_.path() / name).string(); }

    // Starts the servers on free ports. Returns false when one doesn't answer.
    bool start() {
        for (int* const port : {&relay_port_, &imap, &imaps, &smtp}) *port = free_port();
        start_relay();
        write_file(in("conf"), configuration());
        server_ = run({"/usr/sbin/dovecot", "-F", "-c", in("conf")});
        return answers(relay_port_) && answers(imap) && answers(imaps) && answers(smtp);
    }

    // Starts a server. What it prints before it opens its log is written there, too.
    std::unique_ptr<shr::watched_program> run(std::vector<std::string> words,
                                              std::vector<std::string> environment = {}) const {
        words.insert(words.begin(), {"/bin/sh", "-c", R"(exec "$@" 2>>log)", "sh"});
        return shr::watched_program::start({std::move(words), std::move(environment), folder_.path()});
    }

    void start_relay() {
        write_file(in("handler.py"), R"(from aiosmtpd.handlers import Mailbox
class Handler(Mailbox):
    async def handle_RCPT(self, server, session, envelope, address, options):
        if address.startswith('stranger'): return '550 nobody of that name'
        envelope.rcpt_tos.append(address)
        return '250 OK'
)");
        std::vector<std::string> words{"/usr/bin/python3", "-m", "aiosmtpd"};
        if (getuid() != 0) words.push_back("-n");  // as root it changes to the user "nobody"
        const std::string place = "127.0.0.1:" + std::to_string(relay_port_);
        words.insert(words.end(), {"-l", place, "-c", "handler.Handler", maildir().string()});
        relay_ = run(std::move(words), {"PYTHONPATH=" + folder_.path().string()});
    }

    // Dovecot 2.4 can't read settings of version 2.3.
    static constexpr const char* settings_2_3 = R"(ssl_cert = <FOLDER/certificate
ssl_key = <FOLDER/key
disable_plaintext_auth = no
mail_location = maildir:FOLDER/mail
passdb {
  driver = static
  args = password=secret
}
userdb {
  driver = static
  args = uid=UID gid=GID home=FOLDER
}
)";
    static constexpr const char* settings_2_4 = R"(dovecot_config_version = 2.4.0
dovecot_storage_version = 2.4.0
ssl_server_cert_file = FOLDER/certificate
ssl_server_key_file = FOLDER/key
auth_allow_cleartext = yes
mail_driver = maildir
mail_path = FOLDER/mail
passdb static {
  password = secret
}
userdb static {
  fields {
    uid = UID
    gid = GID
    home = FOLDER
  }
}
)";

    std::string configuration() const {
        const auto version =
            shr::watched_program::start({{"/usr/sbin/dovecot", "--version"}, {}, "", {STDOUT_FILENO}});
        std::string text = version->read_rest(STDOUT_FILENO).starts_with("2.3") ? settings_2_3 : settings_2_4;
        text += R"(protocols = imap submission
listen = 127.0.0.1
auth_failure_delay = 0
base_dir = FOLDER/runRELAY
state_dir = FOLDER
log_path = FOLDER/log
first_valid_uid = 1
hostname = localhost
service anvil {
  chroot =
  unix_listener anvil-auth-penalty {
    mode = 0
  }
}
service stats {
  chroot =
}
service imap-login {
  chroot =
  inet_listener imap {
    port = IMAP
  }
  inet_listener imaps {
    port = SECURED
  }
}
service submission-login {
  chroot =
  inet_listener submission {
    port = SMTP
  }
  inet_listener submissions {
    port = 0
  }
}
submission_relay_host = 127.0.0.1
submission_relay_port = RELAY
)";
        if (getuid() != 0)
            text +=
                "default_internal_user = USER\ndefault_login_user = USER\ndefault_internal_group = GROUP\n";
        const std::pair<std::string, std::string> values[] = {
            {"UID", std::to_string(owner_.pw_uid)},
            {"GID", std::to_string(owner_.pw_gid)},
            {"USER", owner_.pw_name},
            {"GROUP", getgrgid(owner_.pw_gid)->gr_name},
            {"IMAP", std::to_string(imap)},
            {"SECURED", std::to_string(imaps)},
            {"SMTP", std::to_string(smtp)},
            {"RELAY", std::to_string(relay_port_)},
            {"FOLDER", folder_.path().string()}};  // last, as its path may contain one of the other names
        for (const auto& [name, value] : values)
            for (std::size_t at; (at = text.find(name)) != text.npos;) text.replace(at, name.size(), value);
        return text;
    }

    static sockaddr_in loopback(int port) {
        return {AF_INET, htons(static_cast<std::uint16_t>(port)), {htonl(INADDR_LOOPBACK)}, {}};
    }
    static bool answers(int port) {
        for (int tries = 0; tries < 600; ++tries) {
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

    // Dovecot serves no mail to users with the id of root.
    const passwd owner_ = getuid() ? *getpwuid(getuid()) : *getpwnam("nobody");
    int relay_port_ = 0;
    const temporary_folder folder_;
    std::unique_ptr<shr::watched_program> relay_, server_;
};

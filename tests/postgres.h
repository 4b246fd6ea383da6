// A PostgreSQL server for tests, with its files and its Unix socket in a temporary folder. It ends with this
// object, or with the process. Starting a server takes a second, so tests share one and take a database each:
//
//     const shr::db::settings login = postgres_server::shared().new_database();
//     script_program("gridlets/copying.sru", {{"@CONNECTION@", connection_lines(login, "there")}}).run();
#pragma once

#include <fcntl.h>
#include <grp.h>
#include <pwd.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <stdexcept>
#include <thread>
#include <utility>

#include "shr/database.h"
#include "win/utf8.h"

// Failures are thrown as std::runtime_error.
class postgres_server {
  public:
    postgres_server() {
        // A test may have set another temporary folder, or its path may be too long for a socket.
        char folder[] = "/tmp/orvant-postgres-XXXXXX";
        if (!mkdtemp(folder) || chown(folder, owner_.pw_uid, owner_.pw_gid))
            throw std::runtime_error("no folder for PostgreSQL");
        folder_ = folder;
        try {
            waitpid(
                spawn("initdb", {"-U", "admin", "-E", "UTF8", "--locale=C", "--no-sync", "--wal-segsize=1"}),
                nullptr, 0);
            std::ofstream(folder_ / "data/pg_hba.conf")
                << "local all admin trust\nlocal all all scram-sha-256\n";
            start();
            administer(u"create role tester login password 'secret word'");
        } catch (...) {
            remove();
            throw;
        }
    }
    ~postgres_server() { remove(); }
    postgres_server(const postgres_server&) = delete;
    postgres_server& operator=(const postgres_server&) = delete;

    static postgres_server& shared() {
        static postgres_server it;
        return it;
    }

    // Makes an empty database, and returns the login of its owner.
    shr::db::settings new_database() {
        const std::u16string name = u"test" + win::from_utf8(std::to_string(++databases_));
        administer(u"create database " + name + u" owner tester strategy file_copy");
        return {u"PostgreSQL", name, folder_.u16string(), u"", u"tester", u"secret word"};
    }
    // The login needs no password, as checking one takes time.
    shr::db::settings new_quick_database() {
        shr::db::settings login = new_database();
        login.user = u"admin";
        login.password = u"";
        return login;
    }

    // Runs a statement with all rights.
    void administer(const std::u16string& sql) const {
        shr::db::connection connection;
        shr::db::outcome done = connection.open(administrator());
        if (done) done = shr::db::statement(connection).execute(sql);
        if (!done) throw std::runtime_error(win::to_utf8(done.message));
    }

    // Ends the server's processes at once, as a crash would.
    void kill() {
        if (!process_) return;
        ::kill(process_, SIGQUIT);
        waitpid(std::exchange(process_, 0), nullptr, 0);
    }

    void start() {
        process_ = spawn("postgres", {"-k", folder_.c_str(), "-h", "", "-F", "-c", "full_page_writes=off",
                                      "-c", "autovacuum=off", "-c", "dynamic_shared_memory_type=mmap", "-c",
                                      "shared_buffers=32MB"});
        while (!shr::db::connection().open(administrator())) {
            if (waitpid(process_, nullptr, WNOHANG) || ++waits_ > 6000) {
                std::string log;
                std::getline(std::ifstream(folder_ / "log"), log, '\0');
                throw std::runtime_error("PostgreSQL does not start\n" + log);
            }
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
    }

  private:
    shr::db::settings administrator() const {
        return {u"PostgreSQL", u"postgres", folder_.u16string(), u"", u"admin"};
    }

    static std::string path_of(const char* program) {
        std::error_code none;
        for (const auto& version : std::filesystem::directory_iterator("/usr/lib/postgresql", none))
            if (exists(version.path() / "bin" / program)) return version.path() / "bin" / program;
        throw std::runtime_error("PostgreSQL is not installed");
    }

    pid_t spawn(const char* program, std::vector<const char*> arguments) const {
        const std::string path = path_of(program);
        arguments.insert(arguments.begin(), {path.c_str(), "-D", "data"});
        arguments.push_back(nullptr);
        if (pid_t child = fork())
            return child > 0 ? child : throw std::runtime_error("no process for PostgreSQL");
        if (getuid() == 0 && (setgroups(0, nullptr) || setgid(owner_.pw_gid) || setuid(owner_.pw_uid)))
            _exit(1);
        if (chdir(folder_.c_str())) _exit(1);
        prctl(PR_SET_PDEATHSIG, SIGQUIT);
        const int log = open("log", O_WRONLY | O_CREAT | O_APPEND, 0600);
        dup2(log, STDOUT_FILENO);
        dup2(log, STDERR_FILENO);
        close_range(3, ~0u, 0);
        execv(path.c_str(), const_cast<char**>(arguments.data()));
        _exit(1);
    }

    void remove() {
        kill();
        std::error_code none;
        std::filesystem::remove_all(folder_, none);
    }

    // The server refuses to run as root.
    const passwd owner_ =
        getuid() == 0 ? *getpwnam("nobody") : passwd{.pw_uid = getuid(), .pw_gid = getgid()};
    std::filesystem::path folder_;
    pid_t process_ = 0;
    int databases_ = 0, waits_ = 0;
};

// Statements of a script that give a transaction object these settings.
inline std::string connection_lines(const shr::db::settings& login, const std::string& object = "sqlca") {
    auto line = [&](const char* field, const std::u16string& text) {
        return object + '.' + field + " = \"" + win::to_utf8(text) + "\"\n";
    };
    return line("connecttext", login.source) + line("connecttext1", login.database) +
           line("connecttext2", login.server) + line("connecttext3", login.port) +
           line("logintext1", login.user) + line("logintext2", login.password) +
           line("databaseparameters", login.parameters);
}

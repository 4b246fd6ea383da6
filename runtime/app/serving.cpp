// Serves a program's classes to CORBA clients, from the command line.
//
// The process that the user starts only watches a second one, which does the work. When that has begun to
// serve, and then crashes or ends with the exit code 2, a new one is started.
#include <chrono>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <map>
#include <mutex>
#include <thread>

#include <unistd.h>

#include "app/app.h"
#include "appserver/server.h"
#include "objmgr/processmanager.h"
#include "program.h"
#include "programlibrary.h"
#include "programversions.h"
#include "shr/watchedprogram.h"
#include "win/module.h"
#include "win/signals.h"
#include "win/utf8.h"

namespace {

constexpr int failed = 1, wants_restart = 2;
constexpr std::chrono::minutes longest_end(1);  // service managers wait little longer before they kill
constexpr char usual_address[] = "127.0.0.1:9000";
constexpr char serving_mark[] = "OV_SERVES_PROGRAM";

sigset_t ending_signals() {
    sigset_t all;
    sigemptyset(&all);
    sigaddset(&all, SIGTERM);
    sigaddset(&all, SIGINT);
    return all;
}
void wait_for_end() {
    const sigset_t ends = ending_signals();
    int came;
    sigwait(&ends, &came);
}

// Ends the process after a minute: calls and destructors may hang.
void limit_end() {
    std::thread([] {
        std::this_thread::sleep_for(longest_end);
        app::tell("What still runs after a minute is broken off");
        std::_Exit(0);
    }).detach();
}

// Returns false when an option can't be read.
bool read_options(int count, const char* const* options, appserver::serving& wanted) {
    const std::map<std::string_view, std::string*> places = {{"at", &wanted.orb.listen},
                                                             {"names", &wanted.names},
                                                             {"ssl", &wanted.orb.listen_ssl},
                                                             {"certificate", &wanted.ssl.own_file},
                                                             {"trusted", &wanted.ssl.trusted_file}};
    wanted.orb.listen = usual_address;
    for (int i = 0; i < count; ++i) {
        const std::string_view option = options[i];
        const std::size_t equals = option.find('=');
        if (option.starts_with("-ORB") && i + 1 < count) {
            wanted.orb.options.insert(wanted.orb.options.end(), {options[i], options[i + 1]});
            ++i;
        } else if (option.starts_with('-') || equals == option.npos || !equals) {
            app::tell(std::string(option) + " is no option: expected NAME=VALUE or -ORBname VALUE");
            return false;
        } else if (const auto found = places.find(option.substr(0, equals)); found != places.end()) {
            *found->second = option.substr(equals + 1);
        } else {
            wanted.properties.push_back(
                {win::from_utf8(option.substr(0, equals)), win::from_utf8(option.substr(equals + 1))});
        }
    }
    if (!wanted.orb.listen_ssl.empty() && wanted.ssl.own_file.empty()) {
        app::tell("ssl=" + wanted.orb.listen_ssl +
                  " needs certificate=FILE: the server's certificate with its key");
        return false;
    }
    return true;
}

int serve(const char* program, appserver::serving wanted) {
    const std::optional<app::program_library> library = app::find_program(program);
    if (!library) return failed;
    wanted.application = win::to_utf8(library->application);
    app::program_versions versions(program, library->path);
    if (appserver::is_switched_on(wanted.properties, u"live_edit"))
        wanted.live_library = [&versions] { return versions.latest(); };
    const app::own_heap heap;
    const char16_t* const names[] = {library->path.c_str()};
    std::uint32_t status;
    COB_THIS* const session =
        FN_RuntimeCreate(nullptr, library->application.c_str(), names, 1, heap, 0, nullptr, &status);
    if (!session) {
        app::tell_fault(program, *library);
        return failed;
    }
    ob_register_session_with_process(session);
    const bool has_ssl = !wanted.orb.listen_ssl.empty();
    const std::string address =
        wanted.orb.listen + (wanted.names.empty() ? "" : ", with names at " + wanted.names) +
        (has_ssl ? ", and with the certificate " + wanted.ssl.own_file + " at " + wanted.orb.listen_ssl : "");
    std::unique_ptr<appserver::hosted_program> served = appserver::serve(session, std::move(wanted));
    if (served) {
        const std::string ssl = has_ssl ? ", and with SSL at " + served->address(true) : "";
        std::printf("%s is served at %s%s\n", program, served->address().c_str(), ssl.c_str());
        std::fflush(stdout);
        wait_for_end();
        limit_end();
    } else {
        app::tell(std::string(program) + " can't be served at " + address);
    }
    const int code = served ? 0 : failed;
    served = nullptr;
    const bool is_alone = objmgr::leave_process(session);
    // Scripts still run on other threads: a normal exit would destroy global objects that they use.
    if (!is_alone) std::_Exit(code);
    FN_RuntimeDestroy(session);
    return code;
}

// Copies the served process's output. If writing fails it still reads, or that process would block.
void relay(int from, int to, std::atomic<bool>& has_told) {
    char piece[4096];
    for (ssize_t count; (count = read(from, piece, sizeof piece)) > 0;) {
        has_told = true;
        for (ssize_t written, done = 0; done < count; done += written)
            if ((written = write(to, piece + done, static_cast<std::size_t>(count - done))) <= 0) break;
    }
}

class watcher {
  public:
    watcher(const char* program, int count, const char* const* options) {
        request_.words = {win::to_utf8(win::module_path(nullptr)), "--serve", program};
        request_.words.insert(request_.words.end(), options, options + count);
        request_.environment.push_back(std::string(serving_mark).append("=1"));
        request_.pipes = {STDOUT_FILENO, STDERR_FILENO};
    }

    int run() {
        std::thread([this] {
            for (;;) end();
        }).detach();
        for (;;) {
            std::atomic<bool> has_served = false, ignored = false;
            {
                const std::scoped_lock lock(lock_);
                if (is_ending_) return 0;
                served_ = shr::watched_program::start(request_);
                if (!served_) return failed;
            }
            std::thread errors([&] { relay(served_->pipe(STDERR_FILENO), STDERR_FILENO, ignored); });
            relay(served_->pipe(STDOUT_FILENO), STDOUT_FILENO, has_served);
            errors.join();
            const std::optional<shr::program_end> end = served_->wait();
            const bool is_over =
                end && (end->how == shr::program_end::reason::stopped ||
                        (end->how == shr::program_end::reason::exited && end->code != wants_restart));
            if (is_over) return end->code;
            const std::scoped_lock lock(lock_);
            if (is_ending_) return 0;
            if (!has_served) return failed;  // a new process would fail in the same way
            app::tell("The server has ended, and is started again");
        }
    }

  private:
    // Handles a signal: the first one lets running calls end, a second one stops the served process at once.
    // Some programs, such as `timeout`, send two together, which count as one.
    void end() {
        wait_for_end();
        const auto now = std::chrono::steady_clock::now();
        const std::scoped_lock lock(lock_);
        if (is_ending_ && now - asked_ < std::chrono::milliseconds(500)) return;
        if (served_) is_ending_ ? served_->stop() : served_->ask_to_end();
        is_ending_ = true;
        asked_ = now;
    }

    shr::program_request request_;
    std::mutex lock_;
    std::unique_ptr<shr::watched_program> served_;
    bool is_ending_ = false;
    std::chrono::steady_clock::time_point asked_;
};

}  // namespace

int FN_ServeProgram(const char* program, int count, const char* const* options) {
    appserver::serving wanted;
    if (!read_options(count, options, wanted)) return wants_restart;
    // Other threads inherit the blocked signals, which would otherwise end the process.
    const sigset_t ends = ending_signals();
    pthread_sigmask(SIG_BLOCK, &ends, nullptr);
    if (!std::getenv(serving_mark)) {
        std::signal(SIGPIPE, SIG_IGN);  // the program that reads the output may end first
        // Never destroyed, since its thread waits for signals until the end.
        static auto& watching = *new watcher(program, count, options);
        return watching.run();
    }
    unsetenv(serving_mark);
    win::outlive_readers();
    return serve(program, std::move(wanted));
}

#include "combus/machine.h"

#include <sys/socket.h>
#include <unistd.h>

#include <sstream>
#include <thread>

#include "com/calls.h"
#include "combus/names.h"
#include "shr/watchedprogram.h"

namespace combus {

namespace {

// Runs on the other machine, whose shell knows where the user's bus is.
constexpr const char* bridge = "systemd-stdio-bridge -p \"unix:path=$XDG_RUNTIME_DIR/bus\"";
// Prints the file's real path and the name of its program, a line each. Reads the file's name from a line of
// input, so that no shell interprets it.
constexpr const char* look_for_file =
    "sh -c 'IFS= read -r file && test -f \"$file\" && file=$(realpath -- \"$file\") || exit 4; echo "
    "\"$file\"; export LC_ALL=C; "
    "type=$(gio info -a standard::content-type -- \"$file\" | sed -n \"s/^ *standard::content-type: //p\"); "
    "gio mime \"$type\" | sed -n \"1s/.*: \\(.*\\)[.]desktop$/\\1/p\"'";
constexpr int no_file = 4;

// Finds the reason of a failure in the last output of ssh, which is English everywhere.
HRESULT reason_in(const std::string& error_output) {
    for (const char* const refusal :
         {"Permission denied", "Host key verification failed", "Too many authentication"})
        if (error_output.find(refusal) != error_output.npos) return E_ACCESSDENIED;
    return RPC_E_SERVER_UNAVAILABLE;
}

std::shared_ptr<shr::watched_program> start_ssh(const std::string& server, const char* command) {
    return shr::watched_program::start({{"ssh", "-T", "-o", "BatchMode=yes", "-o", "ConnectTimeout=10", "-o",
                                         "ServerAliveInterval=15", "--", server, command},
                                        {},
                                        "",
                                        {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO}});
}

opened_bus open_through(shr::watched_program& ssh) {
    opened_bus opened{nullptr, ssh.take_pipe(STDOUT_FILENO), ssh.take_pipe(STDIN_FILENO)};
    if (sd_bus_new(&opened.bus) < 0 || sd_bus_set_fd(opened.bus, opened.input, opened.output) < 0 ||
        sd_bus_set_bus_client(opened.bus, 1) < 0 || sd_bus_start(opened.bus) < 0)
        opened.bus = sd_bus_unref(opened.bus);
    return opened;
}

}  // namespace

HRESULT machines::reach(const std::string& server, std::shared_ptr<connection>& bus) {
    {
        const std::scoped_lock holding(lock_);
        const auto known = reached_.find(server);
        if (known != reached_.end() && !known->second->has_ended()) {
            bus = known->second;
            return S_OK;
        }
    }
    const std::shared_ptr<shr::watched_program> ssh = start_ssh(server, bridge);
    if (!ssh) return RPC_E_SERVER_UNAVAILABLE;
    bus = connection::start(open_through(*ssh), ssh);
    if (!is_running(bus, "org.freedesktop.DBus")) {
        ssh->stop();
        return reason_in(ssh->read_rest(STDERR_FILENO));
    }
    const std::scoped_lock holding(lock_);
    reached_[server] = bus;
    return S_OK;
}

HRESULT machines::find_file(const std::string& server, const std::string& file, found_file& found) {
    if (file.find_first_of(std::string_view("\n\0", 2)) != file.npos) return MK_E_CANTOPENFILE;
    const std::shared_ptr<shr::watched_program> ssh = start_ssh(server, look_for_file);
    if (!ssh) return RPC_E_SERVER_UNAVAILABLE;
    const std::string line = file + '\n';
    const auto sent = send(ssh->pipe(STDIN_FILENO), line.data(), line.size(), MSG_NOSIGNAL);
    const auto waiting = std::make_shared<com::outgoing_call>();
    std::thread([ssh, waiting] {
        ssh->wait();
        waiting->answered();
    }).detach();
    if (const HRESULT waited = waiting->wait(); FAILED(waited)) {
        ssh->stop();
        return waited;
    }
    const int code = ssh->wait()->code;
    if (code == no_file) return MK_E_CANTOPENFILE;
    if (code != 0 || sent < 0) return reason_in(ssh->read_rest(STDERR_FILENO));
    std::istringstream answer(ssh->read_rest(STDOUT_FILENO));
    std::getline(answer, found.path);
    std::getline(answer, found.program);
    return S_OK;
}

}  // namespace combus

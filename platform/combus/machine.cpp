#include "combus/machine.h"

#include <unistd.h>

#include "combus/names.h"
#include "shr/watchedprogram.h"

namespace combus {

namespace {

// ssh writes its last words in English everywhere.
HRESULT reason_in(const std::string& last_words) {
    for (const char* const refusal :
         {"Permission denied", "Host key verification failed", "Too many authentication"})
        if (last_words.find(refusal) != last_words.npos) return E_ACCESSDENIED;
    return RPC_E_SERVER_UNAVAILABLE;
}

// The shell over there knows where its user's bus is.
std::shared_ptr<shr::watched_program> start_ssh(const std::string& server) {
    return shr::watched_program::start(
        {{"ssh", "-T", "-o", "BatchMode=yes", "-o", "ConnectTimeout=10", "--", server,
          "systemd-stdio-bridge -p \"unix:path=$XDG_RUNTIME_DIR/bus\""},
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
    const std::shared_ptr<shr::watched_program> ssh = start_ssh(server);
    if (!ssh) return RPC_E_SERVER_UNAVAILABLE;
    bus = connection::start([ssh] { return open_through(*ssh); });
    if (!is_running(bus, "org.freedesktop.DBus")) {
        ssh->stop();
        return reason_in(ssh->read_rest(STDERR_FILENO));
    }
    const std::scoped_lock holding(lock_);
    reached_[server] = bus;
    return S_OK;
}

}  // namespace combus

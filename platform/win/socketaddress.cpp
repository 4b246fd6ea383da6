// The addresses of streams: ports, and the names of pipes.
//
// The pipe NAME is the socket NAME in pipe_folder(). There, capital letters of ASCII are small, and each byte
// that is no letter or digit is written as %XX, so no name leads out of the folder. The program that listens
// holds the lock of the file NAME.lock. A socket whose lock is free was left behind by a program that was
// killed, and is replaced.
#include <fcntl.h>
#include <netdb.h>
#include <sys/file.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <sys/un.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <string>

#include "win/error.h"
#include "win/path.h"
#include "win/socket.h"
#include "win/utf8.h"

namespace win {

namespace {

constexpr int waiting_programs = 128;

// Sets the last error from errno, and closes the descriptor.
std::nullptr_t give_up(int descriptor) {
    switch (errno) {
        case ECONNREFUSED:
        case ENOENT:
        case ETIMEDOUT:
        case EHOSTUNREACH:
        case ENETUNREACH: SetLastError(ERROR_FILE_NOT_FOUND); break;
        case EADDRINUSE:
        case EWOULDBLOCK: SetLastError(ERROR_SHARING_VIOLATION); break;
        case EADDRNOTAVAIL: SetLastError(ERROR_INVALID_PARAMETER); break;
        default: fail_with_errno();
    }
    if (descriptor >= 0) close(descriptor);
    return nullptr;
}

bool connect_whole(int descriptor, const sockaddr* address, socklen_t size) {
    if (!connect(descriptor, address, size)) return true;
    if (errno != EINTR) return false;
    // After a signal the connecting goes on by itself, and a second call waits for it.
    while (connect(descriptor, address, size)) {
        if (errno == EISCONN) return true;
        if (errno != EINTR && errno != EALREADY) return false;
    }
    return true;
}

struct addresses {
    addrinfo* first = nullptr;

    addresses(std::u16string_view host, std::u16string_view port) {
        addrinfo wanted{};
        wanted.ai_socktype = SOCK_STREAM;
        // Without a host only IPv4 is used, so that both ends mean the same address.
        wanted.ai_family = host.empty() ? AF_INET : AF_UNSPEC;
        const std::string host_name = to_utf8(host), port_name = to_utf8(port);
        // getaddrinfo would take the lower 16 bits of a larger number.
        constexpr unsigned long last_port = 65535;
        const bool is_port = !port.empty() && std::strtoul(port_name.c_str(), nullptr, 10) <= last_port;
        const int failure = !is_port ? EAI_SERVICE
                                     : getaddrinfo(host.empty() ? nullptr : host_name.c_str(),
                                                   port_name.c_str(), &wanted, &first);
        if (failure) SetLastError(failure == EAI_SERVICE ? ERROR_INVALID_PARAMETER : ERROR_FILE_NOT_FOUND);
    }
    ~addresses() {
        if (first) freeaddrinfo(first);
    }
    addresses(const addresses&) = delete;
    addresses& operator=(const addresses&) = delete;
};

int open_socket(const addrinfo& address) {
    return socket(address.ai_family, address.ai_socktype | SOCK_CLOEXEC, address.ai_protocol);
}

// Returns the folder of the pipes, and makes it if missing. Empty when other users own it or may enter.
std::string pipe_folder() {
    const char* const session = std::getenv("XDG_RUNTIME_DIR");
    const std::string path = session && *session == '/' ? std::string(session) + "/orvant"
                                                        : "/tmp/orvant-" + std::to_string(geteuid());
    if (mkdir(path.c_str(), 0700) && errno != EEXIST) return fail_with_errno(), std::string();
    struct stat found;
    if (lstat(path.c_str(), &found)) return fail_with_errno(), std::string();
    if (S_ISDIR(found.st_mode) && found.st_uid == geteuid() && !(found.st_mode & 077)) return path;
    SetLastError(ERROR_ACCESS_DENIED);
    return {};
}

std::string file_name_of(std::u16string_view name) {
    std::string result;
    for (const char letter : to_utf8(name)) {
        const auto byte = static_cast<unsigned char>(letter);
        char text[4] = {letter};
        if (byte >= 'A' && byte <= 'Z')
            text[0] = static_cast<char>(letter + 32);
        else if (!(byte >= 'a' && byte <= 'z') && !(byte >= '0' && byte <= '9'))
            std::snprintf(text, sizeof text, "%%%02X", byte);
        result += text;
    }
    return result;
}

std::u16string name_of_file(std::string_view file) {
    std::string result;
    for (std::size_t i = 0; i < file.size(); ++i) {
        unsigned value = static_cast<unsigned char>(file[i]);
        if (file[i] == '%' && std::sscanf(std::string(file.substr(i + 1, 2)).c_str(), "%2X", &value) == 1)
            i += 2;
        result += static_cast<char>(value);
    }
    return from_utf8(result);
}

// Returns false when the name is empty or too long, or when pipe_folder() fails.
bool find_pipe(std::u16string_view name, sockaddr_un& address) {
    const std::string folder = pipe_folder();
    if (folder.empty()) return false;
    const std::string path = folder + "/" + file_name_of(name);
    if (name.empty() || path.size() >= sizeof address.sun_path) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return false;
    }
    address = {};
    address.sun_family = AF_UNIX;
    std::memcpy(address.sun_path, path.c_str(), path.size() + 1);
    return true;
}

}  // namespace

std::unique_ptr<stream> connect_port(std::u16string_view host, std::u16string_view port) {
    const addresses found(host, port);
    for (const addrinfo* address = found.first; address; address = address->ai_next) {
        const int descriptor = open_socket(*address);
        if (descriptor >= 0 && connect_whole(descriptor, address->ai_addr, address->ai_addrlen))
            return stream::take(descriptor);
        give_up(descriptor);
    }
    return nullptr;
}

std::unique_ptr<stream_listener> listen_port(std::u16string_view host, std::u16string_view port) {
    const addresses found(host, port);
    for (const addrinfo* address = found.first; address; address = address->ai_next) {
        const int descriptor = open_socket(*address);
        const int on = 1;
        if (descriptor >= 0 && !setsockopt(descriptor, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on) &&
            !bind(descriptor, address->ai_addr, address->ai_addrlen) && !listen(descriptor, waiting_programs))
            return std::make_unique<stream_listener>(descriptor, -1);
        give_up(descriptor);
    }
    return nullptr;
}

std::unique_ptr<stream> connected(int descriptor) {
    return descriptor < 0 ? give_up(descriptor) : stream::take(descriptor);
}

std::unique_ptr<stream_listener> listening(int descriptor) {
    return descriptor < 0 ? give_up(descriptor) : std::make_unique<stream_listener>(descriptor, -1);
}

std::unique_ptr<stream> connect_pipe(std::u16string_view name) {
    sockaddr_un address;
    if (!find_pipe(name, address)) return nullptr;
    const int descriptor = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    if (descriptor < 0 || !connect_whole(descriptor, reinterpret_cast<sockaddr*>(&address), sizeof address))
        return give_up(descriptor);
    return stream::take(descriptor);
}

std::unique_ptr<stream_listener> listen_pipe(std::u16string_view name) {
    sockaddr_un address;
    if (!find_pipe(name, address)) return nullptr;
    const std::string lock_path = std::string(address.sun_path) + ".lock";
    const int lock = open(lock_path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600);
    if (lock < 0 || flock(lock, LOCK_EX | LOCK_NB)) return give_up(lock);
    unlink(address.sun_path);
    const int descriptor = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    if (descriptor < 0 || bind(descriptor, reinterpret_cast<sockaddr*>(&address), sizeof address) ||
        listen(descriptor, waiting_programs)) {
        give_up(descriptor);
        close(lock);
        return nullptr;
    }
    return std::make_unique<stream_listener>(descriptor, lock);
}

std::vector<std::u16string> pipes_named(std::u16string_view beginning) {
    const std::string wanted = file_name_of(beginning);
    std::vector<std::pair<std::int64_t, std::string>> found;
    const std::string folder = pipe_folder();
    const auto files = names_in(folder);
    if (!files) return {};
    for (const std::string& file : *files) {
        struct stat status;
        if (file.starts_with(wanted) && stat((folder + '/' + file).c_str(), &status) == 0 &&
            S_ISSOCK(status.st_mode))
            found.emplace_back(status.st_mtim.tv_sec * 1'000'000'000 + status.st_mtim.tv_nsec, file);
    }
    std::ranges::sort(found);
    std::vector<std::u16string> names;
    for (const auto& [time, file] : found) names.push_back(name_of_file(file));
    return names;
}

}  // namespace win

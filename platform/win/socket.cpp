#include "win/socket.h"

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <sys/uio.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>

#include "win/error.h"

namespace win {

stream::~stream() { close(descriptor_); }

std::int64_t stream::read(std::span<char> room) {
    for (;;) {
        const ssize_t count = recv(descriptor_, room.data(), room.size(), 0);
        if (count >= 0) return count;
        if (errno != EINTR) return fail_with_errno(), -1;
    }
}

void stream::wait_for_bytes() {
    pollfd state{descriptor_, POLLIN, 0};
    while (poll(&state, 1, -1) < 0 && errno == EINTR) {
    }
}

bool stream::read_all(std::span<char> room) {
    while (!room.empty()) {
        const std::int64_t count = read(room);
        if (count <= 0) return false;
        room = room.subspan(static_cast<std::size_t>(count));
    }
    return true;
}

// Returns how much sendmsg() takes, or -1 with errno.
static ssize_t send_parts(int descriptor, std::string_view bytes, std::string_view more, int flags) {
    std::array<iovec, 2> parts{
        {{const_cast<char*>(bytes.data()), bytes.size()}, {const_cast<char*>(more.data()), more.size()}}};
    msghdr message{};
    message.msg_iov = parts.data();
    message.msg_iovlen = parts.size();
    ssize_t count;
    do count = sendmsg(descriptor, &message, MSG_NOSIGNAL | flags);
    while (count < 0 && errno == EINTR);
    return count;
}

bool stream::write(std::string_view bytes, std::string_view more) {
    while (!bytes.empty() || !more.empty()) {
        const ssize_t count = send_parts(descriptor_, bytes, more, 0);
        if (count < 0) return fail_with_errno();
        const auto written = static_cast<std::size_t>(count);
        const std::size_t first = std::min(written, bytes.size());
        bytes.remove_prefix(first);
        more.remove_prefix(written - first);
    }
    return true;
}

std::int64_t stream::write_some(std::string_view bytes, std::string_view more) {
    const ssize_t count = send_parts(descriptor_, bytes, more, MSG_DONTWAIT);
    if (count >= 0) return count;
    if (errno == EAGAIN || errno == EWOULDBLOCK) return 0;
    return fail_with_errno(), -1;
}

bool stream::wait_for_room(std::uint32_t milliseconds) {
    pollfd state{descriptor_, POLLOUT, 0};
    return poll(&state, 1, static_cast<int>(milliseconds)) != 0;
}

void stream::limit_writing(std::uint32_t milliseconds) {
    const timeval time{milliseconds / 1000, static_cast<suseconds_t>(milliseconds % 1000 * 1000)};
    setsockopt(descriptor_, SOL_SOCKET, SO_SNDTIMEO, &time, sizeof time);
}

void stream::stop() { shutdown(descriptor_, SHUT_RDWR); }

static bool is_pipe(int descriptor) {
    int family = 0;
    socklen_t size = sizeof family;
    return !getsockopt(descriptor, SOL_SOCKET, SO_DOMAIN, &family, &size) && family == AF_UNIX;
}

// Sends small messages at once, and notices when the other machine has gone.
static void set_up_port(int descriptor) {
    const int on = 1;
    setsockopt(descriptor, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
    setsockopt(descriptor, SOL_SOCKET, SO_KEEPALIVE, &on, sizeof on);
}

std::unique_ptr<stream> stream::take(int descriptor) {
    auto taken = std::make_unique<stream>(descriptor);
    if (!is_pipe(descriptor)) {
        set_up_port(descriptor);
        return taken;
    }
    ucred other{};
    socklen_t size = sizeof other;
    if (!getsockopt(descriptor, SOL_SOCKET, SO_PEERCRED, &other, &size) && other.uid == geteuid())
        return taken;
    SetLastError(ERROR_ACCESS_DENIED);
    return nullptr;
}

stream_listener::~stream_listener() {
    stop();
    close(descriptor_);
    if (lock_ >= 0) close(lock_);
}

std::unique_ptr<stream> stream_listener::accept() {
    while (!stopped_) {
        const int descriptor = accept4(descriptor_, nullptr, nullptr, SOCK_CLOEXEC);
        if (descriptor >= 0) {
            if (auto taken = stream::take(descriptor)) return taken;
        } else if (errno == EBADF || errno == EINVAL || errno == ENOTSOCK) {
            break;
        } else if (errno == EMFILE || errno == ENFILE || errno == ENOBUFS || errno == ENOMEM) {
            // Descriptors or memory are short: programs that want to connect wait until some are free.
            poll(nullptr, 0, 50);
        }
    }
    return nullptr;
}

void stream_listener::stop() {
    if (stopped_.exchange(true)) return;
    // The pipe's name is removed first: a program that still found it would wait for an answer.
    sockaddr_storage address{};
    socklen_t size = sizeof address;
    if (lock_ >= 0 && !getsockname(descriptor_, reinterpret_cast<sockaddr*>(&address), &size))
        unlink(reinterpret_cast<const char*>(&address) + sizeof address.ss_family);
    shutdown(descriptor_, SHUT_RDWR);
}

std::uint16_t stream_listener::port() const {
    sockaddr_storage address{};
    socklen_t size = sizeof address;
    if (getsockname(descriptor_, reinterpret_cast<sockaddr*>(&address), &size)) return 0;
    if (address.ss_family == AF_INET) return ntohs(reinterpret_cast<const sockaddr_in&>(address).sin_port);
    if (address.ss_family == AF_INET6) return ntohs(reinterpret_cast<const sockaddr_in6&>(address).sin6_port);
    return 0;
}

}  // namespace win

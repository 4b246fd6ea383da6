// Ports for servers that have to be told one.
#pragma once

#include <netinet/in.h>
#include <sys/socket.h>

#include <stdexcept>

// Nobody else gets it while this program runs: a socket that never listens has it, and lets servers have it,
// too, which reuse their addresses.
inline int free_port() {
    const int keeper = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0), on = 1;
    sockaddr_in address{AF_INET, 0, {htonl(INADDR_LOOPBACK)}, {}};
    socklen_t size = sizeof address;
    auto* const plain = reinterpret_cast<sockaddr*>(&address);
    if (setsockopt(keeper, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on) || bind(keeper, plain, size) ||
        getsockname(keeper, plain, &size))
        throw std::runtime_error("no port is free");
    return ntohs(address.sin_port);
}

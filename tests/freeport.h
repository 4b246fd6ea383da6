#pragma once

#include <netinet/in.h>
#include <sys/socket.h>

#include <stdexcept>

// Returns a port for a server that can't choose one by itself. No other program gets the port while this one
// runs: a socket is bound to it and never listens. Servers that reuse addresses can still listen there.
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

// A web server on this machine whose answers a test gives. It serves one connection after the other. An
// answer by HTTP/1.1 keeps the connection, any other closes it. Clients that keep a connection must end
// before the server does.
#pragma once

#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <chrono>
#include <functional>
#include <string>
#include <thread>

class web_server {
  public:
    explicit web_server(std::function<std::string(const std::string& request)> answer)
        : answer_(std::move(answer)) {
        sockaddr_in address{AF_INET, 0, {htonl(INADDR_LOOPBACK)}, {}};
        socklen_t size = sizeof address;
        auto* plain = reinterpret_cast<sockaddr*>(&address);
        EXPECT_TRUE(!bind(socket_, plain, size) && !listen(socket_, 4) &&
                    !getsockname(socket_, plain, &size));
        port = ntohs(address.sin_port);
        thread_ = std::thread([this] {
            for (int client; (client = accept(socket_, nullptr, nullptr)) >= 0; close(client)) {
                ++connections;
                serve(client);
            }
        });
    }
    ~web_server() {
        shutdown(socket_, SHUT_RDWR);
        thread_.join();
        close(socket_);
    }

    int port;
    std::atomic<int> connections = 0;
    std::atomic<int> pause = 0;              // milliseconds after each byte of an answer
    std::atomic<bool> is_body_slow = false;  // pauses only after the bytes of the body

    static std::string path(const std::string& request) {
        const std::size_t start = request.find(' ') + 1;
        return request.substr(start, request.find(' ', start) - start);
    }

  private:
    void serve(int client) {
        for (std::string request; !(request = read_request(client)).empty();) {
            const std::string response = answer_(request);
            std::size_t piece = is_body_slow ? response.find("\r\n\r\n") + 4 : pause ? 1 : response.size();
            for (std::size_t sent = 0; sent < response.size();
                 sent += std::exchange(piece, pause ? 1 : piece)) {
                if (send(client, &response[sent], piece, MSG_NOSIGNAL) < 0) return;
                std::this_thread::sleep_for(std::chrono::milliseconds(pause));
            }
            if (!response.starts_with("HTTP/1.1")) return;
        }
    }
    static std::string read_request(int client) {
        std::string request;
        for (char byte; !request.ends_with("\r\n\r\n") && read(client, &byte, 1) == 1;) request += byte;
        const std::size_t told = request.find("Content-Length: ");
        std::string body(told == request.npos ? 0 : std::stoul(request.substr(told + 16)), '\0');
        if (!body.empty()) recv(client, body.data(), body.size(), MSG_WAITALL);
        return request + body;
    }

    std::function<std::string(const std::string&)> answer_;
    int socket_ = socket(AF_INET, SOCK_STREAM, 0);
    std::thread thread_;
};

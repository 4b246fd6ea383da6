// The Internet service, against servers on the loopback.
#include "shr/internet.h"

#include <netinet/in.h>
#include <signal.h>
#include <sys/socket.h>
#include <unistd.h>

#include "script.h"
#include "win/utf8.h"

namespace {

// Answers one request after the other, by its path; unknown ones with the request itself.
class web_server {
  public:
    web_server() {
        sockaddr_in address{AF_INET, 0, {htonl(INADDR_LOOPBACK)}, {}};
        socklen_t size = sizeof address;
        auto* plain = reinterpret_cast<sockaddr*>(&address);
        EXPECT_TRUE(!bind(socket_, plain, size) && !listen(socket_, 4) &&
                    !getsockname(socket_, plain, &size));
        port = ntohs(address.sin_port);
        thread_ = std::thread([this] {
            for (int client; (client = accept(socket_, nullptr, nullptr)) >= 0; close(client)) {
                std::string response = answer(read_request(client));
                send(client, response.data(), response.size(), MSG_NOSIGNAL);
            }
        });
    }
    ~web_server() {
        shutdown(socket_, SHUT_RDWR);
        thread_.join();
        close(socket_);
    }

    int port;

  private:
    static std::string read_request(int client) {
        std::string request;
        for (char byte; !request.ends_with("\r\n\r\n") && read(client, &byte, 1) == 1;) request += byte;
        std::size_t told = request.find("Content-Length: ");
        std::string body(told == request.npos ? 0 : std::stoul(request.substr(told + 16)), '\0');
        if (!body.empty()) recv(client, body.data(), body.size(), MSG_WAITALL);
        return request + body;
    }
    static std::string answer(const std::string& request) {
        const std::string ok = "HTTP/1.0 200 OK\r\n";
        const std::map<std::string, std::string> answers = {
            {"/large", ok + "\r\n" + std::string(300000, '\0')},
            {"/moved", "HTTP/1.0 302 Found\r\nLocation: /here\r\n\r\n"},
            {"/to-file", "HTTP/1.0 302 Found\r\nLocation: file:///etc/passwd\r\n\r\n"},
            {"/missing", "HTTP/1.0 404 Not Found\r\n\r\nnot here"},
            {"/empty", ok + "\r\n"},
            {"/broken", ok + "Content-Length: 100\r\n\r\nhalf"},
            {"/fail", ok + "\r\nfail"},
            {"/silent", ""}};
        std::size_t start = request.find(' ') + 1;
        auto found = answers.find(request.substr(start, request.find(' ', start) - start));
        return found == answers.end() ? ok + "\r\n" + request : found->second;
    }

    int socket_ = socket(AF_INET, SOCK_STREAM, 0);
    std::thread thread_;
};

TEST(Internet, GetsAndPosts) {
    setenv("no_proxy", "*", 1);
    web_server server;
    script_program("environment/web", {{"@PORT@", std::to_string(server.port)}}).run();
}

TEST(Internet, ChecksCertificatesAndHostNames) {
    setenv("no_proxy", "*", 1);
    temporary_folder folder;
    std::string command =
        "cd " + folder.path().string() +
        " && openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -keyout key"
        " -out certificate -subj /CN=test -addext subjectAltName=IP:127.0.0.1 2>/dev/null"
        " && echo $$ && exec openssl s_server -accept 127.0.0.1:0 -key key -cert certificate"
        " -www 2>/dev/null";
    std::unique_ptr<FILE, int (*)(FILE*)> output(popen(command.c_str(), "r"), pclose);
    int server = 0, port = 0;
    ASSERT_EQ(std::fscanf(output.get(), "%d", &server), 1);
    for (char line[200]; !port && std::fgets(line, sizeof line, output.get());)
        std::sscanf(line, "ACCEPT 127.0.0.1:%d", &port);
    auto get = [port](const std::string& host) {
        return shr::get_url(win::from_utf8("https://" + host + ":" + std::to_string(port))).failure;
    };
    EXPECT_EQ(get("127.0.0.1"), shr::internet_failed);
    setenv("SSL_CERT_FILE", (folder.path() / "certificate").c_str(), 1);
    EXPECT_EQ(get("localhost"), shr::internet_failed);
    EXPECT_EQ(get("127.0.0.1"), shr::internet_ok);
    unsetenv("SSL_CERT_FILE");
    kill(server, SIGTERM);
}

}  // namespace

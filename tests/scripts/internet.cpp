// The Internet service, against servers on the loopback.
#include "script.h"
#include "webserver.h"

namespace {

// Answers a request by its path. For an unknown path, returns the request itself.
std::string answer(const std::string& request) {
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
    auto found = answers.find(web_server::path(request));
    return found == answers.end() ? ok + "\r\n" + request : found->second;
}

TEST(Internet, GetsAndPosts) {
    setenv("no_proxy", "*", 1);
    web_server server(answer);
    script_program("environment/web", {{"@PORT@", std::to_string(server.port)}}).run();
}

}  // namespace

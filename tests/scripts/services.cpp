// JSON and web services, against servers on the loopback.
#include <signal.h>

#include <cstdio>

#include "folders.h"
#include "script.h"
#include "webserver.h"

namespace {

// The length is counted from `body`, so an empty body still gets a valid header, `Content-Length:
// 0`.
std::string with_length(const std::string& status, const std::string& body) {
    return "HTTP/1.1 " + status + "\r\nX-Answer: yes\r\nContent-Length: " + std::to_string(body.size()) +
           "\r\n\r\n" + body;
}

// Answers a request by its path. For an unknown path, returns the request itself.
std::string answer(const std::string& request) {
    // Entries written out by hand need a matching length: `/latin` has 27 bytes, with \xE9 as a
    // single one. `/broken` differs on purpose, as it promises 100 bytes and delivers the 4 of
    // `half`.
    const std::map<std::string, std::string> answers = {
        {"/missing", with_length("404 Not Found", "not here")},
        {"/empty", with_length("200 OK", "")},
        {"/broken", "HTTP/1.0 200 OK\r\nContent-Length: 100\r\n\r\nhalf"},
        {"/order", with_length("200 OK", R"({"number":7})")},
        {"/rows", with_length("200 OK", R"([{"id":3,"customer":"Cy"},{"id":1,"customer":"Ada"}])")},
        {"/latin",
         "HTTP/1.1 200 OK\r\nContent-Type: application/json; charset=iso-8859-1\r\n"
         "Content-Length: 27\r\n\r\n[{\"id\":3,\"customer\":\"J\xE9r\"}]"},
        {"/packed", "HTTP/1.1 200 Fine\r\nContent-Encoding: br\r\nContent-Length: 3\r\n\r\n\x0F\x01\x80"},
        {"/wrong", with_length("200 OK", R"([{"id":"three"}])")},
        {"/one", with_length("200 OK", R"( {"customer":"Ben","id":2})")},
        {"/token", with_length("200 OK", R"({"token":"abc.def"})")},
        {"/plain", with_length("200 OK", "ghi.jkl\r\n")}};
    const auto found = answers.find(web_server::path(request));
    return found == answers.end() ? with_length("200 Fine", request) : found->second;
}

TEST(Services, SendRequestsOfAllKinds) {
    // With `*` here, clients that honour the variable connect straight to the loopback, even on a
    // machine with a proxy configured.
    setenv("no_proxy", "*", 1);
    web_server server(answer);
    script_program("services/web", {{"@PORT@", std::to_string(server.port)}}).run();
}

TEST(Services, GetTokens) {
    setenv("no_proxy", "*", 1);
    // The shell prints its process id and `exec` then puts Python in its place under the same id.
    // Without `exec`, the signal below could end the shell and leave the server running.
    const std::string start =
        "echo $$ && exec /usr/bin/python3 -B '" + test_data("/services/tokenserver.py") + "' 2>&1";
    // `pclose` waits for the child to end, so the server must get its signal before this pointer
    // goes out of scope.
    const std::unique_ptr<FILE, int (*)(FILE*)> output(popen(start.c_str(), "r"), pclose);
    int server = 0, port = 0;
    // The first number comes from `echo`, the second from the server's own output, so this read
    // blocks until the port is known.
    ASSERT_EQ(std::fscanf(output.get(), "%d %d", &server, &port), 2);
    script_program("services/tokens", {{"@PORT@", std::to_string(port)}}).run();
    kill(server, SIGTERM);
}

TEST(Services, SignTokensThatOthersAccept) {
    const script_program program("services/signed.sru");
    script_run run(program);
    ASSERT_TRUE(run);
    ASSERT_EQ(run.call("write_tokens"), "");
    // The checker works in the folder of the run. Because of `&&`, the status is 0 only if both
    // the change of folder and the Python program succeed.
    const std::string command = "cd '" + run.folder().string() + "' && /usr/bin/python3 -B '" +
                                test_data("/services/checktokens.py") + "'";
    EXPECT_EQ(std::system(command.c_str()), 0);
}

TEST(Services, BringDataUpToDateByAnotherProgram) {
    // Copied into a string, because the pointer from `getenv` may not survive the `setenv` below,
    // and the value is needed again at the end.
    const std::string before = std::getenv("PATH");
    // The test folder goes in front, so a program there is found before an installed one of the
    // same name.
    setenv("PATH", (test_data("/services/synchronising") + ":" + before).c_str(), 1);
    script_program("services/synchronising").run();
    setenv("PATH", before.c_str(), 1);
}

TEST(Services, NeedNoWindows) {
    for (const char* name : {"services/json.sru", "services/encryption.sru", "files/opening.sru"}) {
        const script_program program(test_data("/scripts/") + name);
        if (script_run run(program, which_loop::translated, which_session::without_windows); run)
            run.run_tests();
    }
}

}  // namespace

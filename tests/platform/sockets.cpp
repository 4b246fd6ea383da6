#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <string>
#include <thread>
#include <vector>

#include "win/error.h"
#include "win/socket.h"

namespace {

namespace fs = std::filesystem;

class SocketThreads : public testing::Test {
  protected:
    fs::path folder = fs::temp_directory_path() / ("sockets" + std::to_string(getpid()));

    void SetUp() override {
        fs::create_directories(folder);
        setenv("XDG_RUNTIME_DIR", folder.c_str(), 1);
    }
    void TearDown() override {
        unsetenv("XDG_RUNTIME_DIR");
        fs::remove_all(folder);
    }

    struct ends {
        std::unique_ptr<win::stream_listener> door;
        std::unique_ptr<win::stream> client, server;
    };
    static ends join(bool by_pipe) {
        ends made;
        made.door = by_pipe ? win::listen_pipe(u"shop") : win::listen_port(u"", u"0");
        std::thread client([&] {
            made.client =
                by_pipe ? win::connect_pipe(u"shop") : win::connect_port({}, number(made.door->port()));
        });
        made.server = made.door->accept();
        client.join();
        return made;
    }
    static std::u16string number(unsigned value) {
        const std::string digits = std::to_string(value);
        return {digits.begin(), digits.end()};
    }
};

TEST_F(SocketThreads, BothEndsWriteMuchAtOnce) {
    for (const bool by_pipe : {false, true}) {
        const ends both = join(by_pipe);
        ASSERT_TRUE(both.client && both.server);
        const auto talk = [](win::stream& end, char mine, char others) {
            const std::string sent(20'000'000, mine);
            std::thread writer([&] { EXPECT_TRUE(end.write("head", sent)); });
            std::string got(sent.size() + 4, ' ');
            EXPECT_TRUE(end.read_all(got));
            EXPECT_TRUE(got == "head" + std::string(sent.size(), others));
            writer.join();
        };
        std::thread client([&] { talk(*both.client, 'c', 's'); });
        talk(*both.server, 's', 'c');
        client.join();
    }
}

TEST_F(SocketThreads, StoppingEndsTheCallsThatWait) {
    for (const bool by_pipe : {false, true}) {
        const ends both = join(by_pipe);
        std::thread reader([&] {
            char room[8];
            EXPECT_EQ(both.server->read(room), 0);
        });
        std::thread other_end([&] {
            char room[8];
            EXPECT_EQ(both.client->read(room), 0);
        });
        std::thread door([&] { EXPECT_FALSE(both.door->accept()); });
        usleep(20'000);
        both.server->stop();
        both.door->stop();
        reader.join();
        other_end.join();
        door.join();
        EXPECT_FALSE(both.server->write("more"));
        EXPECT_FALSE(both.door->accept());
    }
}

TEST_F(SocketThreads, PipesHaveNamesOfAnyCharacters) {
    const std::u16string_view names[] = {u"a", u"../a", u"a/b", u"a.lock", u"%61", u"\u00FC \\ *"};
    std::vector<std::unique_ptr<win::stream_listener>> doors;
    for (const auto name : names) {
        doors.push_back(win::listen_pipe(name));
        ASSERT_TRUE(doors.back());
        const auto client = win::connect_pipe(name);
        ASSERT_TRUE(client && client->write("x"));
        char room[1];
        EXPECT_EQ(doors.back()->accept()->read(room), 1);
    }
    EXPECT_EQ(std::distance(fs::directory_iterator(folder), {}), 1);
    EXPECT_TRUE(win::connect_pipe(u"A"));
    EXPECT_FALSE(win::listen_pipe(u"A"));
    EXPECT_EQ(GetLastError(), ERROR_SHARING_VIOLATION);
    for (const std::u16string& wrong : {std::u16string(), std::u16string(200, u'a')}) {
        EXPECT_FALSE(win::listen_pipe(wrong));
        EXPECT_EQ(GetLastError(), ERROR_INVALID_PARAMETER);
    }
}

TEST_F(SocketThreads, NobodyListens) {
    const auto door = win::listen_port({}, u"0");
    const std::u16string port = number(door->port());
    EXPECT_FALSE(win::listen_port({}, port));
    EXPECT_EQ(GetLastError(), ERROR_SHARING_VIOLATION);
    door->stop();
    EXPECT_FALSE(win::connect_port({}, port));
    EXPECT_EQ(GetLastError(), ERROR_FILE_NOT_FOUND);
    EXPECT_FALSE(win::connect_port({}, u"no such service"));
    EXPECT_FALSE(win::listen_port({}, u"65536"));
    EXPECT_EQ(GetLastError(), ERROR_INVALID_PARAMETER);
    EXPECT_FALSE(win::connect_pipe(u"shop"));
    EXPECT_EQ(GetLastError(), ERROR_FILE_NOT_FOUND);
}

TEST_F(SocketThreads, ThePipeOfAKilledProgramIsFree) {
    int ready[2];
    ASSERT_EQ(pipe(ready), 0);
    const pid_t child = fork();
    if (child == 0) {
        const auto door = win::listen_pipe(u"shop");
        if (write(ready[1], "x", 1) != 1) _exit(1);
        for (;;) pause();
    }
    char byte;
    ASSERT_EQ(read(ready[0], &byte, 1), 1);
    EXPECT_FALSE(win::listen_pipe(u"shop"));
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    EXPECT_FALSE(win::connect_pipe(u"shop"));
    EXPECT_EQ(GetLastError(), ERROR_FILE_NOT_FOUND);
    EXPECT_TRUE(win::listen_pipe(u"shop"));
    close(ready[0]);
    close(ready[1]);
}

TEST_F(SocketThreads, OthersMayNotEnterTheFolder) {
    ASSERT_TRUE(win::listen_pipe(u"shop"));
    chmod((folder / "orvant").c_str(), 0755);
    EXPECT_FALSE(win::listen_pipe(u"shop"));
    EXPECT_EQ(GetLastError(), ERROR_ACCESS_DENIED);
}

}  // namespace

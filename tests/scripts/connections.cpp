// Servers and their clients in one process: calls over a connection give the same results as calls between
// two sessions of a program.
#include <unistd.h>

#include <fstream>
#include <random>
#include <thread>

#include "../folders.h"
#include "../freeport.h"
#include "objmgr/processmanager.h"
#include "script.h"
#include "shr/watchedprogram.h"
#include "win/socket.h"
#include "win/utf8.h"

namespace {

namespace fs = std::filesystem;
using namespace std::string_literals;
using namespace std::string_view_literals;

// These tests of shared objects are left out: messages can't carry their values, or a proxy comes back as
// another one, or data/connections/calls.sru has its own form of the test.
constexpr std::string_view other_tests[] = {"test_start",
                                            "test_byte",
                                            "test_longlong",
                                            "test_any",
                                            "test_arrays",
                                            "test_structures_are_copied",
                                            "test_objects_travel_by_reference",
                                            "test_proxy_passed_to_a_third_session",
                                            "test_error_reaches_the_caller",
                                            "test_by_name_and_events"};

void cut(std::string& source, std::string_view routine) {
    constexpr std::string_view end = "end subroutine\n\n";
    const std::size_t start = source.find("public subroutine " + std::string(routine) + " ()");
    ASSERT_NE(start, source.npos) << routine;
    const std::size_t last = source.find(end, start);
    source.erase(start, last == source.npos ? last : last + end.size() - start);
}

}  // namespace

class ConnectionThreads : public testing::TestWithParam<const char*> {
  protected:
    // Only the program's first session can serve, and this thread has it.
    static void run_as_first(const script_program& program) {
        for (const which_loop loop : {which_loop::translated, which_loop::exact}) {
            script_run run(program, loop);
            ASSERT_TRUE(run);
            ASSERT_TRUE(ob_register_session_with_process(run.session()));
            run.run_tests();
            run.call("finish");
            EXPECT_TRUE(objmgr::leave_process(run.session()));
            if (HasFailure()) return;
        }
    }
    static script_program::replacements replaced() {
        const std::string name = "test" + std::to_string(getpid());
        static const std::string port = std::to_string(free_port());
        return {{"@DRIVER@", GetParam()},
                {"@NAME@", GetParam() == std::string_view("Winsock") ? port : name}};
    }
};

TEST_P(ConnectionThreads, CallsDoWhatTheyDoWithinTheProcess) {
    temporary_folder folder;
    const fs::path source = folder.path() / "calls", shared = "scripts/SessionThreads/calls",
                   data = fs::path(test_data());
    fs::copy(data / shared, source);
    std::string program = read_file(source / "calls.sru");
    for (const std::string_view routine : other_tests) cut(program, routine);
    program.replace(0, program.find("public subroutine replace_items"), "");
    write_file(source / "calls.sru", read_file(data / "connections/calls.sru") + program);
    script_program::replacements texts = replaced();
    // Messages can't carry larger numbers.
    texts["5000000001"] = "50001";
    texts["6000000002"] = "60002";
    texts["// => 54"] = "// => 48";
    run_as_first(script_program(source, texts));
}

TEST_P(ConnectionThreads, ServersDecideWhomTheyServe) {
    run_as_first(script_program("connections/shop", replaced()));
}

// A client that sends single messages to the server, as another maker's program may do.
class ByHandThreads : public ConnectionThreads {
  protected:
    // The program's server, which is listening.
    struct server {
        script_program program{"connections/shop", replaced()};
        script_run run{program};

        server() {
            EXPECT_TRUE(ob_register_session_with_process(run.session()));
            run.call("test_listening");
        }
        ~server() { stop(); }
        void stop() {
            if (std::exchange(has_stopped, true)) return;
            run.call("finish");
            EXPECT_TRUE(objmgr::leave_process(run.session()));
        }
        bool has_stopped = false;
    };

    static std::string number(std::uint32_t value, int size = 4) {
        std::string bytes;
        while (size--) bytes += static_cast<char>(value >> 8 * size);
        return bytes;
    }
    static std::string text(std::string_view ascii) {
        std::string bytes = number(static_cast<std::uint32_t>(ascii.size() + 1));
        for (const char letter : ascii) bytes += {'\0', letter};
        return bytes + std::string(2, '\0');
    }
    static std::string request(int kind, std::uint32_t sequence, const std::string& body) {
        return "\0\x12SMIMSG\0\0"s + number(sequence) + number(0) + "\0\x0CSESNSRVC\0"s +
               static_cast<char>(kind) + body;
    }
    static std::string session_of(std::string_view user) {
        return request(
            1, 1, text("") + text("machine") + text("me") + text(user) + text("") + text("") + number(5));
    }

    class client {
      public:
        explicit client(std::unique_ptr<win::stream> stream) : stream_(std::move(stream)) {}
        client() : client(win::connect_pipe(win::from_utf8(replaced().at("@NAME@")))) {
            EXPECT_TRUE(stream_);
        }
        void send(const std::string& message) {
            const std::uint32_t record[7] = {static_cast<std::uint32_t>(message.size()), 1};
            static_cast<void>(
                stream_->write({reinterpret_cast<const char*>(record), sizeof record}, message));
        }
        // Returns the flags, sequence number and body of the next reply, or nothing after the end.
        std::string receive() {
            std::uint32_t record[7];
            if (!stream_->read_all({reinterpret_cast<char*>(record), sizeof record}) || !record[0]) return "";
            std::string message(record[0], '\0');
            return stream_->read_all(message) ? message[8] + message.substr(10, 4) + message.substr(18) : "";
        }
        void answer(const std::string& received, const std::string& body) {
            send("\0\x12SMIMSG\3\0"s + received.substr(1, 4) + number(0) + body);
        }
        std::string ask(const std::string& message) {
            send(message);
            return receive();
        }
        void vanish() { stream_ = nullptr; }

      private:
        std::unique_ptr<win::stream> stream_;
    };
    static std::string header(int kind) { return "\0\x0CSESNSRVC\0"s + static_cast<char>(kind); }
    static bool is_error(const std::string& reply) {
        return reply.substr(0, 1) == "\1" && reply.substr(5, 12) == header(129);
    }
    static std::string call(std::uint32_t sequence, const std::string& target, std::string_view name) {
        return request(6, sequence, text("") + target + text(name) + text("") + number(0, 2));
    }
    // Makes an object in the server and returns its number.
    static std::string make(client& by, std::string_view class_name = "orders") {
        const std::string reply = by.ask(request(3, 2, text("") + text(class_name)));
        EXPECT_EQ(reply.substr(0, 17), "\3" + number(2) + header(131));
        return reply.substr(std::min<std::size_t>(17, reply.size()));
    }
};

TEST_P(ByHandThreads, ObjectsAnswer) {
    const server shop;
    client anna, bert;
    const std::string granted = anna.ask(session_of("anna"));
    EXPECT_EQ(granted.substr(0, 17), "\3" + number(1) + header(130));
    EXPECT_EQ(granted.back(), '\1');
    const std::string orders = make(anna);
    EXPECT_EQ(anna.ask(call(7, orders, "count")),
              "\3" + number(7) + header(132) + "\2" + number(1) + number(0));
    EXPECT_EQ(anna.ask(call(8, orders, "count")).substr(17), "\2" + number(2) + number(0));
    EXPECT_TRUE(is_error(anna.ask(call(9, orders, "secret"))));
    EXPECT_TRUE(is_error(anna.ask(call(9, orders, "missing"))));
    // A session can't begin a second time, or become another kind of session.
    EXPECT_TRUE(is_error(anna.ask(session_of("root"))));
    EXPECT_TRUE(is_error(anna.ask(request(127, 4, ""))));
    EXPECT_EQ(anna.ask(call(8, orders, "user")).substr(17), "\6" + text("anna") + number(0));
    // A client must not send an object that contains an address.
    const std::string dialer = "\x7C" + text("dialer") + number(2) + "\x86\x13" + number(4096);
    EXPECT_TRUE(is_error(
        anna.ask(request(6, 9, text("") + orders + text("dial") + text("") + number(1, 2) + dialer))));
    // Another client can't use Anna's object.
    bert.ask(session_of("bert"));
    EXPECT_TRUE(is_error(bert.ask(call(3, orders, "count"))));
    EXPECT_EQ(anna.ask(request(2, 10, text(""))), "\3" + number(10) + header(128));
}

// The server calls an object of the client, which makes another object in the server before it answers.
TEST_P(ByHandThreads, CalledClientsMayMakeObjects) {
    const server shop;
    client anna;
    anna.ask(session_of("anna"));
    const std::string call_id = text("{01234567-89AB-CDEF-0123-456789ABCDEF}"), orders = make(anna);
    const std::string mine = "\x7E\0"s + number(5) + number(1) + text("orders") + text("orders");
    const std::string asked =
        anna.ask(request(6, 9, call_id + orders + text("wait_for") + text("") + number(1, 2) + mine));
    EXPECT_EQ(asked.find(header(6) + call_id + number(1) + text("count")), 5);
    EXPECT_EQ(anna.ask(request(3, 10, call_id + text("orders"))).substr(0, 17),
              "\3" + number(10) + header(131));
}

TEST_P(ByHandThreads, NothingRunsBeforeTheApplicationHasAgreed) {
    const server shop;
    client thief;
    thief.send(session_of("thief"));
    thief.send(request(3, 2, text("") + text("orders")));
    thief.send(request(15, 3, text("") + "\0"s));
    // The requests behind the refused one get an error, or none when the connection is closed already.
    int told = 0;
    std::string reply;
    while (!(reply = thief.receive()).empty()) {
        if (is_error(reply)) continue;
        EXPECT_EQ(reply.substr(0, 17) + reply.back(), "\3" + number(1) + header(130) + "\0"s);
        ++told;
    }
    EXPECT_EQ(told, 1);
    EXPECT_FALSE(fs::exists(shop.run.folder() / "ended"));
}

TEST_P(ByHandThreads, GatewaysGetPages) {
    const server shop;
    const auto web = [](std::string_view method, const std::string& arguments) {
        return request(127, 4, text("orders") + text(method) + arguments);
    };
    const auto pair = [](std::string_view name, std::string_view value) { return text(name) + text(value); };
    const auto error = [](std::string_view words) { return "\1" + number(4) + "\xF2" + text(words); };
    EXPECT_EQ(client().ask(web("page", number(4) + pair("amounts", "5") + pair("title", "Sum") +
                                           pair("AMOUNTS", "7") + pair("day", "no date") + number(1) +
                                           pair("title", "Total"))),
              "\3" + number(4) + "\xF0" + "\xFF\xFF\xFF\xFF");
    EXPECT_EQ(client().ask(web("page", number(3) + pair("amounts", "5") + pair("day", "2026-12-24") +
                                           pair("amounts", "7") + number(1) + pair("title", "Total"))),
              "\3" + number(4) + "\xF0" + text("Total 12 2026-12-24"));
    std::string many;
    constexpr int count = 100'000;
    for (int i = 0; i < count; ++i) many += pair(std::to_string(i), "");
    EXPECT_EQ(client().ask(web("page", number(count + 1) + many + pair("title", "Much") + number(0))),
              "\3" + number(4) + "\xF0" + "\xFF\xFF\xFF\xFF");
    client viewer;
    viewer.send(web("picture", number(0) + number(0)));
    for (const char part : {'1', '2', '3'})
        EXPECT_EQ(viewer.receive(), "\7" + number(4) + "\xF1" + number(10) + "p\0a\0r\0t\0"s + part + '\0');
    EXPECT_EQ(viewer.receive(), "\3" + number(4) + "\xF1" + number(0));
    EXPECT_EQ(viewer.receive(), "");
    client last;
    EXPECT_EQ(last.ask(web("last_words", number(0) + number(0))).substr(0, 6), "\7" + number(4) + "\xF1");
    EXPECT_EQ(last.receive(), error("Runtime error calling method 'last_words' in object 'orders'"));
    EXPECT_EQ(client().ask(web("number", number(0) + number(0))),
              error("Orvant method needs to return a string or blob, method 'number' in object 'orders'"));
    EXPECT_EQ(client().ask(web("secret", number(0) + number(0))),
              error("Remote Orvant method 'secret' not found in object 'orders'"));
    EXPECT_EQ(client().ask(request(127, 4, text("systemfunctions") + text("run") + number(0) + number(0))),
              error("Could not create remote Orvant object 'systemfunctions'"));
}

// A gateway hears of success after the commit, and may close the connection at any time.
TEST_P(ByHandThreads, GatewaysAreToldWhatCounts) {
    const server shop;
    const auto ask = [](std::string_view method, std::string_view customer = "") {
        client gateway;
        gateway.send(request(
            127, 4,
            text("orders") + text(method) + number(1) + text("customer") + text(customer) + number(0)));
        std::string answer = gateway.receive();
        while (answer.starts_with('\7')) answer = gateway.receive();
        return answer.substr(std::min<std::size_t>(5, answer.size()));
    };
    for (int i = 0; i < 3; ++i) EXPECT_EQ(ask("sell", "1"), "\xF0" + text("sold 0"));
    EXPECT_EQ(ask("sell", "2").substr(0, 1), "\xF2");
    EXPECT_EQ(ask("sell_in_parts").substr(0, 1), "\xF2");
    EXPECT_EQ(ask("sold"), "\xF0" + text("3"));
    // What the function has posted belongs to its transaction.
    EXPECT_EQ(ask("sell_later"), "\xF0" + text("later"));
    EXPECT_EQ(ask("sold"), "\xF0" + text("4"));
    for (const char* const way : {"fails", "fails later", "fails at its end"})
        EXPECT_EQ(ask("sell_later", way).substr(0, 1), "\xF2");
    EXPECT_EQ(ask("sold"), "\xF0" + text("4"));
    EXPECT_EQ(ask("sell_later", "twice"), "\xF0" + text("later"));
    for (int i = 0; i < 2000 && ask("sold") != "\xF0" + text("6"); ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    EXPECT_EQ(ask("sold"), "\xF0" + text("6"));
}

// Values arrive as they were sent, or as null where they don't fit, alone and in arrays.
TEST_P(ByHandThreads, GatewaysGetNoOtherValues) {
    const server shop;
    const struct {
        std::string_view given, numbers, others;
    } cases[] = {
        {"1", "1 1 1 1 1 true 1 1 1 ", "1 1 1 - - - 1 "},
        {"2.0", "2 2 2 2 2 true 2 2 2.0 ", "- 2.0 2 - - - 2.0 "},
        {"2.5", "- - - - - - 2.5 2.5 2.5 ", "- 2.5 - - - - 2.5 "},
        {"0.1", "- - - - - - 0.1 0.1 0.1 ", "- 0.1 - - - - 0.1 "},
        {"0", "0 0 0 0 0 false 0 0 0 ", "0 0 0 - - - 0 "},
        {"-1", "-1 - -1 - -1 true -1 -1 -1 ", "- -1 - - - - -1 "},
        {"+5", "5 5 5 5 5 true 5 5 +5 ", "- 5 5 - - - +5 "},
        {" 5 ", "5 5 5 5 5 true 5 5  5  ", "- 5 5 - - -  5  "},
        {"256", "256 256 256 - 256 true 256 256 256 ", "- 256 256 - - - 256 "},
        {"1e2", "100 100 100 100 100 true 100 100 1e2 ", "- 100 100 - - - 1e2 "},
        {"40000", "- 40000 40000 - 40000 true 40000 40000 40000 ", "- 40000 40000 - - - 40000 "},
        {"3000000005", "- - - - 3000000005 true 3000000000 3000000005 3000000005 ",
         "- 3000000005 3000000005 - - - 3000000005 "},
        {"1e20", "- - - - - - 100000000000000000000 100000000000000000000 1e20 ",
         "- 100000000000000000000 - - - - 1e20 "},
        {"1e300", "- - - - - - - 1e+300 1e300 ", "- - - - - - 1e300 "},
        {"true", "- - - - - - - - true ", "- - - - - - true "},
        {"X", "- - - - - - - - X ", "X - - - - - X "},
        {"XL", "- - - - - - - - XL ", "- - - - - - XL "},
        {" ", "- - - - - - - -   ", "  - - - - -   "},
        {"", "- - - - - - - - - ", "- - - - - - - "},
        {"2026-12-24", "- - - - - - - - 2026-12-24 ", "- - - 2026-12-24 - 2026-12-24 00:00:00 2026-12-24 "},
        {"2026-12-24 10:00", "- - - - - - - - 2026-12-24 10:00 ",
         "- - - - - 2026-12-24 10:00:00 2026-12-24 10:00 "},
        {"10:00", "- - - - - - - - 10:00 ", "- - - - 10:00:00 - 10:00 "},
        {"2026-02-30", "- - - - - - - - 2026-02-30 ", "- - - - - - 2026-02-30 "}};
    for (const auto& [given, numbers, others] : cases) {
        for (const auto& [function, names, wanted] :
             {std::tuple("kinds", "iulbgfrds"sv, numbers), std::tuple("other_kinds", "cmwtkza"sv, others)}) {
            std::string body =
                text("orders") + text(function) + number(static_cast<std::uint32_t>(names.size()));
            for (const char name : names) body += text({&name, 1}) + text(given);
            EXPECT_EQ(client().ask(request(127, 4, body + number(0))).substr(5), "\xF0" + text(wanted))
                << given;
        }
    }
    const std::string_view items[] = {"1", "XL", "0.1", "", "2026-12-24", "X"};
    std::string body = text("orders") + text("lists") + number(4 * std::size(items));
    for (const char name : "icft"sv)
        for (const std::string_view each : items) body += text({&name, 1}) + text(each);
    EXPECT_EQ(client().ask(request(127, 4, body + number(0))).substr(5),
              "\xF0" + text("1 1 true - - - - - - - - - - - - - - - - 2026-12-24 - X - - "));
}

TEST_P(ByHandThreads, GatewaysGiveNoObjects) {
    const server shop;
    std::string body = text("orders") + text("things") + number(6);
    for (const char* const name : {"one", "other", "which", "slips", "all", "items"})
        body += text(name) + text("1");
    EXPECT_EQ(client().ask(request(127, 4, body + number(0))).substr(5), "\xF0" + text("true - true 0 0 0 "));
}

// A large result is made only as fast as the gateway reads it, and what is ready waits.
TEST_P(ByHandThreads, GatewaysMayReadSlowly) {
    const server shop;
    const auto pages = [] {
        std::size_t all = 0, resident = 0;
        std::ifstream("/proc/self/statm") >> all >> resident;
        return resident;
    };
    client viewer;
    const std::size_t before = pages();
    viewer.send(request(127, 4, text("orders") + text("large") + number(0) + number(0)));
    std::this_thread::sleep_for(std::chrono::seconds(1));
    EXPECT_LT(pages(), before + (100 << 20) / 4096);
    int parts = 0;
    while (viewer.receive().size() > 1 << 20) ++parts;
    EXPECT_EQ(parts, 200);

    client reader;
    reader.send(request(127, 4, text("orders") + text("novel") + number(0) + number(0)));
    std::this_thread::sleep_for(std::chrono::seconds(3));
    EXPECT_EQ(reader.receive().size(), 1'000'012U);
}

// A function that sends an endless blob ends when the gateway has gone.
TEST_P(ByHandThreads, GatewaysMayVanish) {
    const server shop;
    const auto threads = [] { return std::distance(fs::directory_iterator("/proc/self/task"), {}); };
    const auto before = threads();
    client viewer;
    viewer.send(request(127, 4, text("orders") + text("endless") + number(0) + number(0)));
    EXPECT_EQ(viewer.receive().substr(0, 6), "\7" + number(4) + "\xF1");
    viewer.vanish();
    for (int i = 0; i < 12000 && threads() > before; i++)
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    EXPECT_LE(threads(), before);
}

TEST_P(ByHandThreads, StrangersMakeRoomForOthers) {
    const server shop;
    const auto begin = std::chrono::steady_clock::now();
    std::vector<std::unique_ptr<client>> strangers;
    for (int i = 0; i < 300; i++) strangers.push_back(std::make_unique<client>());
    EXPECT_EQ(strangers.front()->receive(), "");
    EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(20));
    EXPECT_EQ(client().ask(session_of("anna")).substr(0, 5), "\3" + number(1));
}

// Each damaged request gets an error or ends the connection, and the server goes on.
TEST_P(ByHandThreads, DamagedRequestsAreRefused) {
    const server shop;
    auto anna = std::make_unique<client>();
    anna->ask(session_of("root"));
    std::string orders = make(*anna);
    const std::string whole =
        request(6, 9,
                text("") + orders + text("page") + text("") + number(3, 2) + "\6" + text("A") + "\x78" +
                    text("") + "\0\x1D\x79\2\x1D\0"s + number(2) + "\2" + number(1) + "\2" + number(2) +
                    "\x0C"s + std::string(11, '\1'));
    EXPECT_EQ(anna->ask(whole).substr(0, 18), "\3" + number(9) + header(132) + "\6");
    for (std::size_t size = 30; size < whole.size(); size++)
        EXPECT_TRUE(is_error(anna->ask(whole.substr(0, size)))) << size;
    std::minstd_rand random;
    for (int i = 0; i < 3000; i++) {
        std::string damaged = whole;
        for (int changes = 1 + random() % 3; changes; changes--)
            damaged[30 + random() % (damaged.size() - 30)] = static_cast<char>(random());
        anna->send(damaged);
        anna->send(call(77, orders, "number"));
        std::string reply;
        do reply = anna->receive();
        while (!reply.empty() && reply.substr(1, 4) != number(77));
        ASSERT_EQ(reply.substr(std::min<std::size_t>(reply.size(), 17)), "\2" + number(1) + number(0)) << i;
    }
    // A header that can't be read ends the connection.
    for (std::size_t size = 1; size < 18; size++) {
        client bert;
        EXPECT_EQ(bert.ask(whole.substr(0, size)), "") << size;
    }
}

// When a client has gone, its session in the server ends, and the event connectionend runs once.
TEST_P(ByHandThreads, ClientsMayVanish) {
    const server shop;
    const auto threads = [] { return std::distance(fs::directory_iterator("/proc/self/task"), {}); };
    const auto before = threads();
    for (int i = 0; i < 5; i++) {
        client anna;
        anna.ask(session_of("anna"));
        anna.send(call(3, make(anna), "count"));
        anna.vanish();
    }
    const auto ended = [&] { return read_file(shop.run.folder() / "ended"); };
    // The threads before may include some that an earlier test has left, so this waits for the file, too.
    for (int i = 0; i < 12000 && (threads() > before || std::ranges::count(ended(), '\n') < 5); i++)
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    EXPECT_LE(threads(), before);
    EXPECT_EQ(ended(),
              "\xEF\xBB\xBF"
              "anna\r\nanna\r\nanna\r\nanna\r\nanna\r\n");
}

// The work of a client that disconnects is committed, that of a lost client rolled back.
TEST_P(ByHandThreads, WorkOfLostClientsIsTakenBack) {
    const server shop;
    const auto books = [](client& by) {
        by.ask(session_of("anna"));
        return by.ask(call(3, make(by), "book")).substr(17);
    };
    const auto one_more = "\2" + number(1) + number(0);
    for (int lost = 1; lost < 3; ++lost) {
        client anna;
        EXPECT_EQ(books(anna), one_more);
        anna.vanish();
        for (int i = 0; i < 2000 && std::ranges::count(read_file(shop.run.folder() / "ended"), '\n') < lost;
             i++)
            std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    client bert, last;
    EXPECT_EQ(books(bert), one_more);
    bert.ask(request(2, 10, text("")));
    EXPECT_EQ(books(last), "\2" + number(2) + number(0));
}

// The last call of a lost client may still run, and its Yield() lets other scripts run meanwhile. All that it
// has done is undone.
TEST_P(ByHandThreads, NothingOfLostClientsIsTakenBackInPart) {
    const server shop;
    const auto threads = [] { return std::distance(fs::directory_iterator("/proc/self/task"), {}); };
    const auto before = threads();
    client anna;
    anna.ask(session_of("anna"));
    anna.send(call(3, make(anna), "book_slowly"));
    // SQLite's journal is there as soon as the call has written its row.
    for (int i = 0; i < 2000 && !fs::exists(shop.run.folder() / "books.db-journal"); i++)
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    anna.vanish();
    for (int i = 0; i < 12000 && threads() > before; i++)
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    client bert;
    bert.ask(session_of("bert"));
    EXPECT_EQ(bert.ask(call(3, make(bert), "book")).substr(17), "\2" + number(1) + number(0));
}

// What a program has done in the server is rolled back when it fails, unless a script handles the error, or
// it was committed before.
TEST_P(ByHandThreads, ProgramsThatFailBuyNothing) {
    const server shop;
    const temporary_folder folder;
    const std::string orvant = fs::read_symlink("/proc/self/exe").parent_path() / "orvant";
    const auto write = [&](const char* name, std::string_view system_error) {
        script_program::replacements texts = replaced();
        texts["@SYSTEMERROR@"] = system_error;
        std::string source = read_file(fs::path(test_data()) / "connections/buyer/buyer.sra");
        for (const auto& [from, to] : texts) source.replace(source.find(from), from.size(), to);
        create_directory(folder.path() / name);
        write_file(folder.path() / name / "buyer.sra", source);
        return (folder.path() / name).string();
    };
    const std::string plain = write("plain", ""),
                      telling = write("telling", "event systemerror\n    books.dynamic user()\nend event"),
                      halting = write("halting", "event systemerror\n    halt\nend event");
    const struct {
        const std::string& program;
        const char* way;
        std::uint32_t bought;
    } cases[] = {{plain, "fails", 0}, {telling, "fails", 1}, {plain, "leaves", 1}, {telling, "stays", 2},
                 {plain, "later", 0}, {telling, "later", 2}, {halting, "later", 0}};
    std::uint32_t all = 0;
    for (const auto& [program, way, bought] : cases) {
        const auto run =
            shr::watched_program::start({{orvant, program, way}, {}, "", {STDOUT_FILENO, STDERR_FILENO}});
        ASSERT_TRUE(run);
        run->wait();
        all += bought;
        client next;
        next.ask(session_of("next"));
        EXPECT_EQ(next.ask(call(3, make(next), "book")).substr(17), "\2" + number(all + 1) + number(0))
            << way << run->read_rest(STDERR_FILENO);
    }
}

TEST_P(ByHandThreads, ServersMayVanish) {
    const script_program program("connections/lost.sru", replaced());
    const auto door = win::listen_pipe(win::from_utf8(replaced().at("@NAME@")));
    ASSERT_TRUE(program && door);
    std::thread server([&door] {
        while (auto stream = door->accept()) {
            client guest(std::move(stream));
            guest.answer(guest.receive(), header(130) + number(7) + "\1");
            guest.receive();
        }
    });
    script_run run(program);
    EXPECT_EQ(run.call("connect_again"), "string 0 87 0 87 87 57");
    door->stop();
    server.join();
}

// Each call of a client makes the server call the client back.
TEST_P(ByHandThreads, FiftyClientsCallWhileTheServerStops) {
    constexpr int count = 50;
    server shop;
    std::atomic<int> calling = 0;
    std::vector<std::thread> threads;
    for (int i = 0; i < count; i++)
        threads.emplace_back([&calling] {
            client one;
            one.ask(session_of("anna"));
            const std::string asked = request(6, 9,
                                              text("") + make(one) + text("wait_for") + text("") +
                                                  number(1, 2) + "\x7E\0"s + number(5) + number(1) +
                                                  text("orders") + text("orders")),
                              answer = header(132) + "\2" + number(1) + number(0);
            std::string told = one.ask(asked);
            for (calling++; !told.empty(); told = one.receive()) {
                const bool is_call = told[0] == 0 && told.substr(5, 12) == header(6);
                if (is_call)
                    one.answer(told, answer);
                else if (told[0] == 3)
                    one.send(asked);
            }
        });
    while (calling < count) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    shop.stop();
    for (std::thread& each : threads) each.join();
    const std::string ended = read_file(shop.run.folder() / "ended");
    EXPECT_EQ(std::ranges::count(ended, '\n'), count);
}

INSTANTIATE_TEST_SUITE_P(Pipes, ByHandThreads, testing::Values("NamedPipes"));
INSTANTIATE_TEST_SUITE_P(Drivers, ConnectionThreads,
                         testing::Values("Inproc", "NamedPipes", "Winsock", "Own@nativetest.dll"));

/*
 * Runs the link drivers with both ends in one process. A door from listen_by hands the server's
 * link to `server`, connect_by gives the client's link to `client`, and both ends write down what
 * arrives and how often they were lost. The server's link may arrive on another thread, so tests
 * wait with is_started or wait_for before they rely on it. A door lasts as long as its outcome is
 * kept. Where one end must misbehave or stay silent, a test uses a bare stream from `win` in place
 * of a link.
 */
#include <gtest/gtest.h>

#include <condition_variable>
#include <filesystem>
#include <fstream>
#include <mutex>
#include <thread>

#include "../../../runtime/distrib/driver.h"
#include "../../../runtime/distrib/sessionmessage.h"
#include "../../../runtime/distrib/signsoflife.h"
#include "folders.h"
#include "freeport.h"
#include "win/reading.h"
#include "win/socket.h"
#include "win/sync.h"

namespace {

using namespace distrib;

// Writes down the messages that arrive, and replies to requests if `answers` is set.
class end : public link_owner, public std::enable_shared_from_this<end> {
  public:
    void received(message_pointer arrived) override {
        // Replies get no reply. Otherwise two ends that both answer would send to each other
        // without end.
        if (answers && !arrived->header().is_reply) {
            const auto reply = message::reply(0, arrived->header().sequence, true);
            // Sent before the lock is taken, because a local link delivers the reply within send:
            // received then runs again on this thread, and the mutex can't be locked twice.
            EXPECT_FALSE(own->send(std::make_shared<message>(reply)));
        }
        // Finds lent bytes that changed before they were sent. A message without a body gives no
        // bytes to check and passes too.
        EXPECT_EQ(arrived->body().read_blob().find_first_not_of('x'), std::string_view::npos);
        const std::scoped_lock guard(lock);
        sequences.push_back(arrived->header().sequence);
        receiver = std::this_thread::get_id();
        changed.notify_all();
        // Signalled last, so that a thread woken by the event finds the sequence and the receiver
        // of this message once it gets the lock.
        if (event) SetEvent(event);
    }
    void link_lost() override {
        const std::scoped_lock guard(lock);
        lost++;
        changed.notify_all();
    }
    void take(std::unique_ptr<distrib::link> taken) {
        {
            const std::scoped_lock guard(lock);
            own = std::move(taken);
        }
        // Starts outside the lock, since messages may arrive at once and received needs it. The
        // link gets a weak pointer, so an end has to be held by a shared_ptr.
        ASSERT_FALSE(own->start(weak_from_this()));
    }
    bool is_started() {
        const std::scoped_lock guard(lock);
        return own != nullptr;
    }
    void wait_for(std::size_t count, int losses) {
        std::unique_lock guard(lock);
        // Asks for equality: a message or a loss too many fails the test after 20 seconds, just as
        // one too few does.
        EXPECT_TRUE(changed.wait_for(guard, std::chrono::seconds(20),
                                     [&] { return sequences.size() == count && lost == losses; }));
    }

    std::unique_ptr<distrib::link> own;
    // Read without the lock, so a test sets it before it sends the messages that are to be
    // answered.
    bool answers = false;
    std::mutex lock;
    std::condition_variable changed;
    std::vector<std::uint32_t> sequences;
    int lost = 0;
    HANDLE event = nullptr;
    std::thread::id receiver;  // the thread that received the latest message
};

class DriverThreads : public testing::Test {
  protected:
    // The spelling varies on purpose, since the case of a driver's name doesn't matter.
    static constexpr const char16_t* with_two_ends[] = {u"inproc", u"Winsock", u"NAMEDPIPES"};
    // Serves as the application's name for each driver: as the port for Winsock, and as the name
    // of the pipe for NamedPipes.
    static inline const std::string port = std::to_string(free_port());
    connect_properties properties;
    bool trusts = true;
    link_request request{u"", {port.begin(), port.end()}, properties, std::make_shared<connection_trace>()};
    std::shared_ptr<end> client = std::make_shared<end>(), server = std::make_shared<end>();

    outcome<door> listen(std::u16string_view driver = u"inproc") {
        // Looks up `server` when a link arrives, not when the door opens. Thus a test can put a
        // new end there for each connection through the same door.
        return listen_by(driver, request, [this](std::unique_ptr<distrib::link> arrived) {
            // Trust has to come before take, which starts the link and lets messages in.
            if (trusts) arrived->trust();
            server->take(std::move(arrived));
        });
    }
    // Connects a new client and a new server by this driver.
    outcome<door> join(std::u16string_view driver) {
        // New ends begin with no messages and no losses, so the counts of an earlier driver don't
        // matter.
        client = std::make_shared<end>();
        server = std::make_shared<end>();
        outcome<door> door = listen(driver);
        // The path serves only to print the UTF-16 text of the error.
        EXPECT_TRUE(door.opened) << std::filesystem::path(door.error.text);
        auto opened = connect_by(driver, request);
        EXPECT_TRUE(opened.opened) << std::filesystem::path(opened.error.text);
        if (opened.opened) client->take(std::move(opened.opened));
        // The caller has to keep this, even if it doesn't use it, or the door closes.
        return door;
    }
    static message_pointer numbered(std::uint32_t number) {
        return std::make_shared<message>(message::request(0, number));
    }
};

TEST_F(DriverThreads, BothEndsSendAtOnceAndInOrder) {
    for (const char16_t* const driver : with_two_ends) {
        const auto door = join(driver);
        client->answers = server->answers = true;
        constexpr std::uint32_t count = 5000;
        const auto send = [](end& from) {
            for (std::uint32_t number = 1; number <= count; number++)
                ASSERT_FALSE(from.own->send(numbered(number)));
        };
        // Sends from a second thread, so that both directions are busy at once. The link may not
        // have reached `server` yet, hence the wait before the first send.
        std::thread other([&] {
            while (!server->is_started()) std::this_thread::yield();
            send(*server);
        });
        send(*client);
        other.join();
        // An end receives 5000 requests and 5000 replies to its own requests, 10000 messages in
        // all.
        client->wait_for(2 * count, 0);
        server->wait_for(2 * count, 0);
    }
}

TEST_F(DriverThreads, TheOtherEndLearnsOfTheEnd) {
    for (const char16_t* const driver : with_two_ends) {
        const auto door = join(driver);
        for (std::uint32_t number = 1; number <= 100; number++)
            ASSERT_FALSE(client->own->send(numbered(number)));
        client->own->close();
        // The 100 messages sent before close still arrive, and the loss is told after them.
        server->wait_for(100, 1);
        EXPECT_EQ(server->sequences.back(), 100u);
        // The end that closes isn't told of a loss, but from then on sending fails at both ends.
        EXPECT_EQ(client->lost, 0);
        EXPECT_EQ(client->own->send(numbered(1)).code, failures::communication);
        EXPECT_EQ(server->own->send(numbered(1)).code, failures::communication);
    }
}

// A thread that waits for answers soon receives them itself. While it does other work, the link's own thread
// receives.
TEST_F(DriverThreads, WhoeverWaitsReceives) {
    for (const char16_t* const driver : {u"Winsock", u"NamedPipes"}) {
        const auto door = join(driver);
        server->answers = true;
        const HANDLE answered = client->event = CreateEventW(false, false);
        std::uint32_t number = 0;
        int received_here = 0;
        // The reader stands for receiving on the link. A thread that holds a reading_scope for it
        // receives while it waits for a handle.
        const auto reader = client->own->reader();
        for (int round = 0; round < 5; round++) {
            {
                const win::reading_scope reading(reader.get());
                for (int i = 0; i < 200; i++) {
                    ASSERT_FALSE(client->own->send(numbered(++number)));
                    ASSERT_EQ(WaitForSingleObject(answered, 20000), WAIT_OBJECT_0);
                    const std::scoped_lock guard(client->lock);
                    // Counts the replies that this very thread received while it waited. The lock
                    // is needed because the link's own thread writes `receiver` too.
                    received_here += client->receiver == std::this_thread::get_id();
                }
            }
            // The scope has ended and wait_for sleeps on a condition variable, so here the link's
            // own thread has to receive the reply.
            ASSERT_FALSE(client->own->send(numbered(++number)));
            client->wait_for(number, 0);
            // Takes the signal of the reply that came outside the scope. Left there, it would end
            // the first wait of the next round before its answer had come.
            WaitForSingleObject(answered, 20000);
        }
        // Which thread gets a message depends on timing, so not all of the 1000 waits must have
        // received their own reply.
        EXPECT_GT(received_here, 0);
        server->own->close();
        // Gives this thread 50 milliseconds to notice the end itself. Whoever notices it, wait_for
        // then expects exactly one loss.
        const win::reading_scope reading(reader.get());
        WaitForSingleObject(answered, 50);
        client->wait_for(number, 1);
        // Cleared before the handle is closed, so that received doesn't signal a closed handle.
        client->event = nullptr;
        CloseHandle(answered);
    }
}

// Both ends can send large messages at once without waiting for the other one to read. Lent bytes may change
// as soon as they are sent.
TEST_F(DriverThreads, LargeMessagesCrossEachOther) {
    const auto send_lent = [](end& from) {
        std::string lent(5'000'000, 'x');
        message large = message::request(0, 1);
        // After this, write_blob may refer to the bytes of `lent` instead of copying them, so
        // `lent` must stay unchanged until send returns.
        large.borrow();
        large.write_blob(lent);
        large.write_byte('x');
        auto sent = std::make_shared<const message>(std::move(large));
        // A link that can't borrow gets a message that no longer refers to `lent`.
        if (!from.own->can_borrow()) sent = without_lent_parts(std::move(sent));
        EXPECT_FALSE(from.own->send(std::move(sent)));
        // If the link still read from `lent` after send, a 'y' would arrive and the check in
        // received would fail.
        std::ranges::fill(lent, 'y');
    };
    for (const char16_t* const driver : with_two_ends) {
        const auto door = join(driver);
        while (!server->is_started()) std::this_thread::yield();
        for (int i = 0; i < 3; i++) {
            // One thread sends for both ends in turn. If a send waited until the other end had
            // answered, this loop would hang.
            send_lent(*client);
            send_lent(*server);
        }
        client->wait_for(3, 0);
        server->wait_for(3, 0);
        client->own->close();
        server->wait_for(3, 1);
    }
}

// A malformed record ends the link, and the size that a record announces takes no memory.
TEST_F(DriverThreads, WrongRecordsEndTheLink) {
    const auto door = listen(u"NamedPipes");
    ASSERT_TRUE(door.opened);
    // The first three words of a record: the size of the message, whether there is one, and what
    // the sender says besides. The first record gives a size of 5 but no message.
    const std::uint32_t records[][3] = {{5, 0, 0}, {0x7FFFFFFF, 1, 0}, {0x3FFFFFFF, 1, 0}, {0, 0, 2}};
    for (const auto& [size, has_message, said] : records) {
        // Replaced before the stream connects, since the open door hands the next link to whatever
        // `server` is then.
        server = std::make_shared<end>();
        const auto stream = win::connect_pipe(request.application);
        ASSERT_TRUE(stream);
        // A record has seven words of 32 bits, 28 bytes. The four that aren't named stay zero.
        std::uint32_t record[7] = {size, has_message, said};
        EXPECT_TRUE(stream->write({reinterpret_cast<const char*>(record), sizeof record}));
        // The link accepts this size and waits for the bytes, so the stream has to end before the
        // link is lost. The other records end it by themselves.
        if (size == 0x3FFFFFFF) stream->stop();
        server->wait_for(0, 1);
    }
}

// An end that asks whether the server is alive hears that before the reply, which may take long. An end that
// doesn't ask gets the reply alone.
TEST_F(DriverThreads, WhoAsksIsHeardBeforeTheAnswer) {
    const auto door = listen(u"NamedPipes");
    ASSERT_TRUE(door.opened);
    // What the third word of a record holds when the server says that it is alive.
    constexpr std::uint32_t answer = 4;
    for (const bool asks_questions : {true, false}) {
        server = std::make_shared<end>();
        server->answers = true;
        const auto stream = win::connect_pipe(request.application);
        ASSERT_TRUE(stream);
        const auto sent = numbered(1);
        const std::string_view bytes = sent->from(0);
        // The sixth word tells whether this end asks questions. The message itself follows the
        // record.
        std::uint32_t record[7] = {static_cast<std::uint32_t>(bytes.size()), 1, 0, 0, 0, asks_questions};
        EXPECT_TRUE(stream->write({reinterpret_cast<const char*>(record), sizeof record}, bytes));
        EXPECT_TRUE(stream->read_all({reinterpret_cast<char*>(record), sizeof record}));
        // The asking end first gets a record with 4 in its third word and a size of 0, and the
        // reply's record after that. The other end gets the reply's record at once, with its size.
        EXPECT_EQ(record[2], asks_questions ? answer : 0);
        EXPECT_EQ(record[0] == 0, asks_questions);
        // The server's send would fail if the client left before it has read the whole reply.
        if (asks_questions) {
            EXPECT_TRUE(stream->read_all({reinterpret_cast<char*>(record), sizeof record}));
        }
        // Either way `record` now is the one that announces the reply, so its first word is the
        // reply's size.
        std::string reply(record[0], '\0');
        EXPECT_TRUE(stream->read_all(reply));
    }
}

// An end that isn't trusted yet can't send large messages, and few replies are queued for it.
TEST_F(DriverThreads, StrangersTakeLittleMemory) {
    const auto large = [] {
        message made = message::request(0, 1);
        made.write_blob(std::string(5'000'000, 'x'));
        return std::make_shared<const message>(std::move(made));
    };
    for (const char16_t* const driver : {u"Winsock", u"NamedPipes"}) {
        for (const bool is_known : {true, false}) {
            trusts = is_known;
            const auto door = join(driver);
            // Sending succeeds even for a stranger, because it is the server that refuses the
            // message when it arrives.
            EXPECT_FALSE(client->own->send(large()));
            // The truth values serve as counts: a trusted end gives one message and no loss, a
            // stranger no message and one loss.
            server->wait_for(is_known, !is_known);
        }
        // `trusts` is still false from the last round, so the silent end is a stranger as well.
        const auto door = listen(driver);
        server = std::make_shared<end>();
        const auto silent = driver == std::u16string_view(u"Winsock")
                                ? win::connect_port(u"", request.application)
                                : win::connect_pipe(request.application);
        ASSERT_TRUE(silent);
        while (!server->is_started()) std::this_thread::yield();
        // Nobody reads at the other end, so what is sent piles up until the link refuses more. The
        // bound of 10000 merely keeps the loop finite.
        std::size_t sent = 0;
        while (sent < 10'000 && !server->own->send(large())) ++sent;
        // At 5 MB a message, fewer than 5 means that less than 25 MB was taken before sending
        // failed.
        EXPECT_LT(sent, 5u);
        server->wait_for(0, 1);
    }
}

TEST_F(DriverThreads, SilentEndsAreLostToWhoWaits) {
    for (const char16_t* const driver : {u"Winsock", u"NamedPipes"}) {
        const auto silent = driver == std::u16string_view(u"Winsock")
                                ? win::listen_port(u"", request.application)
                                : win::listen_pipe(request.application);
        ASSERT_TRUE(silent);
        client = std::make_shared<end>();
        client->take(connect_by(driver, request).opened);
        // Kept until the end of the round, so that the client meets silence and not a closed
        // connection.
        const auto accepted = silent->accept();
        const auto reader = client->own->reader();
        for (int second = 0; second < 62; ++second) {
            if (reader->begin() < 0) {
                ASSERT_GE(second, 60);  // lost after 60 seconds of silence
                break;
            }
            // Moves the clock instead of waiting, so a minute of silence passes at once. It
            // happens between begin and end, where the thread counts as waiting.
            win::set_tick_count(GetTickCount() + 1000);
            reader->end();
        }
        client->wait_for(0, 1);
    }
    using finding = signs_of_life::finding;
    // Plays an other end that moves the same number of bytes each second, looks once a second and
    // returns what the last look found.
    const auto after = [](int seconds, bool speaks, bool answers, std::size_t bytes_a_second) {
        signs_of_life other_end;
        if (speaks) other_end.spoke(answers);
        finding last = finding::lively;
        while (seconds--) {
            other_end.moved(bytes_a_second);
            last = other_end.look(1000);
        }
        return last;
    };
    EXPECT_EQ(after(9, true, true, 0), finding::lively);
    // Quiet is found by the look that completes ten seconds, not by the next one at 11. It comes
    // back at 50, and at 60 the end is lost.
    EXPECT_EQ(after(10, true, true, 0), finding::quiet);
    EXPECT_EQ(after(11, true, true, 0), finding::lively);
    EXPECT_EQ(after(50, true, true, 0), finding::quiet);
    EXPECT_EQ(after(60, true, true, 0), finding::lost);
    EXPECT_EQ(after(9999, true, false, 0), finding::lively);  // older versions never answer
    // Moving bytes alone isn't enough: an end that hasn't spoken is lost at one byte a second, but
    // stays lively at 1000.
    EXPECT_EQ(after(61, false, false, 1), finding::lost);
    EXPECT_EQ(after(9999, false, false, 1000), finding::lively);
}

TEST_F(DriverThreads, OneDoorAtATime) {
    EXPECT_EQ(connect_by(u"Inproc", request).error.code, failures::server_not_found);
    {
        const auto door = listen();
        EXPECT_TRUE(door.opened);
        EXPECT_EQ(listen().error.code, failures::already_listening);
        EXPECT_TRUE(connect_by(u"Inproc", request).opened);
    }
    // The door closed at the end of its block, so its name is free and nobody is found there.
    EXPECT_EQ(connect_by(u"Inproc", request).error.code, failures::server_not_found);
    // This door drops the link it is given. The client does find a server, so the error is a
    // different one than without a door.
    const auto refusing = listen_by(u"Inproc", request, [](std::unique_ptr<distrib::link>) {});
    EXPECT_EQ(connect_by(u"Inproc", request).error.code, failures::communication);
}

TEST_F(DriverThreads, LocalLinksReceiveWhatTheySend) {
    client->answers = true;
    client->take(connect_by(u"Local", request).opened);
    EXPECT_FALSE(client->own->send(numbered(7)));
    // No wait is needed: a local link calls received within send, on this thread. The two sevens
    // are the reply and the request.
    EXPECT_EQ(client->sequences, (std::vector<std::uint32_t>{7, 7}));
    client->own->close();
    EXPECT_TRUE(client->own->send(numbered(8)));
    EXPECT_EQ(listen_by(u"Local", request, {}).error.code, failures::unknown_listening_driver);
}

TEST_F(DriverThreads, DriversHaveNames) {
    for (const auto* const name : {u"", u"none", u"X@no such library.so", u"X"})
        EXPECT_EQ(connect_by(name, request).error.code, failures::unknown_driver);
    EXPECT_TRUE(connect_by(u"local", request).opened);
}

TEST_F(DriverThreads, TracesShowNoPassword) {
    const temporary_folder folder;
    const std::string path = folder.path() / "driver.trace";
    ASSERT_EQ(request.trace->set_options(u"SendData=1, Log=" + std::u16string(path.begin(), path.end())), 0);
    // The trace shows the bytes in rows. "--" fills the row of the headers, so the word stands in one row.
    for (const auto kind : {request_kind::create_session, request_kind::invoke}) {
        message sent = session_request(kind);
        sent.write_bytes(kind == request_kind::invoke ? "--shown" : "--secret");
        trace_sent(*request.trace, sent);
    }
    request.trace->set_options(u"");
    std::ifstream file(path, std::ios::binary);
    std::string text{std::istreambuf_iterator<char>(file), {}};
    // The trace is written in UTF-16. Without the zero bytes, its ASCII text can be searched as
    // plain characters.
    std::erase(text, '\0');
    EXPECT_NE(text.find("shown"), text.npos);
    EXPECT_EQ(text.find("secret"), text.npos);
}

}  // namespace

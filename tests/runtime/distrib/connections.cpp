// Connections and listeners, with services that write down each call they get.
#include <gtest/gtest.h>

#include <condition_variable>
#include <mutex>

#include "../../../runtime/distrib/listener.h"
#include "../../../runtime/distrib/sessionmessage.h"

namespace {

using namespace distrib;

// The connections' threads add lines while the test's thread waits for them, so `lines` is touched
// only under `lock`. Nothing removes a line: a later wait_for must name the earlier lines again.
struct journal {
    std::mutex lock;
    std::condition_variable changed;
    std::vector<std::string> lines;

    void add(std::string line) {
        const std::scoped_lock guard(lock);
        lines.push_back(std::move(line));
        changed.notify_all();
    }
    void wait_for(const std::vector<std::string>& wanted) {
        std::unique_lock guard(lock);
        // Waits for the number of lines, not for their equality, so that a wrong line shows at
        // once and not after 20 seconds. When time runs out, the comparison still runs and prints
        // what did arrive.
        changed.wait_for(guard, std::chrono::seconds(20), [&] { return lines.size() >= wanted.size(); });
        EXPECT_EQ(lines, wanted);
    }
};

class noting_service : public service {
  public:
    noting_service(connection& owner, std::shared_ptr<journal> notes)
        : owner_(owner), notes_(std::move(notes)) {}

    void serve(message_pointer request) override {
        notes_->add("request " + std::to_string(request->header().sequence));
        // Sending fails when the client has gone.
        static_cast<void>(owner_.send(
            std::make_shared<message>(session_reply(reply_kind::done, request->header().sequence))));
    }
    void take_reply(message_pointer reply) override {
        notes_->add("reply " + std::to_string(reply->header().sequence) + " of " +
                    std::to_string(reply->header().service));
    }
    void connection_lost() override {
        // The connection may go once the listener forgets it, and this service with it. The local
        // copy lets the last line be written without reading a member. Since forget comes before
        // add, a test that sees "lost" can rely on the listener's list being up to date.
        const auto notes = notes_;
        if (const auto from = owner_.accepted_by()) from->forget(owner_);
        notes->add("lost");
    }
    void shut_down() override {
        // The note comes first here, as forget must be the last step that uses this object.
        notes_->add("shut down");
        owner_.close();
        if (const auto from = owner_.accepted_by()) from->forget(owner_);
    }
    bool is_busy() override { return false; }

  private:
    connection& owner_;
    const std::shared_ptr<journal> notes_;  // shared, since the threads may outlive the test
};

class ConnectionThreads : public testing::Test {
  protected:
    const std::shared_ptr<journal> at_client = std::make_shared<journal>(),
                                   at_server = std::make_shared<journal>();
    const std::shared_ptr<connection_trace> trace = std::make_shared<connection_trace>();
    connect_properties properties;
    // Members are initialized in the order of their declaration, so the door has to stand behind
    // `trace` and `at_server`.
    std::shared_ptr<listener> door = listener::make(trace, maker(at_server));

    ConnectionThreads() {
        properties.set(property::driver, u"Inproc");
        properties.set(property::application, u"shop");
    }
    void SetUp() override { ASSERT_FALSE(door->start(properties, 0)); }
    // EndsLearnOfTheEnd has stopped the door before this runs, so stop has to bear a second call.
    void TearDown() override { door->stop(); }

    static service_maker maker(std::shared_ptr<journal> notes) {
        return [notes](connection& owner) { return std::make_unique<noting_service>(owner, notes); };
    }
    std::shared_ptr<connection> connect() {
        auto made = connection::make(trace, maker(at_client));
        EXPECT_FALSE(made->connect(properties));
        return made;
    }
    static message_pointer request(std::uint32_t sequence) {
        return std::make_shared<message>(session_request(request_kind::invoke, sequence));
    }
};

TEST_F(ConnectionThreads, MessagesFindTheirService) {
    const auto client = connect();
    EXPECT_FALSE(client->send(request(7)));
    at_server->wait_for({"request 7"});
    at_client->wait_for({"reply 7 of 0"});
    // The server has served a request by now, so its connection must be in the list. Without the
    // waits above, this could run too early.
    ASSERT_EQ(door->connections().size(), 1u);
    EXPECT_EQ(door->find(door->connections()[0]->number()), door->connections()[0]);
    // The client's end has a number of its own, which the listener doesn't know.
    EXPECT_FALSE(door->find(client->number()));
    // A request to a service that doesn't exist is dropped.
    message other = message::request(9, 8);
    other.write_byte(1);
    EXPECT_FALSE(client->send(std::make_shared<message>(other)));
    // Request 9 follows the dropped request 8 on the same connection. Its arrival without a line
    // for 8 shows that 8 was passed over and that the connection survived it.
    EXPECT_FALSE(client->send(request(9)));
    at_server->wait_for({"request 7", "request 9"});
}

TEST_F(ConnectionThreads, WhatIsNoMessageEndsTheConnection) {
    const auto client = connect();
    // These 10 bytes are shorter than the 18 bytes of a message header.
    EXPECT_FALSE(client->send(std::make_shared<message>("no message")));
    at_server->wait_for({"lost"});
    at_client->wait_for({"lost"});
    EXPECT_TRUE(door->connections().empty());

    // A request without a body comes from a program that encodes messages differently. The reply tells it so.
    const auto ansi = connect();
    EXPECT_FALSE(ansi->send(std::make_shared<message>(message::request(0, 5))));
    // The journal still holds "lost" from the first client. The new reply names service 255
    // instead of the 0 that was asked, and the connection ends after it.
    at_client->wait_for({"lost", "reply 5 of 255", "lost"});
}

TEST_F(ConnectionThreads, EndsLearnOfTheEnd) {
    const auto first = connect(), second = connect();
    first->close();
    at_server->wait_for({"lost"});
    // Stopping refuses newcomers but keeps the connections that exist: `second` lives on until
    // shut_connections_down.
    door->stop();
    const auto late = connection::make(trace, maker(at_client));
    EXPECT_EQ(late->connect(properties).code, failures::server_not_found);
    EXPECT_EQ(late->send(request(1)).code, failures::not_connected);
    door->shut_connections_down();
    at_server->wait_for({"lost", "shut down"});
    // This one line comes from `second`. `first` closed its own end and isn't told of a loss.
    at_client->wait_for({"lost"});
    EXPECT_TRUE(door->connections().empty());
    EXPECT_TRUE(second->send(request(2)));
}

}  // namespace

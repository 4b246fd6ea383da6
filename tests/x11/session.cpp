// The end of the desktop's session, with a session manager that does what the test says.
#include <gtest/gtest.h>
#include <poll.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include "desktop.h"

// These headers come last, since they define words such as None.
#include <X11/ICE/ICElib.h>
#include <X11/SM/SMlib.h>

using gui::input_kind;

namespace {

// The session manager runs in its own process, since the library keeps both sides of a connection in the same
// variables. The test tells it a letter, and it answers with letters.
class manager {
  public:
    // Forks the session manager and waits for the address that `serve` writes once it listens. The
    // environment then names it, so a desktop made afterwards can connect at once.
    manager() {
        int ends[2];
        if (socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends) != 0)
            throw std::runtime_error("socketpair");
        id_ = fork();
        if (id_ == 0) {
            // Ends the manager even if the test process dies before the destructor runs.
            prctl(PR_SET_PDEATHSIG, SIGKILL);
            serve(ends[1]);
            _exit(0);
        }
        talk_ = ends[0];
        close(ends[1]);
        char address[512]{};
        EXPECT_GT(read(talk_, address, sizeof address - 1), 0);
        setenv("SESSION_MANAGER", address, 1);
    }
    ~manager() {
        // Later tests in this process must not look for a manager that has ended.
        unsetenv("SESSION_MANAGER");
        close(talk_);
        // The child holds copies of both sockets since the fork, so closing `talk_` doesn't end
        // it. `waitpid` then clears away the dead process.
        kill(id_, SIGKILL);
        waitpid(id_, nullptr, 0);
    }
    void tell(char what) const { EXPECT_EQ(write(talk_, &what, 1), 1); }
    // Takes one letter, so successive calls also check the order. A wait of more than 100 seconds
    // or a closed socket gives '-', which no callback sends.
    char answer() const {
        pollfd wait{talk_, POLLIN, 0};
        char what = '-';
        if (poll(&wait, 1, 100'000) == 1 && read(talk_, &what, 1) != 1) what = '-';
        return what;
    }

  private:
    // The pointer is no address: it carries the number of the socket, as `serve` packed it.
    static void say(SmPointer talk, char what) {
        (void)!write(static_cast<int>(reinterpret_cast<std::intptr_t>(talk)), &what, 1);
    }

    static void serve(int talk) {
        static SmsConn client = nullptr;
        const SmPointer data = reinterpret_cast<SmPointer>(static_cast<std::intptr_t>(talk));
        // The library's own handler would end the process when a connection breaks. With this one
        // `IceProcessMessages` returns an error, and the loop goes on.
        IceSetIOErrorHandler([](IceConn) {});
        char error[256];
        // Called for a new client. It remembers the connection for the wishes of the test, and
        // gives the callbacks `to`, which holds the socket.
        const auto joins = [](SmsConn one, SmPointer to, unsigned long* mask, SmsCallbacks* calls,
                              char**) -> Status {
            client = one;
            *mask = SmsRegisterClientProcMask | SmsInteractRequestProcMask | SmsInteractDoneProcMask |
                    SmsSaveYourselfRequestProcMask | SmsSaveYourselfP2RequestProcMask |
                    SmsSaveYourselfDoneProcMask | SmsCloseConnectionProcMask | SmsSetPropertiesProcMask |
                    SmsDeletePropertiesProcMask | SmsGetPropertiesProcMask;
            // The callback owns `before`, so it frees it. The letter follows the reply, so 'r'
            // tells the test that the client is registered.
            calls->register_client = {[](SmsConn c, SmPointer t, char* before) -> Status {
                                          std::free(before);
                                          char id[] = "number-one";
                                          SmsRegisterClientReply(c, id);
                                          say(t, 'r');
                                          return 1;
                                      },
                                      to};
            calls->interact_request = {[](SmsConn c, SmPointer, int) { SmsInteract(c); }, to};
            // 'n' means that the program refuses the end of the session, 'y' that it agrees.
            calls->interact_done = {[](SmsConn, SmPointer t, Bool refuses) { say(t, refuses ? 'n' : 'y'); },
                                    to};
            calls->save_yourself_done = {[](SmsConn, SmPointer t, Bool) { say(t, 's'); }, to};
            calls->close_connection = {[](SmsConn c, SmPointer t, int, char**) {
                                           SmsCleanUp(c);
                                           say(t, 'c');
                                       },
                                       to};
            calls->set_properties = {[](SmsConn, SmPointer, int, SmProp**) {}, to};
            return 1;
        };
        SmsInitialize(
            "test", "1", joins, data, [](char*) -> Bool { return True; }, sizeof error, error);
        int count = 0;
        IceListenObj* doors = nullptr;
        if (!IceListenForConnections(&count, &doors, sizeof error, error)) return;
        for (int i = 0; i < count; ++i) IceSetHostBasedAuthProc(doors[i], [](char*) -> Bool { return True; });
        const std::string address = IceComposeNetworkIdList(count, doors);
        (void)!write(talk, address.data(), address.size());

        // Entry 0 is the test, entries 1 to `count` are the listening sockets, and connection i is
        // at `count` + 1 + i: with two sockets the first connection is at 3.
        std::vector<pollfd> wait{{talk, POLLIN, 0}};
        for (int i = 0; i < count; ++i) wait.push_back({IceGetListenConnectionNumber(doors[i]), POLLIN, 0});
        std::vector<IceConn> connections;
        while (poll(wait.data(), wait.size(), -1) >= 0) {
            for (int i = 0; i < count; ++i) {
                if (!wait[i + 1].revents) continue;
                IceAcceptStatus status;
                const IceConn made = IceAcceptConnection(doors[i], &status);
                if (!made) continue;
                // A new connection is unusable until its handshake is over, so this one is served
                // alone until then.
                while (IceConnectionStatus(made) == IceConnectPending)
                    IceProcessMessages(made, nullptr, nullptr);
                connections.push_back(made);
                wait.push_back({IceConnectionNumber(made), POLLIN, 0});
            }
            // A broken connection gets the descriptor -1, which `poll` passes over. Removing the
            // entry would shift the places of those after it.
            for (std::size_t i = 0; i < connections.size(); ++i)
                if (wait[count + 1 + i].revents &&
                    IceProcessMessages(connections[i], nullptr, nullptr) != IceProcessMessagesSuccess)
                    wait[count + 1 + i].fd = -1;
            if (!wait[0].revents) continue;
            char wish;
            if (read(talk, &wish, 1) != 1) return;
            // Asks for a save that ends in a shutdown and lets the program talk to the user.
            // `client` has to be set, so the test waits for 'r' first.
            if (wish == 'e') SmsSaveYourself(client, SmSaveBoth, True, SmInteractStyleAny, False);
            if (wish == 'c') SmsShutdownCancelled(client);
            if (wish == 'd') SmsDie(client);
        }
    }

    pid_t id_ = 0;
    int talk_ = -1;
};

}  // namespace

TEST(X11Session, ProgramIsAskedBeforeItEnds) {
    // Comes before the desktop, which finds the manager through the environment.
    const manager session;
    desktop desk({.manager = false});
    EXPECT_EQ(session.answer(), 'r');
    session.tell('e');
    desk.next(input_kind::session_end);
    // A refusal is still followed by 's', since the program also has to report that its save is
    // done.
    desk.screen().answer_session_end(false);
    EXPECT_EQ(session.answer(), 'n');
    EXPECT_EQ(session.answer(), 's');
    session.tell('c');
    desk.next(input_kind::session_goes_on);

    // The second round shows that a cancelled end leaves the program ready to be asked again.
    session.tell('e');
    desk.next(input_kind::session_end);
    desk.screen().answer_session_end(true);
    EXPECT_EQ(session.answer(), 'y');
    EXPECT_EQ(session.answer(), 's');
    session.tell('d');
    desk.next(input_kind::session_over);
    // The program closes its connection after it was told to end.
    EXPECT_EQ(session.answer(), 'c');
}

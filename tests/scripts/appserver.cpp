// Components and their clients, in one process and over the network.
#include <unistd.h>

#include <random>
#include <thread>

#include "../freeport.h"
#include "../postgres.h"
#include "appserver/server.h"
#include "memoryorb.h"
#include "objmgr/processmanager.h"
#include "script.h"
#include "shr/watchedprogram.h"
#include "win/module.h"
#include "win/socket.h"
#include "win/utf8.h"

namespace {

// Serves the classes of a program in this process. No call leaves it.
void serve_here(const script_program& program, const std::string& application,
                std::vector<appserver::component_property> properties,
                const std::function<void(memory_orb& adapter, script_run& run)>& use,
                which_loop loop = which_loop::translated) {
    memory_orb adapter;
    orb::use_adapter(&adapter);
    {
        script_run run(program, loop);
        ASSERT_TRUE(run);
        ASSERT_TRUE(ob_register_session_with_process(run.session()));
        auto served = appserver::serve(
            run.session(), {.application = application, .orb = {}, .properties = std::move(properties)});
        ASSERT_TRUE(served);
        use(adapter, run);
        served = nullptr;
        EXPECT_TRUE(objmgr::leave_process(run.session()));
    }
    EXPECT_EQ(0u, adapter.handles());
    orb::use_adapter(nullptr);
}

const script_program& shop() {
    static const script_program program("appserver/calls", {{"@LOCATION@", "iiop://0:0"}});
    return program;
}

// Serves a program's classes to the program itself.
void run_served(const script_program& program, const std::string& application) {
    for (const which_loop loop : {which_loop::translated, which_loop::exact}) {
        serve_here(
            program, application, {{u"colour", u"green"}},
            [](memory_orb&, script_run& run) { run.run_tests(); }, loop);
        if (testing::Test::HasFailure()) return;
    }
}

// Calls a component directly through the ORB, without a script.
class by_hand {
  public:
    by_hand(orb::adapter& adapter, const std::string& name, const std::string& at = "0:0")
        : adapter_(adapter) {
        orb::handle factory = 0;
        EXPECT_TRUE(adapter_.find("iiop://" + at + "/" + name, factory, {}));
        object_ = ask_for_object(factory, "create");
        adapter_.release(factory);
    }
    by_hand(orb::adapter& adapter, orb::handle object) : adapter_(adapter), object_(object) {}
    ~by_hand() { adapter_.release(object_); }

    orb::handle ask_for_object(orb::handle target, const char* operation) {
        orb::handle answer = 0;
        const auto read = [&](const orb::outcome& done, orb::stream& from) {
            if (done) answer = from.read_object();
        };
        static_cast<void>(adapter_.invoke(target, {.operation = operation, .reply = read}));
        return answer;
    }
    orb::outcome add(std::int32_t a, std::int32_t b, std::int32_t& sum) {
        return adapter_.invoke(object_,
                               {.operation = "add__LLL",
                                .arguments = [=](orb::stream& to) { to.write_long(a), to.write_long(b); },
                                .reply =
                                    [&](const orb::outcome& done, orb::stream& from) {
                                        if (done) sum = from.read_long();
                                    }});
    }
    // Calls a function that takes objects and returns a number.
    orb::outcome ask(const char* operation, const std::vector<const by_hand*>& others, std::int32_t& answer) {
        return adapter_.invoke(object_, {.operation = operation,
                                         .arguments =
                                             [&](orb::stream& to) {
                                                 for (const by_hand* each : others)
                                                     to.write_object(each->object_);
                                             },
                                         .reply =
                                             [&](const orb::outcome& done, orb::stream& from) {
                                                 if (done) answer = from.read_long();
                                             }});
    }
    orb::outcome call(const char* operation) { return adapter_.invoke(object_, {.operation = operation}); }
    std::string waits_for() {
        std::string answer;
        EXPECT_TRUE(adapter_.invoke(
            object_,
            {.operation = "_waits_for",
             .arguments = [](orb::stream& to) { to.write_octets({}); },
             .reply = [&](const orb::outcome&, orb::stream& from) { answer = from.read_octets(); }}));
        return answer;
    }
    orb::outcome end() { return call("remove"); }

  private:
    orb::adapter& adapter_;
    orb::handle object_ = 0;
};

// Any thread of the ORB may serve any instance.
TEST(AppServerThreads, ManyClientsAtOnce) {
    serve_here(shop(), "shop", {}, [&](memory_orb& adapter, script_run&) {
        by_hand common(adapter, "shop/worker");
        std::vector<std::thread> clients;
        for (int i = 0; i < 8; ++i)
            clients.emplace_back([&, i] {
                for (int round = 0; round < 3; ++round) {
                    by_hand own(adapter, "shop/worker");
                    for (int k = 0; k < 50; ++k) {
                        std::int32_t sum = 0;
                        EXPECT_TRUE((k % 2 ? own : common).add(i, k, sum));
                        EXPECT_EQ(i + k, sum);
                    }
                    EXPECT_TRUE(own.end());
                    std::int32_t sum;
                    EXPECT_EQ(orb::failure::object_not_exist, own.add(1, 1, sum).status);
                }
            });
        for (std::thread& each : clients) each.join();
    });
}

TEST(AppServer, DamagedMessagesAreRefused) {
    serve_here(shop(), "shop", {}, [&](memory_orb& adapter, script_run& run) {
        run.call("test_start");
        std::minstd_rand random;
        const auto damage = [&](std::string& message, bool) {
            if (message.empty() || random() % 2) return;
            if (random() % 4 == 0) message.resize(random() % message.size());
            for (std::size_t changes = random() % 4; changes && !message.empty(); --changes)
                message[random() % message.size()] =
                    static_cast<char>(random() % 3 ? random() % 8 : random());
        };
        for (const char* const calls : {"damaged_structures", "damaged_results", "damaged_unions",
                                        "damaged_nulls", "damaged_exceptions", "damaged_errors"}) {
            run.call(calls);
            adapter.tamper = damage;
            int refused = 0;
            for (int i = 0; i < 500; ++i) refused += run.call(calls).starts_with("error");
            adapter.tamper = nullptr;
            EXPECT_GT(refused, 100) << calls;
        }
        EXPECT_EQ("", run.call("test_overloads"));
    });
}

TEST(AppServer, ResultsMayHaveColumnsOfUnknownTypes) {
    serve_here(shop(), "shop", {}, [&](memory_orb& adapter, script_run& run) {
        run.call("test_start");
        adapter.tamper = [](std::string& message, bool) {
            using namespace std::string_literals;
            const std::string column = "\2\0\0\0a\0\0\0\1\0\0\0\0\0\0\0"s, text = "\x0C\0\0\0"s;
            if (const std::size_t found = message.find(column + text); found != message.npos)
                message[found + column.size()] = 99;
        };
        EXPECT_EQ("string 2 4000000000", run.call("rows_of_result"));
        adapter.tamper = nullptr;
    });
}

TEST(AppServer, ClientsLogInAgainWhenTheyWereForgotten) {
    serve_here(shop(), "shop", {}, [&](memory_orb& adapter, script_run& run) {
        run.call("test_start");
        adapter.end_all("IDL:SessionManager/Session:1.0");
        EXPECT_EQ("", run.call("test_look_up"));
    });
}

TEST(AppServer, CallsDoWhatTheyDoInOneProgram) { run_served(shop(), "shop"); }

// An object of another maker's server. Its functions take some texts and return another object.
class giving_object final : public orb::servant {
  public:
    using giver = std::function<orb::handle(const std::string& last_text)>;
    giving_object(std::string id, std::size_t texts, giver give)
        : id_(std::move(id)), texts_(texts), give_(std::move(give)) {}

    std::string repository_id() const override { return id_; }
    std::unique_ptr<orb::incoming_call> begin(std::string_view, const orb::caller&) override {
        return std::make_unique<call>(*this);
    }

  private:
    struct call final : orb::incoming_call {
        explicit call(const giving_object& owner) : owner(owner) {}
        void read_arguments(orb::stream& from) override {
            for (std::size_t i = 0; i < owner.texts_; ++i) text = from.read_string();
        }
        orb::outcome run() override {
            given = owner.give_(text);
            return given ? orb::outcome() : orb::refused(orb::failure::bad_param);
        }
        void write_reply(orb::stream& to) const override { to.write_object(given); }

        const giving_object& owner;
        std::string text;
        orb::handle given = 0;
    };

    const std::string id_;
    const std::size_t texts_;
    const giver give_;
};

TEST(AppServer, HomesAreKnownByTheirInterfaces) {
    memory_orb adapter;
    orb::use_adapter(&adapter);
    const auto add = [&](const char* id, std::size_t texts, giving_object::giver give, const char* name) {
        return adapter.add(std::make_shared<giving_object>(id, texts, std::move(give)), name);
    };
    std::map<std::string, orb::handle> homes;
    for (const auto& [component, id] :
         {std::pair("shop/pen", "IDL:shop/penHome:1.0"), std::pair("shop/ink", "IDL:shop/inkHome:1.0"),
          std::pair("shop/InkBean", "IDL:shop/InkHome:1.0"), std::pair("shop/store", "IDL:shop/penHome:1.0"),
          std::pair("shop/odd", "IDL:special/maker:1.0")})
        homes[component] = add(id, 0, {}, component);
    const orb::handle session = add(
        "IDL:SessionManager/Session:1.0", 1, [&](const std::string& name) { return homes[name]; }, "session");
    add(
        "IDL:SessionManager/Manager:1.0", 2, [&](const std::string&) { return session; }, "SessionManager");
    script_program("appserver/homes").run();
    orb::use_adapter(nullptr);
}

TEST(AppServer, TransactionsReachAllDatabases) {
    const auto lines = [] { return connection_lines(postgres_server::shared().new_database()); };
    run_served(script_program("appserver/joint_work",
                              {{"@LOCATION@", "iiop://0:0"}, {"@FIRST@", lines()}, {"@SECOND@", lines()}}),
               "bookings");
}

// Copies a program without its client's class, whose lines with expected results compile only in tests.
std::filesystem::path copy_of_server(const std::string& data, const std::filesystem::path& folder,
                                     const script_program::replacements& replaced = {}) {
    std::filesystem::path source = folder / "served";
    std::filesystem::copy(std::filesystem::path(test_data()) / data, source);
    std::filesystem::remove(source / (data.substr(data.rfind('/') + 1) + ".sru"));
    for (const auto& entry : std::filesystem::directory_iterator(source)) {
        std::string text = read_file(entry.path());
        for (const auto& [mark, meant] : replaced)
            for (std::size_t at; (at = text.find(mark)) != text.npos;) text.replace(at, mark.size(), meant);
        write_file(entry.path(), text);
    }
    return source;
}

// A program that runs as a server, started by the command that users have.
class served_program {
  public:
    explicit served_program(const std::string& data, std::vector<std::string> options = {},
                            const script_program::replacements& replaced = {},
                            std::vector<std::string> words = {}) {  // in front of the command
        const std::filesystem::path source = copy_of_server(data, folder_.path(), replaced);
        const std::string program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "orvant";
        words.insert(words.end(), {program, "--serve", source, "at=127.0.0.1:0"});
        words.insert(words.end(), options.begin(), options.end());
        process_ = shr::watched_program::start({words, {}, "", {STDOUT_FILENO, STDERR_FILENO}});
        if (process_) close(process_->take_pipe(STDERR_FILENO));  // the server must go on without its log
        address = next_address();
    }

    // Reads the address that the server prints at each start. Returns an empty text when it has ended.
    std::string next_address() {
        std::string line;
        for (char next; process_ && read(process_->pipe(STDOUT_FILENO), &next, 1) == 1 && next != '\n';)
            line += next;
        return line.substr(line.rfind(' ') + 1);
    }

    std::filesystem::path source() const { return folder_.path() / "served"; }

    // Returns the server's exit code. Asks it to end twice, as the program `timeout` does.
    int stop() {
        process_->ask_to_end();
        process_->ask_to_end();
        const auto end = process_->wait(200'000);
        return end && end->how == shr::program_end::reason::exited ? end->code : -1;
    }

    std::string address;  // empty when it serves nothing

  private:
    temporary_folder folder_;
    std::unique_ptr<shr::watched_program> process_;
};

TEST(AppServer, CallsDoTheSameOverTheNetwork) {
    served_program served("appserver/calls", {"colour=green"});
    ASSERT_NE("", served.address);
    script_program("appserver/calls", {{"@LOCATION@", served.address}}).run();
    EXPECT_EQ(0, served.stop());
}

// Each instance calls the next one, in another server. One call must fail, or all would wait for ever.
TEST(AppServer, OneCallOfARingIsRefused) {
    served_program servers[3] = {served_program("appserver/calls"), served_program("appserver/calls"),
                                 served_program("appserver/calls")};
    for (const int size : {2, 3}) {
        std::vector<std::unique_ptr<by_hand>> ring;
        for (int i = 0; i < size; ++i)
            ring.push_back(
                std::make_unique<by_hand>(*orb::open_adapter(), "shop/worker", servers[i].address));
        std::atomic<int> answered = 0;
        std::vector<std::thread> clients;
        for (int i = 0; i < size; ++i)
            clients.emplace_back([&, i] {
                std::int32_t sum;
                answered += bool(ring[i]->ask("ask_later", {ring[(i + 1) % size].get()}, sum));
            });
        for (std::thread& each : clients) each.join();
        EXPECT_EQ(size - 1, answered);
    }
    for (served_program& each : servers) EXPECT_EQ(0, each.stop());
}

// An object of a client. When a component calls it, it asks that component whom it waits for.
class stranger final : public orb::servant {
  public:
    explicit stranger(by_hand& caller) : caller_(caller) {}

    std::string repository_id() const override { return "IDL:shop/worker:1.0"; }
    std::unique_ptr<orb::incoming_call> begin(std::string_view operation, const orb::caller&) override {
        return operation == "add__LLL" ? std::make_unique<call>(*this) : nullptr;
    }

    std::string answer;

  private:
    struct call final : orb::incoming_call {
        explicit call(stranger& owner) : owner(owner) {}
        void read_arguments(orb::stream& from) override { from.read_long(), from.read_long(); }
        orb::outcome run() override {
            owner.answer = owner.caller_.waits_for();
            return {};
        }
        void write_reply(orb::stream& to) const override { to.write_long(3); }

        stranger& owner;
    };

    by_hand& caller_;
};

// A component that waits for a client's object answers "?", since that client may call back. While it waits
// for another component of its server, the answer is empty.
TEST(AppServer, ComponentsTellThatTheyWaitForAStranger) {
    served_program served("appserver/calls");
    orb::adapter& adapter = *orb::open_adapter();
    by_hand first(adapter, "shop/worker", served.address), second(adapter, "shop/worker", served.address),
        third(adapter, "shop/worker", served.address);
    const auto made = std::make_shared<stranger>(first);
    const by_hand other(adapter, adapter.add(made, {}));
    std::int32_t sum = 0;
    EXPECT_TRUE(first.ask("ask", {&other}, sum));
    EXPECT_EQ("?", made->answer);
    // The first component waits for the second one, which is at work.
    std::thread working([&] { EXPECT_TRUE(second.ask("ask_later", {&third}, sum)); });
    usleep(50'000);
    std::thread waiting([&] {
        std::int32_t own_sum;
        EXPECT_TRUE(first.ask("ask", {&second}, own_sum));
    });
    usleep(50'000);
    EXPECT_EQ("", first.waits_for());
    working.join();
    waiting.join();
    EXPECT_EQ(0, served.stop());
}

// A posted call isn't waited for, so it may call back, also within one server.
TEST(AppServer, PostedCallsMayCallBack) {
    served_program served("appserver/posts");
    by_hand first(*orb::open_adapter(), "posts/node", served.address),
        second(*orb::open_adapter(), "posts/node", served.address);
    std::int32_t calls = 0;
    EXPECT_TRUE(first.ask("post_to", {&second, &first}, calls));
    for (int i = 0; i < 6000 && calls < 2; ++i, usleep(10'000))
        EXPECT_TRUE(first.ask("count_calls", {}, calls));
    EXPECT_EQ(2, calls);
    EXPECT_EQ(0, served.stop());
}

// For each client, two servers call each other to and fro.
TEST(AppServer, ManyClientsMayGoToAndFro) {
    const served_program one("appserver/posts"), other("appserver/posts");
    std::atomic<int> answered = 0;
    std::vector<std::thread> clients;
    for (int i = 0; i < 120; ++i)
        clients.emplace_back([&] {
            orb::adapter& adapter = *orb::open_adapter();
            by_hand first(adapter, "posts/node", one.address), second(adapter, "posts/node", other.address),
                third(adapter, "posts/node", one.address), last(adapter, "posts/node", other.address);
            std::int32_t answer = 0;
            answered += first.ask("through_three", {&second, &third, &last}, answer) && answer == 3;
        });
    for (std::thread& each : clients) each.join();
    EXPECT_EQ(120, answered);
}

std::unique_ptr<win::stream> connect_to(const served_program& served) {
    return win::connect_port(u"", win::from_utf8(served.address.substr(served.address.rfind(':') + 1)));
}

// The client sends only the first part of its call.
TEST(AppServer, HalfCallsKeepNobodyWaiting) {
    served_program served("appserver/calls");
    const auto stranger = connect_to(served);
    ASSERT_TRUE(stranger);
    const auto number = [](std::uint32_t value) {
        return std::string(reinterpret_cast<const char*>(&value), sizeof value);
    };
    using namespace std::string_literals;
    const std::string call = "GIOP\1\0\1\0"s + number(50'000) + number(0) + number(1) + "\1\0\0\0"s +
                             number(14) + "SessionManager\0\0"s + number(14) + "createSession\0\0\0"s +
                             number(0) + number(40'000) + std::string(20'000, 'x');
    EXPECT_TRUE(stranger->write(call));
    std::int32_t sum = 0;
    EXPECT_TRUE(by_hand(*orb::open_adapter(), "shop/worker", served.address).add(1, 2, sum));
    EXPECT_EQ(0, served.stop());
}

TEST(AppServer, SilentClientsMakeRoomForOthers) {
    served_program served("appserver/calls", {}, {}, {"prlimit", "--nofile=200"});
    const auto begin = std::chrono::steady_clock::now();
    std::vector<std::unique_ptr<win::stream>> strangers;
    for (int i = 0; i < 250; ++i) strangers.push_back(connect_to(served));
    std::int32_t sum = 0;
    EXPECT_TRUE(by_hand(*orb::open_adapter(), "shop/worker", served.address).add(1, 2, sum));
    EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(60));
    EXPECT_EQ(0, served.stop());
}

// The application inherits the event that decides about each user.
TEST(AppServer, TheApplicationDecidesWhoIsServed) {
    const script_program guarded("appserver/guarded");
    serve_here(guarded, "guarded", {{u"refused", u"thief"}}, [&](memory_orb& adapter, script_run&) {
        orb::handle manager = 0;
        ASSERT_TRUE(adapter.find("iiop://0:0", manager, {}));
        for (const auto& [user, answer] :
             {std::pair("thief", orb::failure::no_permission), std::pair("ada", orb::failure::none)}) {
            const auto log_in = [&, user = user](orb::stream& to) {
                to.write_string(user), to.write_string("");
            };
            const auto take = [&](const orb::outcome&, orb::stream& from) {
                adapter.release(from.read_object());
            };
            EXPECT_EQ(answer, adapter.invoke(manager, {"createSession", log_in, take}).status) << user;
        }
        adapter.release(manager);
    });
}

// Clients that have not logged in must not fill the server's memory.
TEST(AppServer, StrangersTakeLittleMemory) {
    serve_here(shop(), "shop", {}, [&](memory_orb& adapter, script_run&) {
        orb::handle manager = 0, service = 0;
        ASSERT_TRUE(adapter.find("iiop://0:0", manager, {}));
        ASSERT_TRUE(adapter.find("iiop://0:0/TransactionService", service, {}));
        const auto log_in = [](orb::stream& to) {
            to.write_string(std::string(100'000, 'x')), to.write_string("");
        };
        EXPECT_EQ(orb::failure::marshal, adapter.invoke(manager, {"createSession", log_in}).status);
        std::vector<orb::handle> begun;
        const auto take = [&](const orb::outcome&, orb::stream& from) {
            begun.push_back(from.read_object());
        };
        const auto limit = [](orb::stream& to) { to.write_ulong(UINT32_MAX); };
        for (int i = 0; i < 1002; ++i) EXPECT_TRUE(adapter.invoke(service, {"create", limit, take}));
        const auto status = [&](orb::handle of) {
            return adapter.invoke(of, {"get_status", {}, [](auto&, orb::stream& from) { from.read_ulong(); }})
                .status;
        };
        EXPECT_EQ(orb::failure::object_not_exist, status(begun.front()));
        EXPECT_EQ(orb::failure::none, status(begun.back()));
        for (const orb::handle each : begun) adapter.release(each);
        for (const orb::handle each : {manager, service}) adapter.release(each);
    });
}

TEST(AppServer, ChangedClassesCountForTheNextObject) {
    served_program served("appserver/calls", {"live_edit=true"});
    ASSERT_NE("", served.address);
    const auto sum_of = [](by_hand& worker) {
        std::int32_t sum = 0;
        EXPECT_TRUE(worker.add(1, 2, sum));
        return sum;
    };
    const auto make = [&] { return by_hand(*orb::open_adapter(), "shop/worker", served.address); };
    const auto change = [&](std::string_view former, std::string_view now) {
        std::string text = read_file(served.source() / "worker.sru");
        text.replace(text.find(former), former.size(), now);
        write_file(served.source() / "worker.sru", text);
    };
    by_hand first = make();
    EXPECT_EQ(3, sum_of(first));
    // The changed program is compiled anew. Its working folder is still that of its sources.
    change("return a + b", "if not FileExists(\"worker.sru\") then return 0\n    return a + b + 100");
    by_hand second = make();
    EXPECT_EQ(103, sum_of(second));
    EXPECT_EQ(3, sum_of(first));
    change("return a + b", "return a + nobody");
    by_hand third = make();  // the class no longer compiles, so the former one stays
    EXPECT_EQ(103, sum_of(third));
    EXPECT_EQ(0, served.stop());
}

#ifndef __SANITIZE_ADDRESS__  // the sanitizer ends the server when it gets no memory
TEST(AppServer, AFaultIsAnsweredAsTheEnvironmentWants) {
    const temporary_folder folder;
    const std::string log = folder.path() / "log";
    const struct {
        const char *wish, *told;
        orb::failure outcome;
    } cases[] = {{"continue", "Transaction Rollbacked.", orb::failure::internal},
                 {"restart", "Mirrel Restarted.", orb::failure::comm_failure},
                 {"", "Mirrel Terminated.", orb::failure::comm_failure}};
    for (const auto& [wish, told, outcome] : cases) {
        SCOPED_TRACE(wish);
        served_program served("appserver/faults", {}, {},
                              {"sh", "-c", "exec \"$@\" 2>" + log, "sh", "env", "MIR_LOGFILE=1",
                               std::string("OVOnFatalError=") + wish});
        by_hand narrow(*orb::open_adapter(), "faults/narrow", served.address);
        EXPECT_EQ(outcome, narrow.call("answer_without_memory").status);
        const bool goes_on = outcome == orb::failure::internal;
        EXPECT_EQ(goes_on, bool(narrow.call("recover")));
        EXPECT_EQ(*wish != 0, goes_on || !served.next_address().empty());
        EXPECT_EQ(0, served.stop());
        const std::string text = read_file(log);
        EXPECT_NE(text.npos, text.find(told)) << text;
        EXPECT_NE(text.npos, text.find("CreateInstance succeeded for narrow")) << text;
    }
}
#endif

TEST(AppServer, TransactionsDoTheSameOverTheNetwork) {
    const auto lines = [] { return connection_lines(postgres_server::shared().new_database()); };
    script_program::replacements replaced{{"@FIRST@", lines()}, {"@SECOND@", lines()}};
    served_program served("appserver/joint_work", {}, replaced);
    ASSERT_NE("", served.address);
    replaced["@LOCATION@"] = served.address;
    script_program("appserver/joint_work", replaced).run();
    EXPECT_EQ(0, served.stop());
}

TEST(AppServer, TheEnvironmentDecidesAboutErrors) {
    const auto lines = [] { return connection_lines(postgres_server::shared().new_database()); };
    script_program::replacements replaced{{"@FIRST@", lines()}, {"@SECOND@", lines()}};
    served_program served("appserver/joint_work", {}, replaced, {"env", "OVRollbackOnRTError=no"});
    ASSERT_NE("", served.address);
    replaced["@LOCATION@"] = served.address;
    const script_program client("appserver/joint_work", replaced);
    script_run run(client);
    run.call("test_begin");
    EXPECT_EQ("long 0", run.call("commit_after_error"));
    EXPECT_EQ(0, served.stop());
}

TEST(AppServer, ScriptsDecideAboutCertificates) {
    const temporary_folder folder;
    const std::string key = folder.path() / "key", certificate = folder.path() / "certificate",
                      both = folder.path() / "both", locked = folder.path() / "locked";
    const auto run_openssl = [](std::vector<std::string> words) {
        words.insert(words.begin(), "openssl");
        const auto made = shr::watched_program::start({words});
        EXPECT_TRUE(made && made->wait()->code == 0);
    };
    run_openssl({"req", "-x509", "-newkey", "ec", "-pkeyopt", "ec_paramgen_curve:prime256v1", "-nodes",
                 "-keyout", key, "-out", certificate, "-subj", "/CN=shop", "-addext",
                 "subjectAltName=IP:127.0.0.1"});
    run_openssl({"pkey", "-in", key, "-aes256", "-passout", "pass:secret", "-out", locked});
    write_file(both, read_file(certificate) + read_file(key));
    const std::filesystem::path mine = folder.path() / "mine";
    std::filesystem::create_directory(mine);
    write_file(mine / "home.pem", "no certificate");
    write_file(mine / "work.pem", read_file(certificate) + read_file(locked));
    served_program served("appserver/calls",
                          {"ssl=127.0.0.1:0", "certificate=" + both, "trusted=" + certificate});
    ASSERT_NE("", served.address);
    // The tests run only once, since a connection that has been admitted stays open.
    script_run(script_program("appserver/certificates",
                              {{"@LOCATION@", served.address}, {"@OWN@", both}, {"@FOLDER@", mine}}))
        .run_tests();
    EXPECT_EQ(0, served.stop());
}

// Starts a name service, and waits until it answers.
class name_service {
  public:
    explicit name_service(orb::adapter& adapter) {
        process_ = shr::watched_program::start({{"omniNames", "-start", "-ignoreport", "-ORBendPoint",
                                                 "giop:tcp:" + address, "-logdir", folder_.path()}});
        orb::handle root = 0;
        EXPECT_TRUE(process_ && adapter.find("corbaloc::1.2@" + address + "/NameService", root));
        bool is_there = false;
        for (int i = 0; i < 1200 && !is_there; ++i, usleep(50'000))
            static_cast<void>(adapter.is_a(root, "IDL:omg.org/CosNaming/NamingContext:1.0", is_there));
        EXPECT_TRUE(is_there);
        adapter.release(root);
    }

    const std::string address = "127.0.0.1:" + std::to_string(free_port());

  private:
    temporary_folder folder_;
    std::unique_ptr<shr::watched_program> process_;
};

TEST(AppServer, ScriptsCallServersOfOthers) {
    const name_service service(*orb::open_adapter());
    script_program("appserver/names", {{"@NAMES@", service.address}}).run();
}

TEST(AppServer, NameServicesKnowComponents) {
    orb::adapter& adapter = *orb::open_adapter();
    const name_service service(adapter);
    const std::string names = service.address;
    orb::handle found = 0;
    bool is_so = false;
    served_program served("appserver/calls", {"names=" + names});
    ASSERT_NE("", served.address);
    const std::string name = "corbaname::1.2@" + names + "#shop/worker";
    EXPECT_TRUE(adapter.find(name, found));
    EXPECT_TRUE(adapter.is_a(found, "IDL:SessionManager/Factory:1.0", is_so) && is_so);
    adapter.release(found);
    EXPECT_EQ(0, served.stop());
    EXPECT_FALSE(adapter.find(name, found));
}

TEST(AppServer, DebuggersHearOfComponents) {
    const std::string library = read_file(win::to_utf8(win::runtime_folder()) + "/debuggertest.so");
    static const std::vector<std::byte> image(
        reinterpret_cast<const std::byte*>(library.data()),
        reinterpret_cast<const std::byte*>(library.data()) + library.size());
    win::register_module("ovmir190.dll", image);
    serve_here(shop(), "shop", {{u"debug", u"true"}}, [&](memory_orb& adapter, script_run&) {
        std::int32_t sum = 0;
        by_hand worker(adapter, "shop/worker");
        EXPECT_TRUE(worker.add(1, 2, sum));
        EXPECT_TRUE(worker.end());
    });
    const auto told = reinterpret_cast<const char16_t* (*)()>(
        GetProcAddress(LoadLibraryW(u"ovmir190.dll"), "what_was_told"));
    ASSERT_TRUE(told);
    EXPECT_EQ(win::to_utf8(told()), "shop/worker begins; ends; over; ");
}

// The description leaves out the server's start options, which may be secret.
TEST(AppServer, ComponentsAreDescribed) {
    serve_here(shop(), "shop", {{u"password", u"secret"}}, [&](memory_orb& adapter, script_run&) {
        const auto ask = [&](orb::handle target, const char* operation, std::vector<std::string> texts,
                             const std::function<void(orb::stream&)>& read) {
            EXPECT_TRUE(adapter.invoke(target, {.operation = operation,
                                                .arguments =
                                                    [&](orb::stream& to) {
                                                        for (const std::string& each : texts)
                                                            to.write_string(each);
                                                    },
                                                .reply =
                                                    [&](const orb::outcome& done, orb::stream& from) {
                                                        if (done) read(from);
                                                    }}));
        };
        orb::handle manager = 0, session = 0, repository = 0;
        ASSERT_TRUE(adapter.find("iiop://0:0", manager, {}));
        ask(manager, "createSession", {"bert", ""}, [&](orb::stream& from) { session = from.read_object(); });
        ask(session, "lookup", {"Mirrel/Repository"},
            [&](orb::stream& from) { repository = from.read_object(); });
        std::map<std::string, std::string> told;
        ask(repository, "lookup", {"component", "shop/worker"}, [&](orb::stream& from) {
            for (std::uint32_t left = from.read_count(8); left; --left) {
                const std::string name = from.read_string();
                told[name] = from.read_string();
            }
        });
        EXPECT_EQ("ov", told["com.dunmere.mirrel.component.type"]);
        EXPECT_EQ("worker", told["com.dunmere.mirrel.component.ov.class"]);
        EXPECT_FALSE(told.contains("password"));
        for (const orb::handle each : {manager, session, repository}) adapter.release(each);
    });
}

// The program shopclient, which the next test runs, is made from such a file.
TEST(AppServer, InterfacesAreWritten) {
    const temporary_folder folder;
    const std::string file = folder.path() / "shop.idl";
    const auto builder = shr::watched_program::start(
        {{std::filesystem::read_symlink("/proc/self/exe").parent_path() / "orvant", "--build", file,
          copy_of_server("appserver/calls", folder.path())},
         {},
         "",
         {},
         300'000});
    ASSERT_TRUE(builder && builder->wait()->code == 0);
    EXPECT_EQ(read_file(std::filesystem::path(test_data()).parent_path() / "native/shopclient.idl"),
              read_file(file));
}

TEST(AppServer, ProgramsOfOthersCallComponents) {
    served_program served("appserver/calls");
    ASSERT_NE("", served.address);
    const auto told_by = [](std::vector<std::string> words) {
        const auto process = shr::watched_program::start({words, {}, "", {STDOUT_FILENO}, 300'000});
        return process ? process->read_rest(STDOUT_FILENO) : "";
    };
    const std::string client = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "shopclient";
    EXPECT_EQ("done\n", told_by({client, served.address, "-ORBnativeCharCodeSet", "UTF-8",
                                 "-ORBdefaultCharCodeSet", "UTF-8"}));
    const std::string script = std::filesystem::path(test_data()).parent_path() / "native/shopclient.tcl";
    EXPECT_EQ(
        "abcd\n7\n"
        "x -5 y 0.5 label here steps {1 2} days {0.0 1.0}\n"
        "{x 5 y 0.5 label here steps {1 2} days {0.0 1.0}}\n"
        "IDL:shop/empty_shelf:1.0 {dish tea left 3}\n",
        told_by({"tclsh", script, served.address}));
}

}  // namespace

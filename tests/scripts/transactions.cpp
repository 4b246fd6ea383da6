// Transaction objects in cases that scripts can't make themselves: with a server, with several sessions, at
// the end of a run.
#include "sql/transactions.h"

#include <future>
#include <random>

#include "../otherlocale.h"
#include "../postgres.h"
#include "app/app.h"
#include "engine/engine.h"
#include "engine/routineexec.h"
#include "objmgr/dispatch.h"
#include "objmgr/serverhost.h"
#include "program.h"
#include "script.h"

namespace {

using namespace std::chrono_literals;

script_program clerk(const shr::db::settings& login, int wait = 0) {
    return script_program("transactions/clerk.sra",
                          {{"@CONNECTION@", connection_lines(login)}, {"@WAIT@", std::to_string(wait)}});
}

// Returns the results of these functions of the application, in a new session on a thread of its own.
std::future<std::string> in_child(
    COB_THIS* parent, std::vector<const char16_t*> functions, std::function<void()> after_first = [] {}) {
    return std::async(std::launch::async, [=] {
        COB_THIS* session;
        std::string all;
        if (FN_RuntimeCreateForThread(parent, &session) != status::ok) return all;
        for (const char16_t* each : functions) {
            const rt_call_target application{0, session->appl_object, target_object, 0};
            if (rtRoutineExecByName(session, each, &application, nullptr, 0, 0, 0) != routine_ran) break;
            all += win::to_utf8(
                       static_cast<char16_t*>(ot_get_valptr(session, &rtReturnValGet(session)->value))) +
                   '|';
            if (each == functions[0]) after_first();
        }
        shr_heap* heap = session->heap;
        FN_RuntimeDestroy(session);
        shr_heap_destroy(heap);
        return all;
    });
}

std::string text_of(script_run& run, const char* function) {
    return run.call(function).substr(std::strlen("string "));
}

TEST(Transactions, CallStoredProceduresAsTheirRoutines) {
    script_program("transactions/remote",
                   {{"@CONNECTION@", connection_lines(postgres_server::shared().new_database())}})
        .run();
}

// In Turkish, I is not the capital of i, which matters to C functions that compare keywords.
TEST(Transactions, OpenDatabasesInTurkish) {
    if (!other_locale()) return start_again_with_made("tr_TR");
    for (const shr::db::settings& login :
         {shr::db::settings{u"SQLite", u":memory:"}, postgres_server::shared().new_database()}) {
        const script_program program = clerk(login);
        EXPECT_EQ(script_run(program).call("log_in"), "string ok");
    }
    EXPECT_EQ(strcasecmp("MIME-VERSION", "mime-version"), 0);
}

TEST(Transactions, TakeEncryptedPasswordsOfTheirUserAlone) {
    const temporary_folder folder;
    const std::string key = folder.path() / "secret.key";
    setenv("ORVANT_SECRET_KEY", key.c_str(), 1);
    shr::db::settings login = postgres_server::shared().new_database();
    const std::string encrypted = [&] {
        const script_program program = clerk(login);
        script_run run(program);
        return text_of(run, "encrypted_password");
    }();
    EXPECT_EQ(encrypted.find("secret word"), encrypted.npos);
    EXPECT_EQ(std::filesystem::status(key).permissions(),
              std::filesystem::perms::owner_read | std::filesystem::perms::owner_write);
    login.password = win::from_utf8(encrypted);
    const script_program program = clerk(login);
    EXPECT_EQ(script_run(program).call("log_in"), "string ok");
    setenv("ORVANT_SECRET_KEY", (key + "2").c_str(), 1);
    script_run somebody_else(program);
    EXPECT_EQ(somebody_else.call("log_in"), "string failed");
    EXPECT_NE(text_of(somebody_else, "reason").find("password"), std::string::npos)
        << text_of(somebody_else, "reason");
    unsetenv("ORVANT_SECRET_KEY");
}

TEST(Transactions, TheEndOfARunCommitsUnlessAnErrorHasEndedIt) {
    temporary_folder folder;
    const script_program program = clerk({(folder.path() / "shop.db").u16string()});
    for (bool stumbles : {false, true}) {
        script_run run(program);
        ASSERT_EQ(run.call("log_in"), "string ok");
        ASSERT_EQ(run.call("work"), "string ok");
        if (stumbles) run.call("stumble");
    }
    script_run run(program);
    run.call("log_in");
    EXPECT_EQ(run.call("count_rows"), "long 1");
}

// How many rows are in the database when a program has ended in one of these ways.
constexpr struct {
    bool hears_errors;  // the program has an event systemerror
    const char* way;
    int exit_code;
    std::string_view told;
    int kept;
} ends[] = {
    {false, "halt", 0, "", 1},                 // inserts, and halts
    {false, "nothing", 0, "", 1},              // inserts, and ends by itself
    {false, "share", 1, "Divide by zero", 0},  // a shared object inserts, then the program fails
    {false, "close", 1, "Divide by zero", 0},  // inserts, halts, and fails in its event "close"
    {false, "refuse", 1, " is lost: ", 0},     // inserts what the commit refuses
    {false, "stopped", 0, "", 0},              // ends while a shared object has inserted, and yields
    {false, "halted", 0, "", 0},               // a shared object inserts, and halts
    {false, "interrupted", 0, "", 0},          // inserts, and yields to a timer that halts
    {false, "above", 0, "", 0},                // inserts, and yields to a timer that inserts and halts
    {false, "restart", 0, "", 0},              // inserts, and yields to a timer that restarts it
    {false, "late", 0, "", 1},                 // yields to a timer that inserts and halts
    {false, "beside", 1, "broken off", 1},     // inserts, and yields to a timer whose script is broken off
    {true, "close", 0, "", 1},                 // inserts, halts, and fails in its event "close"
    {true, "caught", 0, "", 0},                // inserts, and fails
    {true, "posted", 0, "", 0},                // posts an event that inserts and fails
    {true, "timer", 0, "", 0},                 // a timer inserts, and fails
    {true, "half", 0, "", 0},                  // a shared object inserts, and fails
    {true, "half_caught", 0, "", 0},           // the same, and the program catches the error
    {true, "half_cut", 0, "", 0},              // the same, and then a timer halts
};

TEST(Transactions, ProgramsKeepWholeWorkAlone) {
    const temporary_folder databases;
    for (const shr::db::settings& login : {shr::db::settings{(databases.path() / "marks.db").u16string()},
                                           postgres_server::shared().new_quick_database()}) {
        const std::string lines = connection_lines(login);
        const script_program plain("transactions/runs", {{"@CONNECTION@", lines}, {"@SYSTEMERROR@", ""}}),
            hearing("transactions/runs",
                    {{"@CONNECTION@", lines}, {"@SYSTEMERROR@", "event systemerror\nend event"}});
        shr::db::connection db;
        ASSERT_TRUE(db.open(login));
        shr::db::statement statement(db);
        ASSERT_TRUE(
            statement.execute(u"create table marks (mark integer primary key, other integer "
                              u"references marks deferrable initially deferred)"));
        for (const auto& [hears_errors, way, exit_code, told, kept] : ends) {
            const temporary_folder folder;
            const std::filesystem::path former = std::filesystem::current_path();
            std::filesystem::current_path(folder.path());
            testing::internal::CaptureStdout();
            testing::internal::CaptureStderr();
            EXPECT_EQ(FN_RunProgram((hears_errors ? hearing : plain).library().c_str(), 1, &way), exit_code)
                << way;
            const std::string errors = testing::internal::GetCapturedStderr();
            testing::internal::GetCapturedStdout();
            std::filesystem::current_path(former);
            EXPECT_TRUE(told.empty() ? errors.empty() : errors.find(told) != errors.npos) << way << errors;
            const shr::db::outcome left = statement.execute(u"delete from marks");
            EXPECT_TRUE(left && left.rows == kept) << way << ' ' << left.rows;
        }
    }
}

// A query may call a function that writes. When the query fails in any way, nothing of that stays.
TEST(Transactions, KeepNothingOfAQueryWhoseRowIsRefused) {
    const shr::db::settings login = postgres_server::shared().new_database();
    script_program("transactions/booking.sra", {{"@CONNECTION@", connection_lines(login)}}).run();
}

TEST(Transactions, ABorrowedConnectionStaysOpen) {
    shr::db::connection lent;
    ASSERT_TRUE(lent.open({u":memory:"}));
    const script_program program = clerk({});
    script_run run(program);
    OB_OBJECT* object = nullptr;
    ASSERT_TRUE(rt_create_obinst(run.session(), u"transaction", &object));
    rtdb_set_transaction(run.session(), object, &lent, 1);
    EXPECT_TRUE(rtdb_transaction_resolve(run.session(), object, 1));
    rtdb_stop(run.session(), object);
    EXPECT_FALSE(rtdb_transaction_resolve(run.session(), object, 1));
    EXPECT_TRUE(shr::db::statement(lent).execute(u"select 1"));
    ob_destroy_obinst(run.session(), object);
}

TEST(Transactions, ReportAServerThatDiesAndConnectAnew) {
    postgres_server server;
    const script_program program = clerk(server.new_database());
    script_run run(program);
    ASSERT_EQ(run.call("make_pool"), "integer 1");
    // When the loss has been told, nothing is left that `disconnect` could lose.
    for (const auto& [ending, then] : {std::pair{"save", "string ok"}, {"log_out", "string failed"}}) {
        ASSERT_EQ(run.call("log_in"), "string ok");
        ASSERT_EQ(run.call("work"), "string ok");
        server.kill();
        EXPECT_EQ(run.call(ending), "string failed");
        EXPECT_EQ(run.call("code"), "long -1");
        EXPECT_EQ(run.call("log_out"), then);
        EXPECT_EQ(run.call("log_in"), "string failed");
        server.start();
    }
    // The pool doesn't hand out a connection whose server has stopped while it was idle.
    EXPECT_EQ(run.call("log_in"), "string ok");
    EXPECT_EQ(run.call("log_out"), "string ok");
    server.kill();
    server.start();
    EXPECT_EQ(run.call("log_in"), "string ok");
    EXPECT_EQ(run.call("count_rows"), "long 0");
}

TEST(Transactions, APoolGivesAConnectionOnlyToItsOwnLogin) {
    const script_program program = clerk(postgres_server::shared().new_database());
    script_run run(program);
    ASSERT_EQ(run.call("make_pool"), "integer 1");
    auto visit = [&](const char* log_in) {
        EXPECT_EQ(run.call(log_in), "string ok");
        std::string who = text_of(run, "who");
        run.call("log_out");
        return who;
    };
    const std::string first = visit("log_in");
    EXPECT_EQ(visit("log_in"), first);
    EXPECT_EQ(run.call("log_in_wrongly"), "string failed");
    EXPECT_TRUE(visit("log_in").starts_with("tester ")) << "the failed login has given its place back";
    EXPECT_TRUE(visit("log_in_as_another").starts_with("admin "));
    EXPECT_TRUE(visit("log_in").starts_with("tester "));
}

TEST(TransactionThreads, ASessionWaitsForThePoolAndTimesOut) {
    const script_program program = clerk(postgres_server::shared().new_database(), 1);
    script_run run(program);
    ASSERT_EQ(run.call("make_pool"), "integer 1");
    // The second login gets the idle connection from the pool.
    for (const char* step : {"log_in", "log_out", "log_in"}) ASSERT_EQ(run.call(step), "string ok");
    const auto start = std::chrono::steady_clock::now();
    EXPECT_EQ(in_child(run.session(), {u"log_in", u"who"}).get(),
              "exhausted|Transaction not connected. Transaction Pool limit exceeded|");
    EXPECT_GE(std::chrono::steady_clock::now() - start, 1s);
}

TEST(TransactionThreads, WaitingSessionsGetTheConnectionInTurn) {
    const script_program program = clerk(postgres_server::shared().new_database(), 300);
    script_run run(program);
    ASSERT_EQ(run.call("make_pool"), "integer 1");
    ASSERT_EQ(run.call("log_in"), "string ok");
    const std::string who = text_of(run, "who");
    // The first session returns its connection to the pool only by its end.
    std::future<std::string> children[] = {in_child(run.session(), {u"log_in", u"who", u"work"}),
                                           in_child(run.session(), {u"log_in", u"who", u"work", u"log_out"})};
    EXPECT_EQ(children[0].wait_for(100ms), std::future_status::timeout);
    run.call("log_out");
    for (auto& each : children) EXPECT_TRUE(each.get().starts_with("ok|" + who + "|ok|"));
    run.call("log_in");
    EXPECT_EQ(run.call("count_rows"), "long 2");
}

TEST(TransactionThreads, TheEndOfThePoolsOwnerLeavesAConnectionInUseAlone) {
    const script_program program = clerk(postgres_server::shared().new_database());
    script_run run(program);
    ASSERT_EQ(run.call("make_pool"), "integer 1");
    auto owner_ends = [&] { rtdb_free_all_transactions(run.session()); };
    EXPECT_EQ(in_child(run.session(), {u"log_in", u"work", u"log_out"}, owner_ends).get(), "ok|ok|ok|");
    EXPECT_EQ(run.call("make_pool"), "integer -1");
}

TEST(Transactions, OfHostedComponentsEndTogether) {
    const script_program first = clerk(postgres_server::shared().new_database()),
                         second = clerk(postgres_server::shared().new_database());
    script_run one(first), other(second);
    COB_THIS* const sessions[] = {one.session(), other.session()};
    for (script_run* const each : {&one, &other}) {
        server_host::of_hosted(each->session()) = {server_host::kind::transaction_server, true};
        EXPECT_EQ(each->call("commits_by_itself"), "string true") << "nothing is connected yet";
        EXPECT_EQ(each->call("log_in"), "string ok");
        EXPECT_EQ(each->call("commits_by_itself"), "string false");
        EXPECT_EQ(each->call("stop"), "string 105");
        EXPECT_EQ(each->call("work"), "string ok");
    }
    EXPECT_EQ(sql::end_together(sessions, true), sql::common_end::committed);
    EXPECT_EQ(one.call("work_wrongly"), "string ok");
    EXPECT_EQ(other.call("work"), "string ok");
    EXPECT_EQ(sql::end_together(sessions, true), sql::common_end::rolled_back);
    EXPECT_EQ(one.call("count_rows"), "long 1");
    EXPECT_EQ(other.call("count_rows"), "long 1");
}

// When a save reports no error, the tables must hold what the Gridlets show, whatever has failed before.
void save_by_gridlets(const shr::db::settings& login, const char16_t* key) {
    std::minstd_rand random(5);
    shr::db::connection db;
    ASSERT_TRUE(db.open(login));
    for (int round = 0; round < 30 && !testing::Test::HasFailure(); ++round) {
        for (const std::u16string& sql : std::initializer_list<std::u16string>{
                 u"drop table if exists known", u"drop table if exists numbered",
                 u"create table known (id integer primary key, mark integer, tag integer)",
                 std::u16string(u"create table numbered (id ") + key +
                     u" primary key, mark integer, tag integer)"})
            ASSERT_TRUE(shr::db::statement(db).execute(sql));
        std::string steps = "nnn";
        for (int i = 0; i < 30; ++i)
            steps += random() % 6 ? std::string(1, "nnmduuuuucxxwwbkpvfaasrtg       "[random() % 32])
                                  : std::array{"(nu)",   "(nux)", "(mu)", "(duc)", "(wux)",
                                               "(kdux)", "(uax)", "(Ux)", "(s)"}[random() % 9];
        const script_program program("transactions/saving", {{"@CONNECTION@", connection_lines(login)},
                                                             {"@STEPS@", steps},
                                                             {"@GENERATED@", round % 2 ? "" : " generated"}});
        script_run run(program);
        ASSERT_EQ(run.call("begin"), "long 1");
        ob_run_dispatch_loop(run.session(), 1, 1);
        const std::string answer = text_of(run, "seen_and_saved");
        const std::size_t middle = answer.find(" = ");
        ASSERT_NE(middle, answer.npos) << steps << ": " << answer;
        EXPECT_EQ(answer.substr(0, middle), answer.substr(middle + 3)) << steps;
        // A row that waits for its commit keeps its generated key while another event fails.
        if (round) continue;
        EXPECT_EQ(run.call("keeps_key"), "boolean true");
    }
}

TEST(Transactions, SaveWhatPeopleSeeInGridlets) {
    const temporary_folder folder;
    save_by_gridlets({(folder.path() / "saved.db").u16string()}, u"integer");
    save_by_gridlets(postgres_server::shared().new_quick_database(), u"serial");
}

}  // namespace

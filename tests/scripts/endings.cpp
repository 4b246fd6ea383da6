// What a database holds after transactions have ended in many ways, in each kind of host. A model counts the
// expected rows.
#include <map>
#include <random>

#include "../postgres.h"
#include "appserver/server.h"
#include "engine/routineexec.h"
#include "memoryorb.h"
#include "objmgr/dispatch.h"
#include "objmgr/processmanager.h"
#include "program.h"
#include "script.h"
#include "servedclass.h"
#include "sql/transactions.h"
#include "win/utf8.h"

namespace {

// The commit refuses a row in `promises` whose number is not in `keys`.
bool make_tables(shr::db::connection& db) {
    shr::db::statement making(db);
    return making.execute(u"create table marks (mark integer)") &&
           making.execute(u"create table keys (number integer primary key)") &&
           making.execute(
               u"create table promises (number integer references keys deferrable initially "
               u"deferred)");
}

int count_marks(shr::db::connection& db) {
    shr::db::statement counting(db);
    shr::db::value count{shr::db::type::int64};
    EXPECT_TRUE(counting.execute(u"select count(*) from marks") && counting.fetch({&count, 1}));
    return static_cast<int>(count.integer);
}

constexpr std::string_view told_loss = "What the program has done in a database is lost: ";

// Predicts the effect of the steps, which are letters in tests/data/transactions/endings/ledger.sru.
struct model {
    const std::string host;
    const bool is_served = host == "served", is_joint = host == "joint" || is_served,
               is_component = host == "component" || is_joint;
    int kept = 0, open = 0, open_before = 0, lost = 0;
    bool may_commit = true, is_done = false, is_doomed = false;

    void work(const std::string& steps) {
        auto how = ended::well;
        open_before = open;
        for (const char step : steps)
            if (how = take(step); how != ended::well) break;
        // An exception that a CORBA component throws on purpose is a normal answer, and no failure.
        const bool answers = how == ended::by_throw && is_component && !is_served;
        const bool has_failed = (how != ended::well && !answers) || steps.find('q') != steps.npos;
        if (is_joint) {
            is_doomed = is_doomed || has_failed || (is_done && !may_commit);
        } else if (is_component) {
            if (has_failed) open = 0;
            if (is_done) end(may_commit);
            if (is_done) may_commit = true, is_done = false;
        } else if (has_failed && host != "script" && !open_before) {
            open = 0;  // rolled back, as no script can go on with it
        }
    }
    void end(bool commits) {
        if (commits) kept += open;
        open = open_before = 0;
    }
    void end_joint_work() {
        end(may_commit && !is_doomed);
        may_commit = true;
        is_done = is_doomed = false;
    }

  private:
    enum class ended { well, by_error, by_throw };

    ended take(char step) {
        if (step == 'm' || step == 'p') ++open;
        if (step == 'W') ++(is_joint ? open : kept);
        if (std::string_view("fFNWxmp").find(step) != std::string_view::npos) return ended::by_error;
        if (step == 'n') return ended::by_throw;
        if (step == 'i' || step == 'u') ++open;
        if (is_joint && (step == 'e' || step == 'u' || step == 'w')) is_doomed = true;
        if ((step == 'c' || step == 'e' || step == 'u' || step == 'z') && !is_joint) end(true);
        if (step == 'u') ++open;
        if (step == 'r') end(false), is_doomed = is_joint;
        // After a vote against the commit, rows of a transaction object that ends by itself are lost, too.
        if (step == 'd' || (step == 'l' && (is_joint || may_commit))) ++(is_joint ? open : kept);
        if (step == 'k') lost += may_commit;
        if (std::string_view("SAED").find(step) == std::string_view::npos) return ended::well;
        may_commit = step == 'S' || step == 'E';
        is_done = step == 'S' || step == 'A';
        return ended::well;
    }
};

void call(script_run& run, const char16_t* routine, const std::string& text = "") {
    value_record argument{0, value_word::heap, type_string};
    argument.set_pointer(ob_dup_string(run.session(), win::from_utf8(text).c_str()));
    const rt_call_target target{0, run.object(), target_object, 0};
    const std::uint32_t ran = rtRoutineExecByName(run.session(), routine, &target, &argument, 1, 0, 0);
    EXPECT_EQ(ran, routine_ran) << text;
    rtReturnValFree(run.session());
    ob_run_dispatch_loop(run.session(), 1, 1);  // runs what was posted
}

// Runs a program that has a ledger in each kind of host.
class ledger_program {
  public:
    explicit ledger_program(const shr::db::settings& login)
        : program_("transactions/endings", {{"@CONNECTION@", connection_lines(login)},
                                            {"@OWN@", connection_lines(login, "own")},
                                            {"@CLASS@", win::to_utf8(served_class::id)},
                                            {"@NAME@", "endings" + std::to_string(getpid())}}),
          ledger_(u"ledger", program_.library()) {}

    template <typename Work>
    void run(const Work& work) {
        memory_orb adapter;
        orb::use_adapter(&adapter);
        script_run run(program_);
        ASSERT_TRUE(run && ob_register_session_with_process(run.session()));
        auto served = appserver::serve(run.session(), {.application = "books", .orb = {}, .properties = {}});
        work(run);
        served = nullptr;
        EXPECT_TRUE(objmgr::leave_process(run.session()));
        orb::use_adapter(nullptr);
    }

  private:
    const script_program program_;
    const served_class ledger_;
};

// The rules of transactions: how many rows are in a database after a program has run these events, or another
// session, another program or a component has served these calls. Each ";" ends an event or call.
constexpr struct {
    std::string_view events;
    int of_events, of_calls, of_components;
} rules[] = {
    {"insert", 1, 1, 1},
    {"insert; rollback", 0, 0, 0},
    {"insert, refused statement", 1, 1, 1},
    {"insert, caught error", 1, 1, 1},
    {"insert, error", 0, 0, 0},
    {"select; insert, error", 0, 0, 0},
    {"insert, commit, insert, error", 1, 1, 1},
    {"insert; error", 1, 1, 0},
    {"insert; insert, error", 2, 2, 0},
    {"insert; insert, error; rollback", 0, 0, 0},
    {"constructor that inserts and fails", 0, 0, 0},
    {"Yield to an event that inserts and fails", 0, 0, 0},
    {"insert by a local transaction", 1, 1, 1},
    {"insert by a local transaction before an error", 0, 0, 0},
    {"insert by a local transaction before an error and finally destroy", 0, 0, 0},
    {"insert by a local transaction before an error and finally set to null", 0, 0, 0},
    {"insert by a local transaction before an error and finally disconnect", 1, 1, 1},
};

// The letters for these steps in tests/data/transactions/endings/ledger.sru.
const std::map<std::string_view, char> steps_of_rules = {
    {"insert", 'i'},
    {"commit", 'c'},
    {"rollback", 'r'},
    {"select", 's'},
    {"error", 'x'},
    {"refused statement", 'w'},
    {"caught error", 'y'},
    {"constructor that inserts and fails", 'm'},
    {"Yield to an event that inserts and fails", 'p'},
    {"insert by a local transaction", 'l'},
    {"insert by a local transaction before an error", 'f'},
    {"insert by a local transaction before an error and finally destroy", 'F'},
    {"insert by a local transaction before an error and finally set to null", 'N'},
    {"insert by a local transaction before an error and finally disconnect", 'W'},
};

TEST(RulesOfTransactions, TellWhatDatabasesHold) {
    const temporary_folder folder;
    shr::db::settings unknown{(folder.path() / "unknown.db").u16string()};
    unknown.parameters = u"StandardODBC=1";
    for (const shr::db::settings& login : {shr::db::settings{(folder.path() / "marks.db").u16string()},
                                           postgres_server::shared().new_quick_database(), unknown}) {
        shr::db::connection db;
        ASSERT_TRUE(db.open(login) && make_tables(db));
        ledger_program program(login);
        for (const std::string host : {"event", "shared", "connection", "component"})
            for (const auto& each : rules) {
                program.run([&](script_run& run) {
                    call(run, u"begin", host);
                    std::string steps;
                    for (std::string_view rest = each.events; !rest.empty();) {
                        const std::size_t end = std::min(rest.find_first_of(",;"), rest.size());
                        steps += steps_of_rules.at(rest.substr(0, end));
                        if (end == rest.size() || rest[end] == ';')
                            call(run, u"work", std::exchange(steps, {}));
                        rest.remove_prefix(std::min(end + 2, rest.size()));
                    }
                    call(run, u"finish");
                });
                EXPECT_EQ(count_marks(db), host == "event"       ? each.of_events
                                           : host == "component" ? each.of_components
                                                                 : each.of_calls)
                    << win::to_utf8(login.source) << ' ' << host << ": " << each.events;
                ASSERT_TRUE(shr::db::statement(db).execute(u"delete from marks"));
            }
    }
}

class Endings : public testing::TestWithParam<const char*> {
  protected:
    // Returns how many rows are committed.
    int work_at_random(script_run& run) {
        const std::string host = GetParam();
        model expected{host};
        std::string letters = "iiiicrldtfFNWxnmeuzswy";
        if (expected.is_component) letters += expected.is_served ? "iiiiccddllzztt" : "SAEDSAED";
        if (host == "connection") letters += 'q';
        if (host != "posted") letters += 'p';  // the test would take the Yield for the end
        if (!expected.is_joint) letters += 'k';
        std::minstd_rand random(7);
        std::string told;
        testing::internal::CaptureStderr();
        call(run, u"begin", host);
        for (int i = 0; i < 90 && !HasFailure(); ++i) {
            std::string steps;
            for (std::size_t count = 1 + random() % 4; count; --count)
                steps += letters[random() % letters.size()];
            const bool begins = expected.is_joint && i % 3 == 0, ends = expected.is_joint && i % 3 == 2;
            if (begins) call(run, u"begin_joint_work");
            call(run, u"work", steps);
            expected.work(steps);
            if (ends) call(run, u"end_joint_work");
            if (ends) expected.end_joint_work();
            told += ' ' + steps + (ends ? "." : "");
            EXPECT_EQ(count_marks(db_), expected.kept) << host << told;
        }
        call(run, u"work", "r");
        call(run, u"finish");
        int losses = 0;
        const std::string errors = testing::internal::GetCapturedStderr();
        for (std::size_t at = 0; (at = errors.find(told_loss, at)) != errors.npos; ++at) ++losses;
        EXPECT_EQ(losses, expected.lost) << host << told;
        return expected.kept;
    }

    const shr::db::settings login_ = postgres_server::shared().new_quick_database();
    shr::db::connection db_;
};
INSTANTIATE_TEST_SUITE_P(Hosts, Endings,
                         testing::Values("script", "event", "shared", "posted", "connection", "component",
                                         "joint", "served"),
                         [](auto& it) { return std::string(it.param); });

TEST_P(Endings, KeepWholeWorkAlone) {
    ASSERT_TRUE(db_.open(login_) && make_tables(db_));
    int kept = 0;
    ledger_program(login_).run([&](script_run& run) { kept = work_at_random(run); });
    EXPECT_EQ(count_marks(db_), kept);
}

// No statement can report these refused commits, so standard error and the exit code do.
TEST(RefusedCommits, AreToldHoweverTheirObjectsEnd) {
    const temporary_folder folder;
    for (const shr::db::settings& login : {shr::db::settings{(folder.path() / "shop.db").u16string()},
                                           postgres_server::shared().new_quick_database()}) {
        shr::db::connection db;
        ASSERT_TRUE(db.open(login) && make_tables(db));
        const script_program program("transactions/refused", {{"@OWN@", connection_lines(login, "own")}});
        for (const char* way : {"local", "ring", "destroy", "replaced", "global", "sqlca", "guest", "shared",
                                "shared_end", "disconnect"}) {
            const bool is_told = way != std::string_view("disconnect");
            testing::internal::CaptureStderr();
            EXPECT_EQ(FN_RunProgram(program.library().c_str(), 1, &way), is_told) << way;
            EXPECT_EQ(testing::internal::GetCapturedStderr().starts_with(told_loss), is_told) << way;
            EXPECT_EQ(count_marks(db), 0) << way;
        }
    }
}

}  // namespace

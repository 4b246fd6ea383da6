// A program that works in one transaction over many events, some of which fail, also while others wait,
// beside a model that knows whose each row is.
#include <random>
#include <set>

#include "gui/user.h"
#include "postgres.h"
#include "run.h"
#include "scripts/postedwork.h"

namespace {

// Takes the letters that tests/data/transactions/events/events.sra knows.
class model {
  public:
    model(bool has_system_error, bool has_savepoints)
        : has_system_error_(has_system_error), has_savepoints_(has_savepoints) {}

    void run_event(std::string_view steps) {
        if (how_ends(steps) == ended::by_error) tell_error();
    }
    std::string rows() const {
        if (is_lost_) return "lost";
        std::string all;
        for (const int row : kept_) all += ' ' + std::to_string(row);
        for (const entry& each : open_)
            if (each.row) all += ' ' + std::to_string(each.row);
        return all;
    }
    bool is_over() const { return is_over_; }
    void end_program() {
        if (!is_over_) commit();
        open_.clear();
        is_lost_ = false;
    }

  private:
    enum class ended { well, by_error, broken_off };
    struct entry {
        int event, row;  // 0 for a savepoint
    };

    ended how_ends(std::string_view steps) {
        const int event = ++events_;
        running_.push_back(event);
        ended how = ended::well;
        while (!steps.empty() && how == ended::well && !is_over_) {
            const char step = steps[0];
            const std::size_t length =
                std::string_view("(<[").find(step) == steps.npos ? 1 : length_of(steps);
            how = length == 1 ? take(step, event) : wait(step, steps.substr(1, length - 2));
            steps.remove_prefix(length);
        }
        if (how != ended::well && !is_over_) take_back(event);
        running_.pop_back();
        return how;
    }
    static std::size_t length_of(std::string_view steps) {
        std::size_t length = 0;
        int depth = 0;
        do {
            depth += std::string_view("(<[").find(steps[length]) != steps.npos;
            depth -= std::string_view(")>]").find(steps[length]) != steps.npos;
            ++length;
        } while (depth);
        return length;
    }
    ended wait(char kind, std::string_view steps) {
        if (how_ends(steps) != ended::by_error || kind == '<') return ended::well;
        if (kind == '(') return ended::by_error;
        tell_error();
        return ended::well;
    }
    ended take(char step, int event) {
        const auto last_savepoint = [&] {
            return std::find_if(open_.rbegin(), open_.rend(), [](const entry& each) { return !each.row; });
        };
        switch (step) {
            case 'i':
            case 'q':
            case 'u': insert(event); break;
            case 's':
                if (!is_lost_) open_.push_back({event, 0});
                break;
            case 'k':
                if (last_savepoint() != open_.rend()) open_.erase(last_savepoint().base(), open_.end());
                break;
            case 'c': commit(); break;
            case 'e':
                if (!is_lost_) commit();
                break;
            case 'r':
                open_.clear();
                is_lost_ = false;
                break;
            case 'x': return ended::by_error;
            case 'b': return ended::broken_off;
        }
        return ended::well;
    }
    void insert(int event) {
        ++row_;
        if (!is_lost_) open_.push_back({event, row_});
    }
    void commit() {
        for (const entry& each : open_)
            if (each.row) kept_.push_back(each.row);
        open_.clear();
        // Who has lost rows and waits has to be told, too.
        is_lost_ = is_lost_ && std::ranges::any_of(running_, [this](int each) {
                       return each != running_.back() && losers_.contains(each);
                   });
    }
    // What others have done in the meantime can't stay without it, which nobody may overlook.
    void take_back(int event) {
        auto first = std::ranges::find(open_, event, &entry::event);
        if (first != open_.end() && !has_savepoints_) first = open_.begin();
        if (!is_lost_) losers_.clear();
        is_lost_ |= std::any_of(first, open_.end(),
                                [=](const entry& each) { return each.row && each.event != event; });
        for (const entry& each : open_)
            if (is_lost_ && each.row) losers_.insert(each.event);
        open_.erase(is_lost_ ? open_.begin() : first, open_.end());
    }
    // Its script inserts a row.
    void tell_error() {
        if (has_system_error_) return insert(++events_);
        is_over_ = true;
        open_.clear();
        is_lost_ = false;
    }

    const bool has_system_error_, has_savepoints_;
    int events_ = 0, row_ = 0;
    std::vector<int> kept_, running_;
    std::set<int> losers_;
    std::vector<entry> open_;
    bool is_lost_ = false, is_over_ = false;
};

std::string random_steps(std::minstd_rand& random, std::string_view letters, int depth = 0) {
    std::string steps;
    for (std::size_t count = 1 + random() % 4; count; --count) {
        const std::string_view around = std::array{"()", "<>", "[]"}[random() % 3];
        if (depth < 3 && random() % 4 == 0)
            steps += around[0] + random_steps(random, letters, depth + 1) + around[1];
        else
            steps += letters[random() % letters.size()];
    }
    return steps;
}

// Gives what has happened.
std::string work_at_random(script_run& run, model& expected, std::minstd_rand& random, bool has_savepoints) {
    const std::string_view letters = has_savepoints ? "iiiiiqquskcerxxb" : "iiiiiicrxxb";
    std::string told;
    call(run, u"log_in");
    // Cursors of the waiting script go with its transaction.
    EXPECT_EQ(run.call("two_rows"), has_savepoints ? "string 101 102" : "string 101 0");
    for (int i = 0; i < 60 && !expected.is_over() && !testing::Test::HasFailure(); ++i) {
        const std::string steps = random_steps(random, letters);
        told += ' ' + steps;
        call(run, u"begin", steps);
        expected.run_event(steps);
        const bool looks = !expected.is_over() && random() % 2;
        EXPECT_EQ(looks ? run.call("rows") : "string " + expected.rows(), "string " + expected.rows())
            << told;
    }
    return told;
}

void work_over_events(const shr::db::settings& login, bool has_system_error) {
    const bool is_postgres = login.source == u"PostgreSQL";
    const script_program program(
        "transactions/events",
        {{"@CONNECTION@", connection_lines(login)},
         {"@FORUPDATE@", is_postgres ? "for update" : ""},
         {"@ADDROW@", is_postgres ? "select added(:row) into :zero;" : "insert into marks values (:row);"},
         {"@SYSTEMERROR@",
          has_system_error ? "event systemerror\nrow++\ninsert into marks values (:row);\nend event" : ""}});
    const bool has_savepoints = login.parameters.empty();
    std::minstd_rand random(1);
    for (int round = 0; round < (has_system_error ? 4 : 12) && !testing::Test::HasFailure(); ++round) {
        shr::db::connection db;
        ASSERT_TRUE(db.open(login));
        shr::db::statement statement(db);
        ASSERT_TRUE(statement.execute(u"drop table if exists marks") &&
                    statement.execute(u"create table marks (mark integer primary key)"));
        ASSERT_TRUE(!is_postgres ||
                    statement.execute(u"create or replace function added(integer) returns integer language "
                                      u"sql as 'insert into marks values ($1) returning mark'"));
        model expected(has_system_error, has_savepoints);
        std::string told;
        {
            script_run run(program);
            ASSERT_TRUE(run);
            told = work_at_random(run, expected, random, has_savepoints);
        }
        expected.end_program();
        std::string rows;
        shr::db::value mark{shr::db::type::text};
        EXPECT_TRUE(statement.execute(u"select mark from marks order by mark"));
        while (statement.fetch({&mark, 1})) rows += ' ' + win::to_utf8(mark.text);
        EXPECT_EQ(rows, expected.rows()) << told;
    }
}

TEST(TransactionsOverEvents, KeepWholeEventsAloneInSQLite) {
    const temporary_folder folder;
    for (const bool has_system_error : {true, false})
        work_over_events({(folder.path() / "marks.db").u16string()}, has_system_error);
}

// There everything goes, and the program is told.
TEST(TransactionsOverEvents, LoseNothingSilentlyInOtherDatabases) {
    const temporary_folder folder;
    shr::db::settings login{(folder.path() / "marks.db").u16string()};
    login.parameters = u"StandardODBC=1";
    work_over_events(login, true);
}

TEST(TransactionsOverEvents, KeepWholeEventsAloneInPostgreSQL) {
    const shr::db::settings login = postgres_server::shared().new_database();
    for (const bool has_system_error : {true, false}) work_over_events(login, has_system_error);
}

}  // namespace

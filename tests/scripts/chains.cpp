// What stays in the databases of several sessions that call each other and back, when errors are caught at
// any level or at none, beside a model that knows whose each row is. When the program hears of an error, the
// Gridlets of all of them know already what they have lost.
#include <unistd.h>

#include <random>
#include <set>

#include "../postgres.h"
#include "objmgr/processmanager.h"
#include "postedwork.h"

namespace {

std::string_view inner_part(std::string_view steps) {
    std::size_t length = 0;
    for (int depth = 1; depth; ++length) {
        depth += std::string_view("(<[").find(steps[length]) != steps.npos;
        depth -= std::string_view(")>]").find(steps[length]) != steps.npos;
    }
    return steps.substr(0, length - 1);
}

// Takes the letters that tests/data/transactions/chains/ledger.sru knows.
class model {
  public:
    explicit model(bool has_savepoints) : has_savepoints_(has_savepoints) {}

    void work(std::string_view steps) {
        if (run_event('m', steps)) return;
        seen.clear();
        for (const ledger& each : ledgers_)
            seen += (seen.empty() ? "" : " ") + std::to_string(each.unsaved.size());
    }
    std::string rows() const {
        std::string all;
        for (const char name : names) {
            const ledger& each = of(name);
            all += std::string(" ") + name;
            if (each.is_lost) {
                all += " lost";
                continue;
            }
            for (const int row : saved(names.find(name))) all += ' ' + std::to_string(row);
        }
        return all;
    }

    // The program ends, and an event fails behind that.
    void finish() { end_event(of('b'), insert_by_event(), false); }
    // What stays then.
    std::set<int> saved(std::size_t ledger_number) const {
        const ledger& in = ledgers_[ledger_number];
        std::set<int> rows(in.kept.begin(), in.kept.end());
        for (const entry& row : in.open) rows.insert(row.number);
        return rows;
    }

    std::string seen;  // how many rows the Gridlets have to write again, after the last error

  private:
    static constexpr std::string_view names = "mabf";

    struct entry {
        int event, number;
        bool is_of_store = false;
    };
    // What a call has left open for the event that it came from. After a failure others don't build on it.
    struct left {
        int event, caller, told;
        bool is_whole, goes_on = false;
    };
    struct ledger {
        std::vector<int> kept, unsaved;
        std::vector<entry> open;
        std::vector<left> lefts;
        int row = 0, running = 0;
        bool is_lost = false;
    };

    ledger& of(char name) { return ledgers_[names.find(name)]; }
    const ledger& of(char name) const { return ledgers_[names.find(name)]; }

    // Each gives whether no error is left. The caller is the event that all calls come from.
    bool run(char where, std::string_view steps, int event, int caller) {
        while (!steps.empty()) {
            const char step = steps[0];
            if (step == 'w') {
                const int failing = insert_by_event();
                // What the Gridlet has written before lies behind it.
                const bool comes_late = !of('a').unsaved.empty();
                if (!comes_late) end_event(of('b'), failing, false);
                (void)call(where, 'a', "g", event, caller);
                if (comes_late) end_event(of('b'), failing, false);
                steps.remove_prefix(1);
                continue;
            }
            if (names.find(step) == names.npos) {
                if (!take(of(where), step, event, caller)) return false;
                steps.remove_prefix(1);
                continue;
            }
            const std::string_view inner = inner_part(steps.substr(2));
            const bool is_well =
                steps[1] == '[' ? run_event(step, inner) : call(where, step, inner, event, caller);
            if (!is_well && steps[1] == '(') return false;
            steps.remove_prefix(inner.size() + 3);
        }
        return true;
    }
    bool take(ledger& in, char step, int event, int caller) {
        if (step == 'x') return false;
        begin_statement(in, caller, step == 'c');
        if (step == 'i') {
            ++in.row;
            if (!in.is_lost) in.open.push_back({event, in.row});
            return true;
        }
        if (step == 'g') {
            in.unsaved.push_back(++in.row);
            if (in.is_lost) return true;
            for (const int row : std::exchange(in.unsaved, {})) in.open.push_back({event, row, true});
            return true;
        }
        for (const entry& each : in.open)
            if (step == 'c')
                in.kept.push_back(each.number);
            else if (each.is_of_store)
                in.unsaved.push_back(each.number);
        in.open.clear();
        in.is_lost = false;
        return true;
    }

    bool call(char from, char to, std::string_view steps, int event, int caller) {
        ledger& called = of(to);
        if (from == 'f' || to == 'f') return call_program(to, steps);
        if (called.running) return run(to, steps, called.running, caller);
        const int own = called.running = ++events_;
        const bool is_well = run(to, steps, own, caller);
        called.running = 0;
        pass_on(own, event, is_well);
        leave_work(called, own, caller, event, is_well);
        return is_well;
    }
    // Of the second ledger, in the first.
    int insert_by_event() {
        const int own = ++events_;
        (void)call('b', 'a', "i", own, own);
        return own;
    }
    void pass_on(int from, int to, bool is_well) {
        for (ledger& each : ledgers_)
            for (left& one : each.lefts) {
                if (one.told != from) continue;
                one.told = to;
                one.is_whole |= is_well;
            }
    }
    void leave_work(ledger& called, int own, int caller, int told, bool is_well) {
        if (std::ranges::find(called.open, own, &entry::event) == called.open.end()) return;
        const auto earlier =
            std::ranges::find(called.lefts.rbegin(), called.lefts.rend(), caller, &left::caller);
        if (earlier == called.lefts.rend() || (earlier->is_whole && !is_well)) {
            called.lefts.push_back({own, caller, told, is_well});
        } else {
            join(called, own, earlier->event);
            earlier->goes_on |= is_well;
        }
    }
    // Nobody there can take up the rest.
    bool call_program(char to, std::string_view steps) {
        ledger& called = of(to);
        const int waiting = called.running;
        const int own = called.running = ++events_;
        const bool is_well = run(to, steps, own, own);
        if (waiting && is_well) pass_on(own, waiting, true);
        end_event(called, own, is_well);
        if (waiting) join(called, own, waiting);
        called.running = waiting;
        return is_well;
    }
    bool run_event(char where, std::string_view steps) {
        ledger& in = of(where);
        const int own = in.running = ++events_;
        const bool is_well = run(where, steps, own, own);
        end_event(in, own, is_well);
        in.running = 0;
        return is_well;
    }

    void end_event(ledger& in, int event, bool is_well) {
        for (ledger& each : ledgers_)
            for (std::size_t i = each.lefts.size(); i-- > 0;) {
                const left one = each.lefts[i];
                if (one.told != event) continue;
                if (!is_well && !(one.is_whole && takes_others_along(each, one.event)))
                    take_back(each, one.event);
                each.lefts.erase(each.lefts.begin() + static_cast<std::ptrdiff_t>(i));
            }
        if (is_well || std::ranges::find(in.open, event, &entry::event) == in.open.end()) return;
        begin_statement(in, event);
        take_back(in, event);
    }
    static void join(ledger& in, int event, int to) {
        for (entry& each : in.open)
            if (each.event == event) each.event = to;
    }
    // Others don't build upon a half.
    void begin_statement(ledger& in, int caller, bool commits = false) {
        std::erase_if(in.lefts, [&](const left& each) {
            if (std::ranges::find(in.open, each.event, &entry::event) == in.open.end()) return true;
            if (each.is_whole || each.caller == caller || each.goes_on) return false;
            if (takes_others_along(in, each.event) && !commits) return false;
            take_back(in, each.event);
            return true;
        });
    }
    std::vector<entry>::iterator first_of(ledger& in, int event) const {
        const auto first = std::ranges::find(in.open, event, &entry::event);
        return first == in.open.end() || has_savepoints_ ? first : in.open.begin();
    }
    bool takes_others_along(ledger& in, int event) const {
        return std::any_of(first_of(in, event), in.open.end(),
                           [=](const entry& each) { return each.event != event; });
    }
    void take_back(ledger& in, int event) {
        in.is_lost |= takes_others_along(in, event);
        const auto first = in.is_lost ? in.open.begin() : first_of(in, event);
        for (auto each = first; each != in.open.end(); ++each)
            if (each->is_of_store) in.unsaved.push_back(each->number);
        in.open.erase(first, in.open.end());
    }

    const bool has_savepoints_;
    int events_ = 0;
    ledger ledgers_[names.size()];
};

// Who waits can only be called back, and by those whom he waits for.
std::string random_steps(std::minstd_rand& random, char where, const std::string& waiting = "") {
    const std::string chain = waiting + where;
    const bool may_post = where == 'm' && chain.find_first_of("ab") == chain.npos;
    std::string steps;
    for (std::size_t count = 1 + random() % 4; count; --count) {
        const char to = "mabf"[random() % 4];
        const bool is_reached = to != where && (to != 'm' || chain[0] == 'm') &&
                                (to != 'f' || (where == 'm' && chain.find('f') == chain.npos)) &&
                                (where != 'f' || to == 'm');
        if (chain.size() > 3 || !is_reached || random() % 5 < 2) {
            steps += "iiiggcrxx"[random() % 9];
            continue;
        }
        const bool posts = may_post && to != 'f' && random() % 4 == 0;
        const std::string_view around = posts ? "[]" : random() % 2 ? "()" : "<>";
        steps += to;
        steps += around[0] + random_steps(random, to, posts ? "" : chain) + around[1];
    }
    return steps;
}

void work_in_chains(const script_program& program, model& expected, std::string& told) {
    script_run run(program);
    ASSERT_TRUE(run && ob_register_session_with_process(run.session()));
    call(run, u"begin");
    std::minstd_rand random(11);
    for (int i = 0; i < 200 && !testing::Test::HasFailure(); ++i) {
        const std::string steps = (i % 10 == 2 ? "w" : "") + random_steps(random, 'm');
        told += ' ' + steps;
        call(run, u"work", steps);
        expected.work(steps);
        const bool looks = random() % 2;
        EXPECT_EQ(run.call("seen_then"), "string " + expected.seen) << told;
        EXPECT_EQ(looks ? run.call("rows") : "string " + expected.rows(), "string " + expected.rows())
            << told;
    }
    call(run, u"finish");
    expected.finish();
    EXPECT_TRUE(objmgr::leave_process(run.session()));
}

std::set<int> marks_in(const shr::db::settings& login) {
    std::set<int> found;
    shr::db::connection db;
    EXPECT_TRUE(db.open(login));
    shr::db::statement query(db);
    shr::db::value mark{shr::db::type::int32};
    EXPECT_TRUE(query.execute(u"select mark from marks"));
    while (query.fetch({&mark, 1})) found.insert(static_cast<int>(mark.integer));
    return found;
}

void work_in_chains(const std::function<shr::db::settings()>& new_database, bool has_savepoints) {
    script_program::replacements lines{{"@NAME@", "chains" + std::to_string(getpid())}};
    std::vector<shr::db::settings> logins;
    for (const char* const each : {"@MAIN@", "@FIRST@", "@SECOND@", "@FAR@"}) {
        const shr::db::settings login = new_database();
        shr::db::connection db;
        ASSERT_TRUE(db.open(login));
        ASSERT_TRUE(shr::db::statement(db).execute(u"create table marks (mark integer primary key)"));
        lines[each] = connection_lines(login);
        logins.push_back(login);
    }
    const script_program program("transactions/chains", lines);
    model expected(has_savepoints);
    std::string told;
    work_in_chains(program, expected, told);
    for (std::size_t i = 0; i < logins.size(); ++i)
        EXPECT_EQ(marks_in(logins[i]), expected.saved(i)) << i << told;
}

TEST(ChainThreads, KeepNoHalfOfACallInSQLite) {
    const temporary_folder folder;
    int count = 0;
    const auto new_database = [&] {
        return shr::db::settings{(folder.path() / (std::to_string(++count) + ".db")).u16string()};
    };
    work_in_chains(new_database, true);
}

// There everything goes, and the next statement tells it.
TEST(ChainThreads, KeepNoHalfOfACallInOtherDatabases) {
    const temporary_folder folder;
    int count = 0;
    const auto new_database = [&] {
        shr::db::settings made{(folder.path() / (std::to_string(++count) + ".db")).u16string()};
        made.parameters = u"StandardODBC=1";
        return made;
    };
    work_in_chains(new_database, false);
}

TEST(ChainThreads, KeepNoHalfOfACallInPostgreSQL) {
    work_in_chains([] { return postgres_server::shared().new_database(); }, true);
}

}  // namespace

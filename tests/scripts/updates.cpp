// What scripts are told while a Gridlet updates its table, compared with the rows that are there afterwards.
#include <set>
#include <sstream>

#include "../postgres.h"
#include "script.h"

namespace {

// Finds out which rows must be there, from the steps that tests/data/transactions/updating reports. The head
// of that script explains the letters of events and steps. Rows that events insert during an update belong to
// that update.
class model {
  public:
    explicit model(bool autocommit) : autocommit_(autocommit) {}

    // The words are taken in the order they were told. One without a colon is an event. In a step,
    // the number behind the colon is the answer and digits before it are the row: "u5:1" is step
    // u, row 5, answer 1, while "c:0" gets row 0.
    void take(const std::string& told) {
        std::istringstream words(told);
        words.ignore(std::string("string").size());
        for (std::string word; words >> word;) {
            const std::size_t colon = word.find(':');
            if (colon == word.npos)
                enter(word[0]);
            else
                take(word[0], colon > 1 ? std::stoi(word.substr(1)) : 0, std::stoi(word.substr(colon + 1)));
        }
    }

    std::set<int> kept;
    std::set<int> of_gridlets;  // rows that the Gridlets must have written in the end

  private:
    void enter(char event) {
        if (event == 'S') is_over_ = false;
        // An update that has ended stays so until the next S. If a commit within event 1 ended it,
        // rows that a later event 2 inserts go to the transaction instead.
        if (event == '1' || event == '2') is_updating_ |= !is_over_;
        if (event == 'E') end_update(false);
        if (event == 'F') end_update(is_written_ = true);
    }
    void take(char step, int row, int answer) {
        if (step == 'i' && answer == 0) place().insert(row);
        if (step == 'u') {
            // Noted whatever the answer is, because write_the_rest must bring in the rows that
            // failed as well.
            of_gridlets.insert(row);
            if (answer == 1) place().insert(row);
        }
        if (step == 'U') {
            // An error after the last row was written undoes nothing.
            const bool is_done = answer == 1 || (answer == -2 && is_written_);
            of_gridlets.insert({row, row + 1});
            // Comes before the two rows are placed: during an update place() means within_, which
            // end_update clears.
            end_update(is_done);
            if (is_done) place().insert({row, row + 1});
            is_written_ = false;
        }
        if (step == 'r') end(false);
        if (std::string_view("ctd").find(step) != std::string_view::npos || (step == 'a' && !autocommit_))
            end(answer == 0);
        // Set after the condition above, which needs to know whether autocommit was off before
        // this step.
        autocommit_ |= step == 'a';
    }
    // Rows of an update wait in within_ even under autocommit, so that a failure can drop them
    // together. Outside an update, autocommit keeps a row at once, and otherwise it waits in open_
    // for a commit.
    std::set<int>& place() { return is_updating_ ? within_ : autocommit_ ? kept : open_; }
    void end_update(bool keeps) {
        // Must change before place() is asked below, or within_ would be merged into itself and
        // then cleared.
        is_updating_ = false;
        is_over_ = true;
        if (keeps) place().merge(within_);
        within_.clear();
    }
    // Ends a running update too, whose rows pass through open_ on their way to kept. A rollback
    // drops both sets but takes nothing out of kept.
    void end(bool keeps) {
        end_update(keeps);
        if (keeps) kept.merge(open_);
        open_.clear();
    }

    bool autocommit_, is_updating_ = false, is_over_ = false, is_written_ = false;
    std::set<int> open_, within_;
};

class Updates : public testing::TestWithParam<bool> {
  protected:
    void run(std::u16string_view sql) { ASSERT_TRUE(shr::db::statement(db_).execute(sql)); }
    // Leaves out row 1, which the test inserts itself and the model never hears of.
    std::set<int> marks() {
        std::set<int> found;
        shr::db::statement query(db_);
        shr::db::value mark{shr::db::type::int32};
        EXPECT_TRUE(query.execute(u"select mark from marks where mark > 1"));
        while (query.fetch({&mark, 1})) found.insert(static_cast<int>(mark.integer));
        return found;
    }

    // The order matters: login_ is built from folder_, and db_ is destroyed before both.
    const temporary_folder folder_;
    const shr::db::settings login_ = GetParam()
                                         ? postgres_server::shared().new_quick_database()
                                         : shr::db::settings{(folder_.path() / "marks.db").u16string()};
    shr::db::connection db_;
};
INSTANTIATE_TEST_SUITE_P(Databases, Updates, testing::Bool(),
                         [](auto& it) { return it.param ? "PostgreSQL" : "SQLite"; });

TEST_P(Updates, TellTheTruthAboutTheirTransaction) {
    std::vector<std::string> plans;
    for (const char* flags : {"", "b", "x", "bx", "a", "ax"})
        for (const char* event : {"S", "1", "2", "E", "F", "1i P", "2i P"})
            for (const char* steps :
                 {"i",   "c",  "r",  "d",  "t",   "a",   "u",    "ic",  "ir",   "id", "it", "ia", "uc",
                  "ici", "ci", "ri", "ur", "(i)", "(c)", "(ic)", "(u)", "i(c)", "x",  "ix", "ux"})
                plans.push_back(std::string(flags) + ' ' + event + steps);
    // Takes every eleventh plan, which leaves some of each kind.
    std::string all;
    std::vector<std::string> chosen;
    // The lists make 6 * 7 * 25 = 1050 plans, of which 96 are taken. Eleven has no factor in
    // common with these sizes, so the picks keep moving through flags, events and steps.
    for (std::size_t i = 0; i < plans.size(); i += 11) all += chosen.emplace_back(plans[i]) + '|';
    ASSERT_TRUE(db_.open(login_));
    run(u"create table marks (mark integer primary key)");
    const script_program program("transactions/updating",
                                 {{"@CONNECTION@", connection_lines(login_, "books")}, {"@PLANS@", all}});
    script_run scripts(program);
    for (const std::string& plan : chosen) {
        run(u"delete from marks");
        run(u"insert into marks values (1)");
        const std::string told = scripts.call("next_plan");
        // True for the flags "a" and "ax". Without flags, plan[0] is the blank.
        model expected(plan[0] == 'a');
        expected.take(told);
        EXPECT_EQ(marks(), expected.kept) << plan << ": " << told;
        // Whatever was lost, another update writes it.
        const std::string rest = scripts.call("write_the_rest");
        EXPECT_NE(rest.find(":1 c:0"), rest.npos) << plan << ": " << told << rest;
        expected.kept.merge(expected.of_gridlets);
        EXPECT_EQ(marks(), expected.kept) << plan << ": " << told << rest;
    }
}

}  // namespace

// What scripts are told while a Gridlet writes its rows, beside what the table holds afterwards.
#include <set>
#include <sstream>

#include "../postgres.h"
#include "engine/routineexec.h"
#include "script.h"

namespace {

std::string call(script_run& run, const char16_t* routine, const std::string& text) {
    value_record argument{0, value_word::heap, type_string};
    argument.set_pointer(ob_dup_string(run.session(), win::from_utf8(text).c_str()));
    const rt_call_target target{0, run.object(), target_object, 0};
    if (rtRoutineExecByName(run.session(), routine, &target, &argument, 1, 0, 0) != routine_ran) return "failed";
    const std::string answer = win::to_utf8(
        static_cast<char16_t*>(ot_get_valptr(run.session(), &rtReturnValGet(run.session())->value)));
    rtReturnValFree(run.session());
    return answer;
}

// The rows that have to be there, by what tests/data/transactions/updating was told. What events write while
// the rows are written belongs to the update.
class model {
  public:
    explicit model(bool autocommit) : autocommit_(autocommit) {}

    void take(const std::string& told) {
        std::istringstream words(told);
        for (std::string word; words >> word;) {
            const std::size_t colon = word.find(':');
            if (colon == word.npos)
                enter(word[0]);
            else
                take(word[0], colon > 1 ? std::stoi(word.substr(1)) : 0, std::stoi(word.substr(colon + 1)));
        }
    }

    std::set<int> kept, to_be_written;

  private:
    void enter(char event) {
        if (event == '1' || event == '2') is_updating_ |= !is_over_;
        if (event == 'E') end_update(false);
        if (event == 'F') end_update(true);
    }
    void take(char step, int row, int answer) {
        std::set<int>& taking = is_updating_ ? within_ : settled();
        if (step == 'i' && answer == 0) taking.insert(row);
        if (step == 'u') to_be_written.insert(row);
        if (step == 'u' && answer == 1) taking.insert(row);
        if (step == 'U') to_be_written.insert({row, row + 1});
        if (step == 'U') end_update(answer == 1);
        if (step == 'U' && answer == 1) settled().insert({row, row + 1});
        if (step == 'U') is_over_ = false;
        if (step == 'r') for (int each : open_) to_be_written.erase(each);
        if (step == 'r') for (int each : within_) to_be_written.erase(each);
        if (step == 'r') end(false);
        if (step == 'a' && autocommit_) return;
        if (std::string_view("ctda").find(step) != std::string_view::npos) end(answer == 0);
        autocommit_ |= step == 'a';
    }
    std::set<int>& settled() { return autocommit_ ? kept : open_; }
    void end_update(bool keeps) {
        if (keeps) settled().merge(within_);
        within_.clear();
        is_over_ = true;
        is_updating_ = false;
    }
    void end(bool keeps) {
        end_update(keeps);
        if (keeps) kept.merge(open_);
        open_.clear();
    }

    bool autocommit_, is_updating_ = false, is_over_ = false;
    std::set<int> open_, within_;
};

void compare(const shr::db::settings& login) {
    shr::db::connection db;
    ASSERT_TRUE(db.open(login));
    shr::db::statement statement(db);
    ASSERT_TRUE(statement.execute(u"create table marks (mark integer primary key)"));
    const script_program program("transactions/updating", {{"@CONNECTION@", connection_lines(login)}});
    script_run run(program);
    const auto marks=[&] {
                std::set<int> found;
                shr::db::value mark{shr::db::type::int32};
                EXPECT_TRUE(statement.execute(u"select mark from marks where mark > 1"));
                while (statement.fetch({&mark, 1})) found.insert(static_cast<int>(mark.integer));
                return found;
    };
    for (const char* flags : {"", "b", "x", "bx", "a", "ax"})
        for (const char* event : {"S", "1", "2", "E", "F"})
            for (const char* steps : {"i", "c", "r", "d", "t", "a", "u", "ic", "ir", "id", "it", "ia", "uc", "ici", "ci", "ri", "cic", "(i)",
                                      "(c)", "(ic)", "(u)", "i(c)", "i(i)", "x", "ix", "ux", "ur"}) {
                ASSERT_TRUE(statement.execute(u"delete from marks") &&
                            statement.execute(u"insert into marks values (1)"));
                const std::string plan = std::string(flags) + " " + event + steps,
                                  told = call(run, u"work", plan);
                model expected(flags[0] == 'a');
                expected.take(told);
                const auto print =[&](const std::set<int>& found, const std::set<int>& kept) {
                std::cout << (found == kept ? "ok   " : "BAD  ") << plan << " => " << told << " |";
                for (int each : found) std::cout << ' ' << each;
                std::cout << " | expected";
                for (int each : kept) std::cout << ' ' << each;
                std::cout << std::endl;
                };
                print(marks(), expected.kept);
                const std::string rest = call(run, u"write_the_rest", "");
                expected.kept.merge(expected.to_be_written);
                std::cout << "       " << rest;
                print(marks(), expected.kept);
            }
}

TEST(Updates, TellTheTruthAboutTheirTransaction) {
    const temporary_folder folder;
    compare({(folder.path() / "marks.db").u16string()});
    compare(postgres_server::shared().new_database());
}

}  // namespace

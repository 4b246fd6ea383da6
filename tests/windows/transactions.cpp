// What an event that fails takes back when the program goes on.
#include "gui/user.h"
#include "postgres.h"
#include "run.h"
#include "scripts/postedwork.h"

namespace {

TEST(TransactionsOverEvents, AreRolledBackByTheEventThatHasBegunThem) {
    // A failed event rolls back the transaction that it has begun, and leaves older ones open.
    const struct {
        std::vector<const char*> events;
        std::string_view kept;
    } cases[] = {{{"ix", "ic"}, " 2"}, {{"i", "ix", "c"}, " 1 2"}, {{"icix", "c"}, " 1"},
                 {{"[ix]ic"}, " 2"},   {{"i[ix]c"}, " 1 2"},       {{"i[x]x", "c"}, ""}};
    const temporary_folder folder;
    for (const shr::db::settings& login : {shr::db::settings{(folder.path() / "marks.db").u16string()},
                                           postgres_server::shared().new_database()}) {
        const script_program program("transactions/events", {{"@CONNECTION@", connection_lines(login)}});
        shr::db::connection db;
        ASSERT_TRUE(db.open(login));
        shr::db::statement statement(db);
        ASSERT_TRUE(statement.execute(u"create table marks (mark integer primary key)"));
        for (const auto& [events, kept] : cases) {
            ASSERT_TRUE(statement.execute(u"delete from marks"));
            script_run run(program);
            ASSERT_TRUE(run);
            call(run, u"log_in");
            for (const char* each : events) call(run, u"begin", each);
            std::string rows;
            shr::db::value mark{shr::db::type::text};
            EXPECT_TRUE(statement.execute(u"select mark from marks order by mark"));
            while (statement.fetch({&mark, 1})) rows += ' ' + win::to_utf8(mark.text);
            statement.close();
            EXPECT_EQ(rows, kept) << events[0];
        }
    }
}

}  // namespace

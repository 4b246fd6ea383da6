// Embedded SQL. The programs of data/embedded run against the databases that their folders name, with values as
// parameters and again as literals. Each descends from sql_test, one of the common entries.
#include "../postgres.h"
#include "script.h"

namespace {

namespace fs = std::filesystem;

enum class database { sqlite, postgresql };

script_program with_common_entries(const fs::path& source, database kind, bool binds) {
    temporary_folder temporary;
    fs::path folder = temporary.path() / source.stem();
    fs::copy(TEST_DATA "/embedded/common", folder);
    fs::copy(source, folder);
    bool is_postgresql = kind == database::postgresql;
    shr::db::settings login = is_postgresql ? postgres_server::shared().new_database() : shr::db::settings{u":memory:"};
    if (!binds) login.parameters = u"DisableBind=1";
    return script_program(folder, {{"@CONNECTION@", connection_lines(login)},
                                   {"@IS_POSTGRESQL@", is_postgresql ? "true" : "false"},
                                   {"@BINDS@", binds ? "true" : "false"}});
}

void register_folder(const std::string& suite, const char* folder, database kind) {
    for (const fs::path& source : fs::directory_iterator(fs::path(TEST_DATA "/embedded") / folder))
        for (bool binds : {true, false})
            register_test(suite, source.stem().string() + (binds ? "" : "_with_literals"),
                          [=] { with_common_entries(source, kind, binds).run(); });
}

[[maybe_unused]] const bool registered = [] {
    for (const char* folder : {"both", "sqlite"}) register_folder("SqlOnSqlite", folder, database::sqlite);
    for (const char* folder : {"both", "postgresql"}) register_folder("SqlOnPostgresql", folder, database::postgresql);
    return true;
}();

TEST(Sql, CarriesABlobOf50Megabytes) {
    for (database kind : {database::sqlite, database::postgresql}) {
        script_program program = with_common_entries(TEST_DATA "/embedded/large_blob.sru", kind, true);
        script_run run(program);
        ASSERT_TRUE(run);
        EXPECT_EQ(run.call("there_and_back"), "string ok 50000000 true");
    }
}

}  // namespace

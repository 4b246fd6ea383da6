// Embedded SQL. The programs of data/embedded run against the databases that their folders name, with values
// as parameters and again as literals. Each descends from sql_test, one of the common entries.
#include "../folders.h"
#include "../postgres.h"
#include "objmgr/objects.h"
#include "script.h"
#include "sql/sqlrecord.h"

namespace {

namespace fs = std::filesystem;

enum class database { sqlite, postgresql };

script_program with_common_entries(const fs::path& source, database kind, bool binds) {
    temporary_folder temporary;
    fs::path folder = temporary.path() / source.stem();
    fs::copy(test_data("/embedded/common"), folder);
    fs::copy(source, folder);
    bool is_postgresql = kind == database::postgresql;
    shr::db::settings login =
        is_postgresql ? postgres_server::shared().new_database() : shr::db::settings{u":memory:"};
    if (!binds) login.parameters = u"DisableBind=1";
    return script_program(folder, {{"@CONNECTION@", connection_lines(login)},
                                   {"@IS_POSTGRESQL@", is_postgresql ? "true" : "false"},
                                   {"@BINDS@", binds ? "true" : "false"}});
}

void register_folder(const std::string& suite, const char* folder, database kind) {
    for (const fs::path& source : fs::directory_iterator(fs::path(test_data("/embedded")) / folder))
        for (bool binds : {true, false})
            register_test(suite, source.stem().string() + (binds ? "" : "_with_literals"),
                          [=] { with_common_entries(source, kind, binds).run(); });
}

[[maybe_unused]] const bool registered = [] {
    for (const char* folder : {"both", "sqlite"}) register_folder("SqlOnSqlite", folder, database::sqlite);
    for (const char* folder : {"both", "postgresql"})
        register_folder("SqlOnPostgresql", folder, database::postgresql);
    return true;
}();

void carry_large_blob(database kind) {
    script_program program = with_common_entries(test_data("/embedded/large_blob.sru"), kind, true);
    script_run run(program);
    ASSERT_TRUE(run);
    EXPECT_EQ(run.call("there_and_back"), "string ok 50000000 true");
}
TEST(Sql, CarriesABlobOf50MegabytesToSqlite) { carry_large_blob(database::sqlite); }
TEST(Sql, CarriesABlobOf50MegabytesToPostgresql) { carry_large_blob(database::postgresql); }

TEST(Sql, KeepsNoMemory) {
    script_program program = with_common_entries(test_data("/embedded/rounds.sru"), database::sqlite, true);
    script_run run(program);
    ASSERT_TRUE(run);
    run.call("begin");
    auto blocks_after_round = [&] {
        EXPECT_EQ(run.call("one_round"), "long 3");
        return shr_heap_stats(run.session()->heap).live_blocks;
    };
    auto first = blocks_after_round();
    EXPECT_EQ(blocks_after_round(), first);
}

// The declaration lies in a variable, which the check before the first run doesn't look into.
TEST(Sql, RefusesADamagedDeclaration) {
    script_program program = with_common_entries(test_data("/embedded/rounds.sru"), database::sqlite, true);
    for (std::uint32_t sql::record::*reference :
         {&sql::record::name, &sql::record::text, &sql::record::markers}) {
        script_run run(program);
        ASSERT_TRUE(run);
        run.call("begin");
        const ob_conpool& pool = *run.object()->runtime_class->group->pool;
        for (const ob_conpool_mapping& each :
             std::span(pool.mapping, pool.mapping_used / sizeof *pool.mapping)) {
            std::optional<sql::record> found = sql::find_record(pool, each.offset);
            if (!found || !pool.holds_text(found->name) ||
                pool.text(found->name) != std::u16string_view(u"named"))
                continue;
            *found.*reference = 0x7FFFFFF0;
            std::memcpy(pool.item(each.offset), &*found, sizeof *found);
        }
        EXPECT_TRUE(run.call("one_round").starts_with("error 11 "));
    }
}

}  // namespace

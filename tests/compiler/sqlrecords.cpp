// The engine refuses a routine when the record of one of its SQL statements is damaged.
#include "sourceprogram.h"
#include "sql/sqlrecord.h"

namespace {

constexpr std::uint32_t outside = 0x7FFFFFF0;

const struct {
    const char* statement;
    void (*damage)(sql::record&);
} cases[] = {
    {"delete from t where a = :i using db;", [](sql::record& each) { each.text = outside; }},
    {"delete from t where a = :i using db;", [](sql::record& each) { ++each.text; }},
    {"insert into t values (:i) using db;", [](sql::record& each) { each.markers = outside; }},
    {"update t set a = :i where current of c;", [](sql::record& each) { each.inputs = 2; }},
    {"updateblob t set a = :b using db;", [](sql::record& each) { each.markers = outside; }},
    {"select a into :i from t using db;", [](sql::record& each) { each.statement = outside; }},
    {"selectblob a into :b from t using db;", [](sql::record& each) { each.into_flags = outside; }},
    {"fetch c into :i :i;", [](sql::record& each) { each.columns = 2; }},
    // The flags are now read where the name lies. Its letter "c", taken for flags, tells of an indicator,
    // which the statement doesn't have.
    {"fetch c into :i;", [](sql::record& each) { each.into_flags = each.name; }},
};

TEST(SqlRecords, AreCheckedBeforeTheyRun) {
    for (const auto& each : cases) {
        SCOPED_TRACE(each.statement);
        source_program program;
        program.stores = false;
        ob_group* group =
            program.add(u"f.fun", std::string("global subroutine f (transaction db, long i, blob b)\n"
                                              "declare c cursor for select a from t using db;\n") +
                                      each.statement + "\nend subroutine\n");
        ASSERT_TRUE(group) << program.messages();
        // The statement's record is the last that the pool got.
        std::uint32_t place =
            group->pool->mapping[group->pool->mapping_used / sizeof(ob_conpool_mapping) - 1].offset;
        auto record = sql::item_at<sql::record>(*group->pool, place);
        record.name = ob_add_const_data(program.session(), group->pool, u"c", conpool_text, 1, sizeof u"c");
        each.damage(record);
        std::memcpy(group->pool->item(place), &record, sizeof record);
        EXPECT_NE(unsound_routines(program.session(), group), "");
    }
}

}  // namespace

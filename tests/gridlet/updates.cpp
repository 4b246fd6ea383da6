// What counts as saved while rows are written, and behind that. Scripts and people change the rows in the
// events of the update, and the transaction ends in every way.
#include <map>
#include <random>

#include "../folders.h"
#include "../postgres.h"
#include "gridlet/rows/itemtext.h"
#include "host.h"
#include "shr/textview.h"

namespace {

using gridlet::buffer;
using gridlet::event;
using gridlet::status;
using namespace tests;

constexpr auto unchanged = static_cast<std::int32_t>(status::unchanged);
constexpr gridlet::column_place id{1}, name{2}, city{3};

class GridletUpdates : public testing::TestWithParam<bool> {
  protected:
    void SetUp() override {
        const shr::db::settings login = GetParam()
                                            ? postgres_server::shared().new_quick_database()
                                            : shr::db::settings{(folder_.path() / "updates.db").u16string()};
        ASSERT_TRUE(db_.open(login));
        run(GetParam() ? u"create table people (id serial primary key, name text, city text)"
                       : u"create table people (id integer primary key, name text, city text)");
        run(u"create table visits (person int references people deferrable initially deferred)");
        ASSERT_TRUE(db_.set_autocommit(false));
        db_.serve(events_);
        visitor_ = std::make_unique<shr::db::connection>();
        ASSERT_TRUE(visitor_->attach(db_.native_handle(0), {}, &db_) && visitor_->set_autocommit(false));
        visitor_->serve(events_);
        host_.on_event = [this](event happened, std::span<const value>) { return hear(happened); };
        for (gridlet::number& each : numbers_) {
            std::u16string mistakes;
            each = gridlet_engine()->create(host_);
            EXPECT_TRUE(
                find(each)->define(u"update people\nretrieve\nselect id, name, city from people order by "
                                   u"id;\nend retrieve\nlong id key generated\nstring name\nstring city",
                                   mistakes, {}));
            find(each)->use_connection(
                [this] { return std::shared_ptr<shr::db::connection>(&db_, [](auto*) {}); });
        }
        find(numbers_[0])->share_data({numbers_[1]});
    }
    ~GridletUpdates() override {
        for (const gridlet::number each : numbers_) gridlet_engine()->destroy(each);
    }

    static std::shared_ptr<gridlet::semantic_functions> find(gridlet::number each) {
        return gridlet_engine()->find(each);
    }
    std::shared_ptr<gridlet::semantic_functions> any_gridlet() { return find(numbers_[any(2)]); }
    std::size_t any(std::size_t most) { return random_() % most; }
    std::int32_t any_row() { return 1 + static_cast<std::int32_t>(any(5)); }
    void run(std::u16string_view sql) { (void)shr::db::statement(db_).execute(sql); }

    static bool is_new(gridlet::semantic_functions& of, std::int32_t row) {
        return of.get_item_status(row, {0}, buffer::main) >= static_cast<std::int32_t>(status::new_);
    }

    // Somebody changes something, and is told whether it counts.
    void change(std::size_t kinds = 9) {
        const auto it = any_gridlet();
        const std::int32_t row = any_row();
        const gridlet::column_place column = any(2) ? name : city;
        const std::u16string text = wide(std::to_string(++last_));
        const std::int32_t record = it->get_row_id(row, 0);
        const auto note = [&](std::int32_t answer) {
            if (answer == 1) meant_[{record, column.number}] = narrow(text);
            return answer;
        };
        const std::size_t what = any(kinds);
        told_ += " " + std::to_string(what) + ":" + std::to_string(row);
        switch (what) {
            case 0: it->insert_row(static_cast<std::int32_t>(any(3))); break;
            case 1: it->delete_row(row); break;
            case 2: it->rows_move(1, 1, buffer::deleted, {numbers_[0]}, row, buffer::main); break;
            case 3:
                // A new one would count as one of the table.
                it->set_item_status(row, any(2) && !is_new(*it, row) ? gridlet::column_place{0} : column,
                                    buffer::main, status::changed);
                break;
            case 4:
                if (it->set_row(row) < 0 || it->set_column(column) < 0) break;
                it->set_text(text);
                note(it->accept_text());
                break;
            default: note(it->set_item(row, column, tests::text(text)));
        }
    }
    // Whoever takes the work back.
    void end_transaction() {
        const std::size_t what = any(10);
        told_ += " end" + std::to_string(what);
        switch (what) {
            case 0: (void)db_.rollback(); break;
            case 1: run(u"rollback"); break;
            case 2: (void)visitor_->rollback(); break;
            case 3:
                db_.lose_work();
                (void)db_.commit();
                break;
            case 4:
                run(u"insert into visits values (-1)");
                (void)db_.commit();
                break;
            case 5: run(u"commit"); break;
            case 6:
                if (!is_updating_) run(u"savepoint here");  // not in the middle of what it writes
                break;
            case 7: run(u"rollback to here"); break;
            default: (void)db_.commit();
        }
    }
    std::int32_t hear(event happened) {
        constexpr event of_updates[] = {event::updatestart, event::sql, event::dberror, event::updateend};
        if (!is_updating_ || !std::ranges::count(of_updates, happened)) return 0;
        if (any(3) == 0) change();
        told_ += " e" + std::to_string(static_cast<int>(happened));
        if (any(25) == 0) end_transaction();
        return happened == event::sql && any(25) == 0 ? 1 : 0;
    }

    // What counts as saved is in the table, and what was told to count is shown.
    void check() {
        const auto it = any_gridlet();
        std::map<std::string, std::string> table;
        shr::db::statement query(db_);
        value row[] = {{type::text}, {type::text}, {type::text}};
        ASSERT_TRUE(query.execute(u"select id, name, city from people"));
        while (query.fetch(row)) {
            const std::string key = narrow(row[0].text);
            table[key] = key;
            for (const int column : {1, 2})
                table[key] += "|" + (row[column].is_null ? "" : narrow(row[column].text));
        }
        for (std::int32_t at = 1; at <= it->row_count(); ++at) {
            std::string shown[3];
            for (const gridlet::column_place column : {id, name, city}) {
                value item;
                it->get_item(at, column, buffer::main, false, item);
                shown[column.number - 1] = item.is_null ? "" : narrow(gridlet::text_of(item));
                const auto meant = meant_.find({it->get_row_id(at, 0), column.number});
                if (meant != meant_.end()) {
                    ASSERT_EQ(shown[column.number - 1], meant->second) << told_;
                }
            }
            if (it->get_item_status(at, {0}, buffer::main) == unchanged) {
                ASSERT_EQ(table[shown[0]], shown[0] + "|" + shown[1] + "|" + shown[2]) << told_;
            }
        }
    }

    std::int32_t update(gridlet::semantic_functions& by) {
        resets_ = any(4);
        const std::int32_t done = by.update(true, resets_);
        if (resets_ || done != 1) return done;
        is_updating_ = false;
        // Scripts and people go on before that is known to be saved.
        if (any(2) && !db_.commit()) return done;
        while (any(3)) change();
        told_ += " reset";
        any_gridlet()->reset_update();
        return done;
    }

    // Updates leave out new rows in which nothing has been set.
    std::int32_t count_written() {
        std::int32_t count = 0;
        for (std::int32_t row = 1; row <= find(numbers_[0])->row_count(); ++row)
            count += find(numbers_[0])->get_item_status(row, {0}, buffer::main) == unchanged;
        return count;
    }
    std::int32_t count_rows() {
        shr::db::statement query(db_);
        value count{type::int32};
        EXPECT_TRUE(query.execute(u"select count(*) from people") && query.fetch({&count, 1}));
        return static_cast<std::int32_t>(count.integer);
    }

    const temporary_folder folder_;
    const std::shared_ptr<const std::vector<std::uint64_t>> events_ =
        std::make_shared<const std::vector<std::uint64_t>>(1, 1);
    shr::db::connection db_;
    std::unique_ptr<shr::db::connection> visitor_;
    tests::host host_;
    std::array<gridlet::number, 2> numbers_{};
    std::mt19937 random_{5};
    std::map<std::pair<std::int32_t, std::int32_t>, std::string> meant_;  // by record and column
    int last_ = 0;
    bool is_updating_ = false, resets_ = true;
    std::string told_;
};
INSTANTIATE_TEST_SUITE_P(Both, GridletUpdates, testing::Bool(),
                         [](auto& it) { return it.param ? "PostgreSQL" : "SQLite"; });

TEST_P(GridletUpdates, LoseNothing) {
    int written = 0, refused = 0;
    for (int turn = 0; turn < 2000 && !HasFatalFailure(); ++turn) {
        told_ += " |";
        const auto it = any_gridlet();
        switch (any(8)) {
            case 0:
                told_ += " update(";
                is_updating_ = true;
                ++(update(*it) == 1 ? written : refused);
                is_updating_ = false;
                told_ += ")" + win::to_utf8(it->db_error_message());
                break;
            case 1:
                if (any(2)) end_transaction();
                break;
            case 2:
                if (any(4)) break;
                told_ += " retrieve";
                EXPECT_GE(it->retrieve({}), 0);
                meant_.clear();
                break;
            default: change();
        }
        check();
        if (turn % 20 < 19) continue;
        // Undisturbed, all of it is written.
        ASSERT_EQ(it->update(true, true), 1) << told_ << win::to_utf8(it->db_error_message());
        ASSERT_TRUE(db_.commit()) << told_;
        check();
        ASSERT_EQ(count_written(), count_rows()) << told_;
        told_.clear();
    }
    EXPECT_GT(written, 100);
    EXPECT_GT(refused, 20);
}

}  // namespace

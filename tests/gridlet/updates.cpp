// Tests what counts as saved during and after updates. In random order, scripts and the user change rows in
// the events of updates, and transactions end in many ways.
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
constexpr gridlet::column_place id{1}, name{2}, city{3}, paper{4};

// Stands for a document whose program saves another text each time that it is opened.
struct edited_paper : gridlet::shown_document {
    explicit edited_paper(int& last) : last_(last) {}
    bool run(std::int32_t) override {
        saved_ = std::to_string(++last_);
        return true;
    }
    std::optional<std::string> take_saved() override { return std::exchange(saved_, {}); }

    int& last_;
    std::optional<std::string> saved_;
};

struct office : tests::host {
    int last = 0;
    std::unique_ptr<gridlet::shown_document> read_document(std::string_view) override {
        return std::make_unique<edited_paper>(last);
    }
};

class GridletUpdates : public testing::TestWithParam<bool> {
  protected:
    void SetUp() override {
        const shr::db::settings login = GetParam()
                                            ? postgres_server::shared().new_quick_database()
                                            : shr::db::settings{(folder_.path() / "updates.db").u16string()};
        ASSERT_TRUE(db_.open(login));
        run(GetParam() ? u"create table people (id serial primary key, name text, city text, paper bytea)"
                       : u"create table people (id integer primary key, name text, city text, paper blob)");
        run(u"create table visits (person int references people deferrable initially deferred)");
        ASSERT_TRUE(db_.set_autocommit(false));
        visitor_ = std::make_unique<shr::db::connection>();
        ASSERT_TRUE(visitor_->attach(db_.native_handle(0), {}, &db_) && visitor_->set_autocommit(false));
        host_.on_event = [this](event happened, std::span<const value> given) {
            return hear(happened, given);
        };
        for (gridlet::number& each : numbers_) {
            std::u16string mistakes;
            each = gridlet_engine()->create(host_);
            EXPECT_TRUE(find(each)->define(
                u"update people\nretrieve\nselect id, name, city from people order by "
                u"id;\nend retrieve\nlong id key generated\nstring name\nstring city\nblob paper",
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
    static bool has_new_rows(gridlet::semantic_functions& in) {
        for (std::int32_t row = 1; row <= in.row_count(); ++row)
            if (is_new(in, row)) return true;
        return false;
    }
    static std::string shown(gridlet::semantic_functions& in, std::int32_t row, gridlet::column_place column,
                             buffer of = buffer::main) {
        value item;
        in.get_item(row, column, of, false, item);
        return item.is_null ? "" : narrow(gridlet::text_of(item));
    }

    // Makes a random change, and notes a changed item if the Gridlet has accepted it.
    void change() {
        const auto it = any_gridlet();
        const std::int32_t row = any_row();
        const gridlet::column_place column = any(2) ? name : city;
        const std::u16string text = wide(std::to_string(++last_));
        const std::int32_t record = it->get_row_id(row, 0);
        const auto note = [&](std::int32_t answer) {
            if (answer == 1) meant_[{record, column.number}] = narrow(text);
            return answer;
        };
        const std::size_t what = any(12);
        told_ += " " + std::to_string(what) + ":" + std::to_string(row);
        switch (what) {
            case 0: it->insert_row(static_cast<std::int32_t>(any(3))); break;
            case 1: it->delete_row(row); break;
            case 2: it->rows_move(1, 1, buffer::deleted, {numbers_[0]}, row, buffer::main); break;
            case 3:
                // A new row would count as one that the table has.
                it->set_item_status(row, any(2) && !is_new(*it, row) ? gridlet::column_place{0} : column,
                                    buffer::main, status::changed);
                // The row has this status already, so nothing may change.
                if (are_written_ && is_new(*it, row) && !shown(*it, row, id).empty())
                    it->set_item_status(row, {0}, buffer::main, status::new_changed);
                break;
            case 4:
                if (it->set_row(row) < 0 || it->set_column(column) < 0) break;
                it->set_text(text);
                note(it->accept_text());
                break;
            case 5: make_another(*it, row); break;
            case 6:
                if (is_updating_ || it->ole_activate(row, paper, 0) != 1) break;
                papers_[record] = std::to_string(host_.last);
                told_ += "=" + papers_[record];
                break;
            case 7:
                if (it->reselect_row(row) != 1) break;
                for (const gridlet::column_place each : {name, city}) meant_.erase({record, each.number});
                break;
            default: note(it->set_item(row, column, tests::text(text)));
        }
    }
    // Makes a row new, so that its items are written as another row. The old one stays in the table.
    void make_another(gridlet::semantic_functions& of, std::int32_t row) {
        if (is_updating_ || is_new(of, row) || !db_.commit() ||
            of.set_item_status(row, {0}, buffer::main, status::new_changed) != 1)
            return;
        EXPECT_EQ(of.set_item(row, id, {type::int32, true}), 1);
        papers_.erase(of.get_row_id(row, 0));
        has_made_others_ = true;
    }
    // Gives a Gridlet back its own state, or only its changes.
    void copy_state() {
        const auto it = any_gridlet();
        // With changes alone, new rows would come twice, and so would rows that are not reset.
        const bool is_whole = are_written_ || has_new_rows(*it) || any(2);
        told_ += is_whole ? " state" : " changes";
        std::vector<std::int32_t> records;
        for (std::int32_t row = 1; row <= it->row_count(); ++row) records.push_back(it->get_row_id(row, 0));
        ASSERT_EQ(it->set_state(is_whole, it->get_state(is_whole)), 1);
        const auto earlier = std::exchange(meant_, {});
        for (const auto& [place, text] : earlier) {
            const auto found = std::ranges::find(records, place.first);
            if (found == records.end()) continue;
            const auto row = static_cast<std::int32_t>(found - records.begin()) + 1;
            meant_[{it->get_row_id(row, 0), place.second}] = text;
        }
        if (!is_whole) papers_.clear();
    }
    void retrieve() {
        told_ += " retrieve";
        EXPECT_GE(any_gridlet()->retrieve({}), 0);
        meant_.clear();
        papers_.clear();
    }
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
            default: (void)db_.commit();
        }
    }
    // A script that runs its own statement in place of the given one.
    bool write_itself(std::span<const value> given) {
        const auto it = any_gridlet();
        const auto in = static_cast<buffer>(given[3].integer);
        const auto row = static_cast<std::int32_t>(given[4].integer);
        const auto text = [&](gridlet::column_place column) {
            const std::string item = shown(*it, row, column, in);
            return item.empty() ? "null" : "'" + item + "'";
        };
        if (given[2].text.find(u"paper") != std::u16string::npos) return false;
        told_ += " itself" + std::to_string(row);
        has_written_itself_ = true;
        std::string key = shown(*it, row, id, in);
        if (given[1].integer == 1) {
            key = std::to_string(1000000 + 1000 * ++last_);  // far above the keys that the database makes
            EXPECT_EQ(it->set_item(row, id, number(std::stoi(key))), 1);
            run(wide("insert into people values (" + key + ", " + text(name) + ", " + text(city) +
                     ", null)"));
        } else if (given[1].integer == 2 && any(2)) {
            // The script drops the change: nothing is written.
            const std::int32_t record = it->get_row_id(row, static_cast<std::int32_t>(in));
            for (const gridlet::column_place each : {name, city}) meant_.erase({record, each.number});
        } else if (given[1].integer == 2) {
            run(wide("update people set name = " + text(name) + ", city = " + text(city) +
                     " where id = " + key));
        } else {
            run(wide("delete from people where id = " + key));
        }
        return true;
    }
    std::int32_t hear(event happened, std::span<const value> given) {
        constexpr event of_updates[] = {event::updatestart, event::sql, event::dberror, event::updateend};
        if (!is_updating_ || !std::ranges::count(of_updates, happened)) return 0;
        if (any(3) == 0) {
            change();
            is_disturbed_ = true;
        }
        told_ += " e" + std::to_string(static_cast<int>(happened));
        // A commit would save only the script's own statement.
        if (any(25) == 0 && !has_written_itself_) {
            end_transaction();
            has_ended_ = true;
            return 0;
        }
        if (happened != event::sql) return 0;
        const std::size_t answer = refuses_ ? 1 : any(25);
        return answer == 1 ? 1 : answer == 2 && write_itself(given) ? 2 : 0;
    }

    // Checks that the table has what counts as saved, and that accepted changes are shown.
    void check() {
        const auto it = any_gridlet();
        std::map<std::string, std::string> table;
        shr::db::statement query(db_);
        value row[] = {{type::text}, {type::text}, {type::text}};
        const std::u16string_view all = u"select id, name, city from people";
        // When the transaction was lost unnoticed, the first statement fails, and the program must roll back.
        if (!query.execute(all)) {
            (void)db_.rollback();
            ASSERT_TRUE(query.execute(all)) << told_;
        }
        while (query.fetch(row)) {
            const std::string key = narrow(row[0].text);
            table[key] = key;
            for (const int column : {1, 2})
                table[key] += "|" + (row[column].is_null ? "" : narrow(row[column].text));
        }
        for (std::int32_t at = 1; at <= it->row_count(); ++at) {
            const std::string key = shown(*it, at, id);
            std::string items = key;
            for (const gridlet::column_place column : {name, city}) {
                const std::string item = shown(*it, at, column);
                items += "|" + item;
                const auto meant = meant_.find({it->get_row_id(at, 0), column.number});
                if (meant != meant_.end()) {
                    ASSERT_EQ(item, meant->second) << told_;
                }
            }
            if (it->get_item_status(at, {0}, buffer::main) == unchanged) {
                ASSERT_EQ(table[key], items) << told_;
            }
        }
    }

    std::int32_t update(gridlet::semantic_functions& by) {
        resets_ = any(4);
        has_written_itself_ = is_disturbed_ = has_ended_ = false;
        const std::int32_t done = by.update(true, resets_);
        if (resets_ && done == 1 && any(4) == 0) reset_again();
        if (resets_ || done != 1) return done;
        is_updating_ = false;
        are_written_ = true;
        if (!is_disturbed_ && any(3) == 0) say_saved(by);
        if (any(2) && !write_again()) return done;
        // The rows may be used before the commit.
        if (any(2) && !db_.commit()) {
            are_written_ = false;
            return done;
        }
        if (any(4) == 0) retrieve();
        while (any(3)) change();
        if (any(4) == 0) copy_state();
        told_ += " reset";
        any_gridlet()->reset_update();
        are_written_ = false;
        return done;
    }
    // Runs further updates before the reset. Returns whether the first one still counts as written.
    bool write_again() {
        while (any(3)) {
            while (any(3)) change();
            const auto it = any_gridlet();
            const bool resets = any(5) == 0;
            told_ += resets ? " whole(" : " again(";
            has_written_itself_ = has_ended_ = false;
            refuses_ = any(3) == 0;
            is_updating_ = true;
            const std::int32_t done = it->update(true, resets);
            is_updating_ = refuses_ = false;
            told_ += ")" + win::to_utf8(it->db_error_message());
            if (has_ended_) {
                (void)db_.commit();
                EXPECT_EQ(it->update(true, true), 1) << told_ << win::to_utf8(it->db_error_message());
            }
            if (has_ended_ || (resets && done == 1)) return are_written_ = false;
            check();
        }
        return true;
    }
    // Resets an update a second time, which is allowed. Changes made before the commit must stay changes.
    void reset_again() {
        if (has_ended_ || !db_.has_begun()) return;
        if (any(4) == 0) {
            is_updating_ = false;
            retrieve();
            is_updating_ = true;
        }
        while (any(3)) change();
        if (any(2) && !db_.commit()) return;
        told_ += " reset again";
        any_gridlet()->reset_update();
    }
    // Resets the rows one by one, as a script may do.
    void say_saved(gridlet::semantic_functions& of) {
        told_ += " saved";
        for (std::int32_t row = 1; row <= of.row_count(); ++row)
            if (of.get_item_status(row, {0}, buffer::main) != static_cast<std::int32_t>(status::new_))
                of.set_item_status(row, {0}, buffer::main, status::unchanged);
    }

    // Counts saved rows. New rows without values are not written.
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

    // Checks that documents were written with the other changes.
    void check_papers() {
        const auto it = any_gridlet();
        for (std::int32_t row = 1; row <= it->row_count(); ++row) {
            const auto found = papers_.find(it->get_row_id(row, 0));
            if (found == papers_.end()) continue;
            ASSERT_EQ(paper_of(shown(*it, row, id)), found->second) << told_;
        }
    }
    std::string paper_of(const std::string& key) {
        shr::db::statement query(db_);
        value found{type::blob};
        EXPECT_TRUE(query.execute(wide("select paper from people where id = " + key)) &&
                    query.fetch({&found, 1}));
        return {reinterpret_cast<const char*>(found.blob.data()), found.blob.size()};
    }

    void edit_paper() {
        const auto it = any_gridlet();
        retrieve();
        if (!it->row_count()) return;
        ASSERT_EQ(it->ole_activate(1, paper, 0), 1);
        told_ = "paper";
        const bool resets = any(2);
        ASSERT_EQ(it->update(true, resets), 1) << win::to_utf8(it->db_error_message());
        if (!resets && any(2)) it->reset_update();
        if (any(2)) told_ += " retrieve" + std::to_string(it->retrieve({}));
        end_transaction();
        ASSERT_EQ(it->update(true, true), 1) << told_ << win::to_utf8(it->db_error_message());
        ASSERT_TRUE(db_.commit());
        ASSERT_EQ(paper_of(shown(*it, 1, id)), std::to_string(host_.last)) << told_;
    }

    const temporary_folder folder_;
    shr::db::connection db_;
    std::unique_ptr<shr::db::connection> visitor_;
    office host_;
    std::array<gridlet::number, 2> numbers_{};
    std::mt19937 random_{5};
    std::map<std::pair<std::int32_t, std::int32_t>, std::string> meant_;  // accepted texts, by item
    std::map<std::int32_t, std::string> papers_;                          // saved documents, by record
    int last_ = 0;
    bool is_updating_ = false, resets_ = true, refuses_ = false, has_made_others_ = false;
    bool has_written_itself_ = false, is_disturbed_ = false, has_ended_ = false, are_written_ = false;
    std::string told_;
};
INSTANTIATE_TEST_SUITE_P(Both, GridletUpdates, testing::Bool(),
                         [](auto& it) { return it.param ? "PostgreSQL" : "SQLite"; });

TEST_P(GridletUpdates, LoseNothing) {
    int written = 0, refused = 0;
    for (int turn = 0; turn < 2500 && !HasFatalFailure(); ++turn) {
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
                if (any(4) == 0) retrieve();
                if (any(4) == 0) copy_state();
                break;
            default: change();
        }
        check();
        if (turn % 20 < 19) continue;
        // Now nothing interferes, so everything must be written.
        ASSERT_EQ(it->update(true, true), 1) << told_ << win::to_utf8(it->db_error_message());
        const shr::db::outcome kept = db_.commit();
        ASSERT_TRUE(kept) << told_ << narrow(kept.message);
        check();
        check_papers();
        if (!std::exchange(has_made_others_, false)) {
            ASSERT_EQ(count_written(), count_rows()) << told_;
        }
        edit_paper();
        told_.clear();
    }
    EXPECT_GT(written, 100);
    EXPECT_GT(refused, 20);
}

// Gridlets that share rows write them into different tables. What one has written doesn't count for the
// other, even if both start again after one has failed.
TEST_P(GridletUpdates, WriteIntoSeveralTables) {
    run(GetParam() ? u"create table copies (id serial primary key, name text unique, city text)"
                   : u"create table copies (id integer primary key, name text unique, city text)");
    run(u"insert into copies (name) values ('Ada')");
    const auto first = find(numbers_[0]), second = find(numbers_[1]);
    ASSERT_TRUE(db_.commit());
    std::u16string mistakes;
    ASSERT_TRUE(
        second->define(u"update copies\nretrieve\nselect id, name, city from copies;\nend retrieve\n"
                       u"long id key generated\nstring name\nstring city\nblob paper source ''",
                       mistakes, {}))
        << win::to_utf8(mistakes);
    first->share_data({numbers_[1]});
    const auto write = [&](gridlet::semantic_functions& by) { return by.update(true, false); };
    const auto set = [&](gridlet::column_place column, std::u16string_view to) {
        ASSERT_EQ(first->set_item(1, column, tests::text(to)), 1);
    };
    ASSERT_EQ(first->insert_row(0), 1);
    set(name, u"Ada");
    ASSERT_EQ(write(*first), 1);
    ASSERT_EQ(write(*second), -1);  // the second table has an Ada
    set(name, u"Eve");
    for (const char16_t* const town : {u"Oslo", u"Rome"}) {
        set(city, town);
        ASSERT_EQ(write(*first), 1) << win::to_utf8(first->db_error_message());
        ASSERT_EQ(write(*second), 1) << win::to_utf8(second->db_error_message());
    }
    ASSERT_TRUE(db_.commit());
    second->reset_update();
    EXPECT_EQ(first->get_item_status(1, {0}, buffer::main), unchanged);
    shr::db::statement query(db_);
    value found[] = {{type::text}, {type::text}};
    ASSERT_TRUE(query.execute(u"select (select count(*) from people where name = 'Eve' and city = 'Rome'), "
                              u"(select count(*) from copies where name = 'Eve' and city = 'Rome')") &&
                query.fetch(found));
    EXPECT_EQ(narrow(found[0].text) + narrow(found[1].text), "11");
    EXPECT_EQ(count_rows(), 1);
}

// A program may not notice that a commit has failed. At the next update, the lost rows are written again.
TEST_P(GridletUpdates, AreNotResetWhenTheyWereLost) {
    auto it = find(numbers_[0]);
    ASSERT_EQ(it->insert_row(0), 1);
    ASSERT_EQ(it->set_item(1, name, tests::text(u"Ada")), 1);
    for (const bool resets : {false, true}) {
        ASSERT_EQ(it->update(true, resets), 1) << win::to_utf8(it->db_error_message());
        ASSERT_TRUE(db_.rollback());
        // Finding the Gridlet also looks for lost changes.
        it = find(numbers_[0]);
        it->reset_update();
        EXPECT_EQ(it->get_item_status(1, {0}, buffer::main), static_cast<std::int32_t>(status::new_changed));
    }
    ASSERT_EQ(it->update(true, true), 1);
    ASSERT_TRUE(db_.commit());
    EXPECT_EQ(count_rows(), 1);
}

}  // namespace

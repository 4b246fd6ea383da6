// Tests of Gridlets that share rows: each has its own current row and its own typed text.
#include <random>

#include "host.h"

namespace {

using gridlet::buffer;
using namespace tests;

// Two Gridlets with the same definition in one host, sharing rows, so that a row put in through
// the first is seen by both. They start with ids 1 to 8 in rows 1 to 8; the note is the last digit
// of 7 * id, so the notes run 7, 4, 1, 8, 5, 2, 9, 6.
class shared_rows {
  public:
    shared_rows() {
        std::u16string mistakes;
        for (auto& each : all_) {
            numbers_.push_back(gridlet_engine()->create(host_));
            each = gridlet_engine()->find(numbers_.back());
            EXPECT_TRUE(each->define(u"long id\nstring{40} note", mistakes, {}));
        }
        all_[0]->share_data({numbers_[1]});
        for (int i = 0; i < 8; ++i) add();
    }
    ~shared_rows() {
        for (const gridlet::number each : numbers_) gridlet_engine()->destroy(each);
    }

    gridlet::semantic_functions& at(std::size_t which) { return *all_[which]; }
    gridlet::other_gridlet number(std::size_t which) const { return {numbers_[which]}; }
    // Inserting at row 0 appends, so ids rise with the row numbers until a step reorders them. The
    // counter only goes up, so no two rows added here get the same id.
    void add() {
        const std::int32_t row = all_[0]->insert_row(0);
        all_[0]->set_item(row, {1}, tests::number(++last_));
        all_[0]->set_item(row, {2}, text(wide(std::to_string(last_ * 7 % 10))));
    }
    // Takes a row id as get_row_id gives it, not an item of the column id. The first Gridlet can
    // answer for both, as the rows are shared. If neither buffer has the row, found stays as it
    // was made.
    std::u16string note(std::int32_t id) {
        value found;
        for (const buffer in : {buffer::main, buffer::filtered})
            if (const std::int32_t row = all_[0]->get_row_from_id(id, static_cast<std::int32_t>(in)))
                all_[0]->get_item(row, {2}, in, false, found);
        return std::u16string(found.text);
    }
    bool is_kept(std::int32_t id) {
        return all_[0]->get_row_from_id(id, 0) ||
               all_[0]->get_row_from_id(id, static_cast<std::int32_t>(buffer::filtered));
    }

  private:
    tests::host host_;
    std::vector<gridlet::number> numbers_;
    std::array<std::shared_ptr<gridlet::semantic_functions>, 2> all_;
    int last_ = 0;
};

}  // namespace

TEST(GridletSharing, KeepsRowsCurrentAndWhatIsTypedThere) {
    shared_rows rows;
    std::mt19937 random(1);
    // Gives 0 to most - 1. A most of 0 would divide by zero; for the row count, the refilling to
    // four rows at the start of each turn prevents that.
    const auto any = [&](std::int32_t most) {
        return static_cast<std::int32_t>(random() % static_cast<std::uint32_t>(most));
    };
    constexpr std::u16string_view orders[] = {u"id", u"id desc", u"note", u"note desc"};
    constexpr std::u16string_view filters[] = {u"", u"", u"id <> 3", u"note < '6'", u"note > '2'"};
    // The row passed in exists, but row + any(3) and the target any(9) can lie beyond the last
    // row. The check after each step looks for the name "goes on", so it must be the same in both
    // places.
    const std::pair<const char*, std::function<void(gridlet::semantic_functions&, std::int32_t)>> steps[] = {
        {"inserts", [&](auto& by, std::int32_t row) { by.insert_row(row); }},
        {"deletes", [&](auto& by, std::int32_t row) { by.delete_row(row); }},
        {"discards", [&](auto& by, std::int32_t row) { by.rows_discard(row, row + any(3), buffer::main); }},
        {"sorts",
         [&](auto& by, std::int32_t) {
             by.set_sort(orders[static_cast<std::size_t>(any(4))]);
             by.sort();
         }},
        {"filters",
         [&](auto& by, std::int32_t) {
             by.set_filter(filters[static_cast<std::size_t>(any(5))]);
             by.filter();
         }},
        {"moves",
         [&](auto& by, std::int32_t row) {
             by.rows_move(row, row + any(3), buffer::main, rows.number(1), any(9), buffer::main);
         }},
        {"hides",
         [&](auto& by, std::int32_t row) {
             by.rows_move(row, row, buffer::main, rows.number(0), 1, buffer::filtered);
         }},
        {"copies",
         [&](auto& by, std::int32_t row) {
             by.rows_copy(row, row, buffer::main, rows.number(1), any(9), buffer::main);
         }},
        {"imports", [&](auto& by, std::int32_t) { by.import_text(u"90\t5", 1, {}); }},
        {"goes on", [&](auto& by, std::int32_t row) { by.set_row(row); }},
    };
    for (int turn = 0; turn < 4000; ++turn) {
        while (rows.at(0).row_count() < 4) rows.add();
        const auto& [name, act] = steps[static_cast<std::size_t>(any(std::size(steps)))];
        const auto who = static_cast<std::size_t>(any(2));
        std::int32_t current[2];
        std::u16string typed[2];
        for (std::size_t i = 0; i < 2; ++i) {
            gridlet::semantic_functions& each = rows.at(i);
            // Row ids are remembered because sorting, moving and deleting change the row numbers.
            current[i] = each.get_row_id(each.get_row(), 0);
            ASSERT_TRUE(current[i]) << name << " in turn " << turn;
        }
        const std::size_t typist = static_cast<std::size_t>(any(2));
        rows.at(typist).set_column({2});
        const std::u16string text = wide(std::to_string(any(10)));
        rows.at(typist).set_text(text);
        act(rows.at(who), 1 + any(rows.at(0).row_count()));
        for (std::size_t i = 0; i < 2; ++i) {
            gridlet::semantic_functions& each = rows.at(i);
            const bool has_gone_on = i == who && std::string_view(name) == "goes on";
            const std::int32_t now = each.get_row_id(each.get_row(), 0);
            // A current row that is still in the main buffer must stay current, wherever it has
            // moved. If it has left, or this Gridlet was told to go on, now is compared with
            // itself, and the check after it just asks for some current row while there are rows.
            const bool stays = !has_gone_on && each.get_row_from_id(current[i], 0);
            ASSERT_EQ(now, stays ? current[i] : now) << name << " in turn " << turn;
            ASSERT_EQ(now != 0, each.row_count() != 0) << name << " in turn " << turn;
        }
        // After the step, the unaccepted text must still be in the field on the same row or have
        // been stored as that row's note, unless the row is in neither buffer any more.
        const bool is_typed = rows.at(typist).get_row_id(rows.at(typist).get_row(), 0) == current[typist] &&
                              rows.at(typist).get_text() == text;
        ASSERT_TRUE(is_typed || rows.note(current[typist]) == text || !rows.is_kept(current[typist]))
            << name << " in turn " << turn;
        rows.at(typist).accept_text();
    }
}

TEST(GridletSharing, GoesToTheFirstRowWhenAFilterLeavesTheCurrentOneOut) {
    shared_rows rows;
    rows.at(0).set_row(7);
    rows.at(1).set_row(4);
    // This keeps ids 3 to 6. The first Gridlet was on id 7, which goes, so it starts at row 1; the
    // second was on id 4, which now comes second, after id 3.
    rows.at(0).set_filter(u"id > 2 and id < 7");
    rows.at(0).filter();
    EXPECT_EQ(rows.at(0).get_row(), 1);
    EXPECT_EQ(rows.at(1).get_row(), 2) << "its own has stayed";
}

// Rows on their way into variables.
//
// To assign may run script, when the variable is a field that a window shows, and a script may end the result
// that the row belongs to. So all values are taken out of the result first, and assigned afterwards.
#pragma once

#include "command.h"
#include "values/assign.h"

namespace sql {

// Null for a value, also for the one that stands in where the place of a variable could not be had.
inline ot_refpak* packet_of(const value_record& entry) {
    return entry.is_packet() ? entry.pointer<ot_refpak>() : nullptr;
}

// The variables of an INTO list, one for each column.
class into_list {
  public:
    into_list(COB_THIS* session, const record& statement, input_list entries);
    ~into_list();
    into_list(const into_list&) = delete;
    into_list& operator=(const into_list&) = delete;

    std::size_t size() const { return targets_.size(); }
    // What a column is fetched as.
    std::uint16_t type(std::size_t column) const { return targets_[column].type; }
    // Takes a row of a result that has as many columns. `row` is room that the caller keeps for the next.
    shr::db::outcome fetch(shr::db::statement& from, std::vector<shr::db::value>& row,
                           shr::db::direction where = shr::db::direction::next);
    // The row that was taken, if there is one.
    void assign();

  private:
    struct target {
        ot_refpak *variable, *indicator;  // null for none
        std::uint16_t type;
        value_record value;
    };

    COB_THIS* session_;
    std::vector<target> targets_;
    std::size_t taken_ = 0;  // targets that own their value
};

// What the record of a SELECT in the running code says.
struct stored_select {
    stored_select(COB_THIS* session, std::uint32_t reference, std::size_t markers, input_list into)
        : statement(item_at<record>(current_pool(session), reference)),
          text(stored_text(current_pool(session), item_at<record>(current_pool(session), statement.statement),
                           markers)),
          variables(session, statement, into) {}

    record statement;
    std::u16string text;
    into_list variables;
};

}  // namespace sql

// Runs a query that is to give one row, from its preview to its status.
void rtdb_select_into(rtdb_transaction& over, const sql::command& query, sql::into_list& into);

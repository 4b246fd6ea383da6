// Moves rows of a result into variables.
//
// An assignment may run a script, when the variable is a field that a window shows, and a script may end the
// result that the row belongs to. So all values are taken out of the result first, and assigned afterwards.
#pragma once

#include "command.h"
#include "values/assign.h"

namespace sql {

// Returns null for a value, such as the one in place of a variable that could not be reached.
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
    // Returns the type in which a column is fetched.
    std::uint16_t type(std::size_t column) const { return targets_[column].type; }
    // Fetches a row of a result with as many columns. The caller keeps the buffer `row` for the next row.
    shr::db::outcome fetch(shr::db::statement& from, std::vector<shr::db::value>& row,
                           shr::db::direction where = shr::db::direction::next);
    // Assigns the row that was fetched, if there is one.
    void assign();

  private:
    struct target {
        ot_refpak *variable, *indicator;  // null when there is none
        std::uint16_t type;
        value_record value;
    };

    COB_THIS* session_;
    std::vector<target> targets_;
    std::size_t taken_ = 0;  // targets that own their value
};

// A SELECT of the running code, as its record describes it.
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

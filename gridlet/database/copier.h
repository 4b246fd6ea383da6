// Copies the rows of a definition's select into its table in another database.
//
// Rows that the other database refuses go into a Gridlet with the same columns, preceded by `error`, the
// message. There the user or a script corrects them, and repair() tries them again.
//
// One statement writes many rows, which takes a tenth of the time. When it fails, each half is tried alone.
#pragma once

#include <deque>

#include "access.h"

namespace gridlet {

class copier {
  public:
    // Called after every hundred rows, and at the end; returns false to end the copying.
    using listener = std::function<bool(const copy_counts&)>;

    copier(const definition& of, shr::db::connection& to, rows& refused, const listener& tell);

    // Returns `done`, `refused` when the listener has ended it, or `failed` with the mistake.
    std::int32_t copy(shr::db::connection& from, std::span<const argument_values> arguments,
                      copy_mistake& mistake);
    // Tries the refused rows again, and removes those that are written.
    std::int32_t repair(copy_mistake& mistake);

    // Returns the definition of the Gridlet for refused rows.
    static std::u16string definition_of_refused(const definition& of);

  private:
    // Fails when the other database takes no rows at all.
    shr::db::outcome can_take();
    // Writes one or more rows, given one after the other.
    shr::db::outcome insert(std::span<const value> items);
    // Fails only when no further row can be written; refused rows are no failure.
    shr::db::outcome write(std::span<const value> items);
    shr::db::outcome write_kept();
    void keep(std::span<const value> row);
    void refuse(std::span<const value> row, const std::u16string& why);

    const definition& of_;
    shr::db::connection& to_;
    rows& refused_;
    const listener& tell_;
    const std::vector<const element*> columns_;
    std::u16string into_;  // the text with which each statement begins
    shr::db::statement inserting_{to_};
    std::vector<value> kept_;           // the items of rows that are read, but not yet written
    std::deque<std::u16string> texts_;  // the texts of `kept_`
    copy_counts counts_;
};

}  // namespace gridlet

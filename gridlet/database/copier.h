// Copies rows from one database to another: what the select of a definition gives goes into its table there.
//
// Rows that the other database refuses go into a Gridlet, which gets the same columns and before them
// `error`, the message. There a person or a script mends them, and they are tried again.
//
// One statement writes many rows, which takes a tenth of the time. When it fails, each half of them is tried:
// the databases that are known undo all of it.
#pragma once

#include <deque>

#include "access.h"

namespace gridlet {

class copier {
  public:
    // Told after every hundred rows, and at the end; false ends the copying.
    using listener = std::function<bool(const copy_counts&)>;

    copier(const definition& of, shr::db::connection& to, rows& refused, const listener& tell);

    // `done`, `refused` when the listener has ended it, or `failed` with the mistake.
    std::int32_t copy(shr::db::connection& from, std::span<const argument_values> arguments,
                      copy_mistake& mistake);
    // The refused rows again. Those that go in leave them.
    std::int32_t repair(copy_mistake& mistake);

    // For the Gridlet with refused rows.
    static std::u16string definition_of_refused(const definition& of);

  private:
    // Success while the other database takes rows at all.
    shr::db::outcome can_take();
    // Writes one row, or several that stand one behind the other.
    shr::db::outcome insert(std::span<const value> items);
    // `write` fails only when no further row can be written, and not for rows that the database refuses.
    shr::db::outcome write(std::span<const value> items);
    shr::db::outcome write_kept();
    void keep(std::span<const value> row);
    void refuse(std::span<const value> row, const std::u16string& why);

    const definition& of_;
    shr::db::connection& to_;
    rows& refused_;
    const listener& tell_;
    const std::vector<const element*> columns_;
    std::u16string into_;  // the beginning of each statement
    shr::db::statement inserting_{to_};
    std::vector<value> kept_;           // the items of rows that were read and not written yet
    std::deque<std::u16string> texts_;  // of these
    copy_counts counts_;
};

}  // namespace gridlet

// The inside of a statement: its results, of which the first is the current one.
//
// The drivers of SQLite and PostgreSQL read a whole result when it is executed, so it can be fetched in any
// direction. Only a query FOR UPDATE is a cursor in the server of PostgreSQL, and each of its rows is the
// result of a FETCH.
#pragma once

#include <list>

#include "shr/db/link.h"
#include "shr/db/result.h"

namespace shr::db {

class cursor {
  public:
    explicit cursor(link& over);
    ~cursor();

    // Closes the results. Fails when the connection can't be used.
    outcome start();
    outcome execute(std::u16string_view sql, std::span<const value> parameters);
    outcome execute(const sql_text& text, std::span<const value> parameters, bool scrolls = false,
                    bool has_run = false);
    // Runs an insert or update that returns these columns of the row, unless rules of the table prevent it.
    outcome execute_returning(std::u16string_view sql, std::span<const value> parameters,
                              std::u16string_view table, std::span<const std::u16string> columns);
    outcome declare(std::u16string_view sql, std::span<const value> parameters);
    outcome fetch(std::span<value> row, direction where, bool exactly = false);
    outcome next_result();
    void close();

    // The link calls these at the end of a transaction, and when the connection ends or is reset.
    void drop_results();
    void cut_off();

    link* over;  // null after cut_off()
    std::list<result> results;
    bool repeats = false;          // texts stay prepared for their next execution
    std::u16string declared_name;  // the name of a cursor in the server
    // Memory that the outputs of a call point to.
    std::vector<parameter> outputs;
    std::list<std::u16string> item_texts;

  private:
    struct read_text {
        std::u16string sql;
        sql_text text;  // refers to `sql`

        read_text(std::u16string_view given, dialect spoken) : sql(given), text(sql, spoken) {}
    };

    outcome execute_in_two(std::u16string_view text, std::size_t cut, std::span<const value> parameters);
    result& make_result(const sql_text& text, std::span<const value> parameters);
    bool gives_nothing_back(std::u16string_view table);

    std::list<read_text> read_;   // texts of a statement that repeats, the latest last
    std::list<result> prepared_;  // wait for their next execution, the latest last
    std::u16string silent_table_;
};

}  // namespace shr::db

// Writes the changes of rows, with a statement for each row. Rows with the same statement text share a
// prepared statement.
//
// An update sets only the changed columns. Its condition names the key and the changed columns with their
// retrieved values; that of a deletion names all columns. So changes of other users are never overwritten
// unseen. When no row matches, the reason may be that the database writes a value in another form. So the row
// is read by its key and compared here.
//
// Written rows are read back, so that the next update knows what the table holds, except where it certainly
// holds the values as they were written (`exactrows.h`).
#pragma once

#include <deque>
#include <list>
#include <map>

#include "access.h"
#include "shr/exactrows.h"

namespace gridlet {

class updater {
  public:
    updater(database_access& over, const definition& of, rows& written);

    // Returns whether everything was written; if not, undoes it, but nothing else of the transaction.
    [[nodiscard]] bool write(opened_documents& documents);
    // Marks the written documents as saved. They count as changed again if the transaction `work` is lost.
    void keep_documents(const std::shared_ptr<const shr::db::fate>& work);
    // Stores in the rows what the database has made, such as keys, or has changed.
    void take_made();
    // Reads the row again from the table. Not for new rows.
    [[nodiscard]] bool read_again(rows::row row);
    [[nodiscard]] bool read_document(rows::row row, const element& column, bool locks, std::string& found);

    std::int32_t inserted() const { return inserted_; }
    std::int32_t changed() const { return changed_; }
    std::int32_t deleted() const { return deleted_; }

  private:
    using statement_kind = database_access::statement_kind;
    struct sql {
        std::u16string text;
        std::vector<value> parameters = {};
        bool is_of_script = false;
    };

    struct table_column {
        std::u16string sql_name;
        gridlet::type type;
        bool is_in_table, is_key, is_generated;
    };
    struct made_item {  // a value that the database has made
        rows::row row;
        std::size_t column;
        value item;
        std::u16string text;  // the text of `item`
        bool was_left;        // whether a new row has left the item to the database
    };

    enum class result : std::int8_t { failed, left_out, written };
    enum class lookup : std::int8_t { failed, gone, found };

    bool write_all(opened_documents& documents);
    bool write_documents(opened_documents& documents, buffer in, bool are_new);
    bool write_document(rows::row row, const element& column, const opened_document& written);
    bool write_buffer(buffer in, bool is_new);
    bool brings(rows::row row, std::size_t column, const value& item) const;
    bool is_nothing(std::size_t column, const value& item);
    std::u16string insertion_of(std::span<const std::size_t> columns) const;
    bool insert(rows::row row);
    bool has_all_columns();
    bool are_exact(std::span<const value> items);
    bool insert(rows::row row, const sql& made, bool reads_all);
    std::vector<std::u16string> names_of(std::span<const std::size_t> columns) const;
    std::u16string list_of(std::span<const std::size_t> columns) const;
    std::vector<value> items_for(std::span<const std::size_t> columns) const;
    std::vector<value> keys_of(rows::row row) const;
    std::optional<value> number_in_table(rows::row row);
    void read_keys(const value& number);
    void take_keys(std::span<const value> keys);
    void read_written(rows::row row, std::span<const std::size_t> columns, std::span<const value> keys);
    void keep_made(rows::row row, std::span<const std::size_t> columns, std::span<const value> items);
    bool change(rows::row row);
    bool erase(rows::row row);
    result run_on_row(statement_kind kind, const sql& start, rows::row row, std::span<const std::size_t> seen,
                      bool has_new_key = false);
    result show(statement_kind kind, sql& given, rows::row row);
    std::int64_t written_by_triggers();
    bool is_one(std::int64_t met);
    bool run(const sql& made, bool tells_keys, std::int64_t& met);
    lookup compare_with_table(rows::row row, std::span<const std::size_t> seen);
    // Reports an error when the row has gone.
    bool is_there(lookup done, rows::row row);
    // For messages to the user.
    std::u16string as_shown(std::size_t column, const value& item) const;
    std::u16string name_of(rows::row row) const;  // by its key
    lookup select_row(rows::row row, bool locks, shr::db::statement& query, std::vector<value>& found);
    lookup select_by_key(std::u16string_view names, rows::row row, bool locks, shr::db::statement& query,
                         std::span<value> found);
    void add_keys(sql& to, std::span<const value> keys) const;
    bool add_key(sql& to, rows::row row);
    bool add_new_key(sql& to, rows::row row);
    void add_condition(sql& to, std::size_t column, const value& held, std::u16string_view word) const;
    // Tell what is still to be written into this table, and what the table holds now.
    status status_of(rows::row row) const { return rows_.status_for(row, into_); }
    status status_of(rows::row row, std::size_t column) const { return rows_.status_for(row, column, into_); }
    value in_table(rows::row row, std::size_t column) const { return rows_.in_table(row, column, into_); }
    bool fail(std::u16string why) { return over_.fail(std::move(why)) > 0; }

    database_access& over_;
    const definition& of_;
    rows& rows_;
    const rows::reading texts_stay_{rows_};  // keeps texts valid when scripts of events change items
    std::vector<table_column> columns_;
    const std::vector<std::size_t> key_columns_;  // indexes in columns_
    std::vector<std::size_t> table_columns_;      // indexes in columns_
    std::u16string into_;                         // the names of the database, the table and `table_columns_`
    std::vector<std::size_t> inserted_columns_;   // of the last inserted row
    std::u16string insertion_;
    std::optional<bool> has_all_columns_;  // whether the table has all columns; empty until the first insert
    std::optional<bool> is_view_;  // whether `table` is a view of SQLite; empty until the first change
    std::optional<shr::db::exact_rows> exact_;
    std::map<std::size_t, bool> take_empty_texts_;  // whether columns can hold an empty text
    shr::db::statement writing_, reading_;          // prepared, for many rows
    std::vector<value> written_keys_;               // the key that the row being changed has in the table
    std::list<std::u16string> written_texts_;
    std::deque<made_item> made_;
    std::vector<opened_document*> documents_;  // documents that were written
    std::int32_t inserted_ = 0, changed_ = 0, deleted_ = 0;
};

}  // namespace gridlet

// Writes the changes of rows, a statement for each row. Those that have the same text are prepared once.
//
// A change names the changed columns alone. Its condition has the key as it was retrieved and what these
// columns then held, that of a deletion all columns; so an update never overwrites changes of other users
// that this one has not seen. When no row is met, the database may only write a value otherwise than it was
// told: the row is read by its key and compared here. What was written is read back, so that the next update
// knows what the table holds, unless it can't be anything else (`exactrows.h`).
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

    // Whether everything was written. Nothing else of the transaction is undone otherwise.
    [[nodiscard]] bool write(opened_documents& documents);
    // What was written of documents is what the table has, unless that work is lost.
    void keep_documents(const std::shared_ptr<const shr::db::fate>& work);
    // Takes over what the database has made, such as keys, or otherwise than it was told.
    void take_made();
    // The row as the table has it now. Not for new rows.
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
        std::u16string name, sql_name;
        gridlet::type type;
        bool is_in_table, is_key, is_generated;
    };
    struct made_item {  // by the database
        rows::row row;
        std::size_t column;
        value item;
        std::u16string text;  // of the item
        bool was_left;        // to the database, in a new row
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
    std::vector<std::size_t> key_columns() const;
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
    bool holds_written(rows::row row, std::span<const std::size_t> columns);
    bool is_one(std::int64_t met);
    bool run(const sql& made, bool tells_keys, std::int64_t& met);
    lookup compare_with_table(rows::row row, std::span<const std::size_t> seen);
    // Tells that it has gone.
    bool is_there(lookup done);
    lookup select_row(rows::row row, bool locks, shr::db::statement& query, std::vector<value>& found);
    lookup select_by_key(std::u16string_view names, rows::row row, bool locks, shr::db::statement& query,
                         std::span<value> found);
    void add_keys(sql& to, std::span<const value> keys) const;
    bool add_key(sql& to, rows::row row);
    bool add_new_key(sql& to, rows::row row);
    void add_condition(sql& to, std::size_t column, const value& held, std::u16string_view word) const;
    // What this update has to do for it.
    status status_of(rows::row row) const { return rows_.status_for(row, into_); }
    status status_of(rows::row row, std::size_t column) const { return rows_.status_for(row, column, into_); }
    value in_table(rows::row row, std::size_t column) const { return rows_.in_table(row, column, into_); }
    bool fail(std::u16string why) { return over_.fail(std::move(why)) > 0; }

    database_access& over_;
    const definition& of_;
    rows& rows_;
    const rows::reading texts_stay_{rows_};  // whatever the scripts of its events assign
    std::vector<table_column> columns_;
    std::vector<std::size_t> table_columns_;     // of these
    std::u16string into_;                        // the database, the table and these columns
    std::vector<std::size_t> inserted_columns_;  // of the last new row, and its statement
    std::u16string insertion_;
    std::optional<bool> has_all_columns_;  // whether the table has them; not known before the first new row
    std::optional<shr::db::exact_rows> exact_;
    std::map<std::size_t, bool> take_empty_texts_;  // by column, of those where one was written
    shr::db::statement writing_, reading_;          // texts that are the same for many rows
    std::vector<value> written_keys_;               // of the row that is being changed, as the table has them
    std::list<std::u16string> written_texts_;
    std::deque<made_item> made_;
    std::vector<opened_document*> documents_;  // that were written
    std::int32_t inserted_ = 0, changed_ = 0, deleted_ = 0;
};

}  // namespace gridlet

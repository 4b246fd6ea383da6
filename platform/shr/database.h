// Databases: connections, statements and the values that travel between them and their caller.
//
// Everything goes through ODBC, which the first connection loads. What differs between databases stays behind
// this header: SQLite and PostgreSQL are known by name, other drivers are used by the standard.
//
// Every operation returns an outcome; there is no last error. A failed statement undoes itself alone, and the
// transaction goes on. A connection and its statements belong to one thread at a time.
//
// In SQL texts a parameter is a "?", texts stand in single quotes for every database, and names in double
// ones.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "shr/datetime.h"
#include "shr/decimal.h"

namespace shr::db {

enum class type : std::uint8_t {
    // stored in value::integer:
    boolean,
    byte,
    int16,
    uint16,
    int32,
    uint32,
    int64,
    // stored in value::number:
    real,
    double_,
    // stored in the members of their names; dates and times in value::moment:
    decimal,
    text,
    blob,
    date,
    time,
    datetime
};

// A parameter, or one column of a row. The type says which member is valid. Texts and blobs are not owned:
// those of a parameter are needed only during the call; those that are read from the database are valid until
// the next operation of their statement, and such a text has a 0 behind it.
struct value {
    db::type type = type::text;
    bool is_null = false;
    union {
        std::int64_t integer = 0;
        double number;
        shr_dec decimal;
        shr_datetime moment;
    };
    std::u16string_view text;
    std::span<const std::byte> blob;
};

struct [[nodiscard]] outcome {
    static constexpr std::int32_t success = 0, not_found = 100, failure = -1;

    std::int32_t code = success;
    // 0 only after success, 100 only for not_found. Never -2, which scripts use for a stopped statement.
    std::int32_t dbms_code = 0;
    std::int64_t rows = 0;   // changed by the statement; 1 for a row that was fetched
    std::u16string message;  // why it has failed

    explicit operator bool() const { return code == success; }
};

struct column {
    std::u16string name;
    db::type type;             // text where the database does not tell
    std::int32_t places = -1;  // decimal places; -1: unknown
};

struct key_column {
    std::u16string name;
    bool is_generated;  // by the database, in new rows
};

// What a connection is made to. docs/databases.md explains the texts.
struct settings {
    std::u16string source;  // a driver, a data source or an SQLite file
    std::u16string database, server, port;
    std::u16string user, password;
    std::u16string parameters;  // NAME=VALUE, NAME='VALUE', ...

    bool operator==(const settings&) const = default;
};

struct capabilities {
    bool binds_parameters = true;       // false after DisableBind=1 with a known database: use append_literal
    bool commits_at_disconnect = true;  // false after CommitOnDisconnect=No
    bool scrolls = false;               // fetches first, last and prior
    bool current_of = false;
    bool procedures = false;
    bool array_arguments = false;    // statement::call takes arrays
    bool undoes_statements = false;  // a failed statement has changed nothing
};

// What becomes of work in a transaction.
enum class fate : std::uint8_t { open, committed, lost };

class link;
class cursor;

class connection {
  public:
    connection();
    // Rolls back its open transaction. Statements that outlive the connection fail.
    ~connection();
    connection(const connection&) = delete;
    connection& operator=(const connection&) = delete;

    // Connects and logs in, with autocommit on. The message of a failure holds neither user nor password.
    outcome open(const settings& wanted);
    // Works over an ODBC connection handle that the caller has opened and will close. With the connection
    // that owns the handle as `owner`, both keep one record of the transaction that they share.
    outcome attach(void* handle, std::u16string_view parameters, const connection* owner = nullptr);
    // Replaces the parameters that this layer handles itself; the driver's stay.
    void set_parameters(std::u16string_view parameters);

    const capabilities& can() const;
    // The name that the database gives itself, such as "SQLite" or "PostgreSQL".
    const std::u16string& product() const;
    // Returns a name that is the same for all connections to one database, and for no other.
    std::u16string database_name() const;
    // Returns a handle of ODBC: kind 0 the connection, 1 the environment; any other null.
    void* native_handle(std::uint32_t kind) const;

    bool has_autocommit() const;
    // While autocommit is off a transaction is always open. To switch it on, end the transaction first.
    outcome set_autocommit(bool on);
    // With true, only commit() and rollback() end the transaction; statements that would do so fail.
    void reserve_end(bool is_reserved);
    // commit() and rollback() close the results of all statements. A failed commit rolls back.
    outcome commit();
    outcome rollback();
    // Whether a statement has changed something in a transaction that is still open.
    bool has_begun() const;
    // The caller's own number for the transaction, such as the event that has begun it; 0 when it begins.
    std::uint32_t& begun_by();
    // Whether the text surely changes nothing. A query may call a function that does.
    bool only_reads(std::u16string_view sql) const;
    // Whether other connections over the same handle have written in the transaction.
    bool has_others() const;
    // Whether only others have written in the transaction, and the handle was attached.
    bool is_of_others() const;

    // Rolls everything back, and all statements fail until the caller has ended the transaction.
    void lose_work();
    // Returns the fate of what has been done so far, which is updated later; null when the transaction has
    // changed nothing.
    std::shared_ptr<const fate> follow_work();

    // Prepares for the next user: rolls back, cuts statements off, and checks that the server still answers.
    outcome reset();

    // Messages of statements that have not failed.
    bool has_notices() const;
    std::vector<std::u16string> take_notices();

    // Reads all rows of a query, in a fraction of the time of a statement. Each row is put into `row`, as by
    // `statement::fetch_exactly`, and `take` is called, which must not use the connection. Returns false when
    // `take` does, or when the query needs a statement, with which the caller then starts again.
    [[nodiscard]] bool read_rows(std::u16string_view query, std::span<const value> parameters,
                                 std::span<value> row, const std::function<bool()>& take);

    // Appends the value as this database reads it in an SQL text, null included. Whatever the value holds, it
    // stays one operand: a negative number can't join a minus before it to a comment.
    void append_literal(std::u16string& sql, const value& given) const;
    // Returns where the parameters "?" stand: outside quotes and comments.
    std::vector<std::uint32_t> find_markers(std::u16string_view sql) const;
    // Returns the parameters of the form :name, as parts of the text, but no casts such as x::date.
    std::vector<std::u16string_view> find_names(std::u16string_view sql) const;
    // Returns the only table that a query reads, as it stands there; empty when there are none or several.
    std::u16string_view find_table(std::u16string_view sql) const;
    // Returns the column of a table that each column of a query shows; empty for what is computed. Returns
    // none at all when the query has a "*".
    std::vector<std::u16string> find_sources(std::u16string_view query) const;
    // Finds types for sums, counts and the like in the query's text, since SQLite has none for them.
    void find_types(std::u16string_view query, std::span<column> columns) const;
    // Finds the columns of the primary key; none where the database is not known.
    outcome find_keys(std::u16string_view table, std::vector<key_column>& found);
    // Whether an insert that reports no row has made none. Views, rules and triggers may put it elsewhere.
    bool counts_rows_of(std::u16string_view table);
    // Whether the column can hold an empty text. In PostgreSQL ids, addresses, JSON and the like can't.
    bool takes_empty_text(std::u16string_view table, std::u16string_view column);

  private:
    friend class statement;
    friend class whole_work;
    std::unique_ptr<link> link_;
};

// Makes several statements take effect as a whole or not at all, also with autocommit and within a
// transaction. Results of other statements stay open. When a repeated statement that writes has failed, the
// caller has to take the work back: rows before may be gone. When a script commits, rolls back or disconnects
// meanwhile, this work is undone first, with what scripts have written in it: then the commit fails.
class whole_work {
  public:
    explicit whole_work(connection& over) : over_(over) {}
    ~whole_work();  // takes the work back unless keep() has been called
    whole_work(const whole_work&) = delete;
    whole_work& operator=(const whole_work&) = delete;

    outcome begin();
    bool is_open() const { return link_; }
    outcome keep();
    outcome take_back();
    void let_others_run(bool they_run) { others_run_ = they_run; }

  private:
    friend class connection;
    friend class link;
    enum class kind : std::uint8_t { own_transaction, first_in_transaction, within_transaction };

    link* close();
    outcome run(link& over, std::u16string_view word) const;

    connection& over_;      // the connection that begin() uses
    link* link_ = nullptr;  // null unless the work is open
    kind kind_ = kind::own_transaction;
    bool others_run_ = false, others_have_written_ = false, is_first_change_ = false;
    std::u16string savepoint_;
    std::size_t followed_ = 0;  // count of followed fates before this work began
};

enum class direction : std::uint8_t { next, first, last, prior };

// An argument of a stored procedure that is called like a routine.
struct argument {
    db::value value;  // of an array only the type is used
    bool is_output = false;
    bool is_array = false;
    std::vector<db::value> items;
};

// Runs SQL texts, one after the other, and holds the result of the last. It is cheap to make, and any number
// of statements may have results at a time.
class statement {
  public:
    explicit statement(connection& over);
    // Makes a statement that keeps texts prepared, to run them again and again with other values.
    static statement repeated(connection& over);
    ~statement();
    statement(statement&&) noexcept;
    statement& operator=(statement&&) noexcept;

    // Runs any statement. When it changes no row, it succeeds with 0 rows. Blobs may have any size.
    outcome execute(std::u16string_view sql, std::span<const value> parameters = {});
    // Runs an insert of one row. Reads what these columns of the table then hold into `made`, in the types
    // that its values have; null where that can't be found out. All names are as statements write them.
    outcome insert(std::u16string_view sql, std::span<const value> parameters, std::u16string_view table,
                   std::span<const std::u16string> columns, std::span<value> made);
    // Runs an update of one row, and reads these columns as `insert` does, where the database returns them.
    outcome update(std::u16string_view sql, std::span<const value> parameters, std::u16string_view table,
                   std::span<const std::u16string> columns, std::span<value> made);
    // Runs the query of a cursor, whose rows can be fetched in every direction. After a query FOR UPDATE they
    // may only go forward, but execute_current_of can use the cursor.
    outcome open(std::u16string_view sql, std::span<const value> parameters = {});
    // Runs a text that ends with WHERE CURRENT OF and a name, which is replaced by the cursor's.
    outcome execute_current_of(const statement& opened, std::u16string_view sql,
                               std::span<const value> parameters = {});
    // The text is [EXEC[UTE]] NAME, then the arguments with or without parentheses; an argument may be
    // [@]NAME = VALUE, and may have OUT[PUT] behind it. The results are the procedure's result sets and then,
    // when it has outputs, one row of these. A text that is a query or a CALL runs as it is.
    outcome execute_procedure(std::u16string_view text, std::span<const value> parameters = {});
    // Calls a procedure or function. Outputs and the result are converted to the types that they have before.
    outcome call(std::u16string_view name, std::span<argument> arguments, value* wanted);
    // Finds the columns of a text's result without running it. Its parameters need no values.
    outcome describe(std::u16string_view sql);

    // Columns of the current result; none when there is none.
    std::span<const column> columns() const;
    // Fetches a row, and converts each column to the type that its value in `row` has. Integers drop a
    // fraction; what is no value of the type, or too large, is a failure. Reuse `row` to allocate nothing.
    outcome fetch(std::span<value> row, direction where = direction::next);
    // Fetches the next row. Here a fraction is a failure where an integer is wanted.
    outcome fetch_exactly(std::span<value> row);
    // Goes on to the next result that has columns; not_found when there is none.
    outcome next_result();
    // Undoes the last execution if its transaction is open. If that fails, the next statement fails as well.
    void undo();
    // Drops the results. The next execution and the destructor do so, too.
    void close();

  private:
    std::unique_ptr<cursor> cursor_;
};

// Returns a name in double quotes, where it may have any characters.
std::u16string name_in_quotes(std::u16string_view name);

}  // namespace shr::db

// Databases: connections, statements and the values that travel between them and their caller.
//
// Everything goes through ODBC, which is loaded by the first connection. What differs between databases stays
// behind this header: SQLite and PostgreSQL are known by name, any other driver is taken by the standard.
//
// Every operation answers with an outcome; nothing is kept as a last error. A failed statement undoes itself
// alone, and the transaction goes on. A connection and its statements belong to one thread at a time.
//
// In an SQL text a parameter is a "?". Texts stand in single quotes for every database, and double quotes
// enclose names.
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
    // In value::integer.
    boolean,
    byte,
    int16,
    uint16,
    int32,
    uint32,
    int64,
    // In value::number.
    real,
    double_,
    // In the members of their names; dates and times in value::moment.
    decimal,
    text,
    blob,
    date,
    time,
    datetime
};

// A parameter, or one column of a row. The type says which member counts. Texts and blobs are not owned:
// those of a parameter are the caller's and are needed only during the call; those that the layer gives stay
// until the next operation of their statement, and a text has an ending 0 behind it.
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
    // 0 with success alone, 100 with not_found. Never -2, which stands for a statement that a script stopped.
    std::int32_t dbms_code = 0;
    std::int64_t rows = 0;   // changed by the statement; 1 for a row that was fetched
    std::u16string message;  // of a failure

    explicit operator bool() const { return code == success; }
};

struct column {
    std::u16string name;
    db::type type;             // text where the database does not tell
    std::int32_t places = -1;  // of a decimal; -1: not told
};

struct key_column {
    std::u16string name;
    bool is_generated;  // by the database, in new rows
};

// What a connection is made of. docs/databases.md tells what the texts may be.
struct settings {
    std::u16string source;  // a driver, a data source or an SQLite file
    std::u16string database, server, port;
    std::u16string user, password;
    std::u16string parameters;  // NAME=VALUE, NAME='VALUE', ...

    bool operator==(const settings&) const = default;
};

struct capabilities {
    bool binds_parameters = true;  // false after DisableBind=1: values are to be written with append_literal
    bool commits_at_disconnect = true;  // false after CommitOnDisconnect=No
    bool scrolls = false;               // fetches first, last and prior
    bool current_of = false;
    bool procedures = false;
    bool array_arguments = false;    // of statement::call
    bool undoes_statements = false;  // one that fails has changed nothing
};

// What becomes of work in a transaction.
enum class fate : std::uint8_t { open, committed, lost };

class link;
class cursor;

class connection {
  public:
    connection();
    // Rolls back what it has begun. Statements that outlive the connection fail.
    ~connection();
    connection(const connection&) = delete;
    connection& operator=(const connection&) = delete;

    // Connects and logs in, with autocommit on. The message of a failure holds neither user nor password.
    outcome open(const settings& wanted);
    // Works over an ODBC connection handle that the caller has opened and will close. With the connection
    // that owns the handle as `owner`, both keep one record of the transaction that they share.
    outcome attach(void* handle, std::u16string_view parameters, const connection* owner = nullptr);
    // Takes those of the parameters anew that the layer itself knows.
    void set_parameters(std::u16string_view parameters);

    const capabilities& can() const;
    // As the database calls itself: "SQLite", "PostgreSQL".
    const std::u16string& product() const;
    // The same for all connections to one database, and for no other.
    std::u16string database_name() const;
    // Handle of ODBC: kind 0 the connection, 1 the environment; else null.
    void* native_handle(std::uint32_t kind) const;

    bool has_autocommit() const;
    // While autocommit is off a transaction is always open. To switch it on, end the transaction first.
    outcome set_autocommit(bool on);
    // Whether only these end the transaction, and no statement can.
    void reserve_end(bool is_reserved);
    // Both close the results of all statements. What can't be committed is rolled back.
    outcome commit();
    outcome rollback();
    // Whether a statement has changed something in a transaction that is still open.
    bool has_begun() const;
    // A number that the connection's user may keep with the transaction, such as the event that has begun it.
    // It is 0 for each new transaction.
    std::uint32_t& begun_by();
    // Whether the text surely changes nothing. A query may call a function that does.
    bool only_reads(std::u16string_view sql) const;
    // Whether others have written in it over the same handle.
    bool has_others() const;
    // Whether only they have, and the handle is theirs.
    bool is_of_others() const;

    // Rolls everything back, and all statements fail until the caller has ended the transaction.
    void lose_work();
    // Of what has been done so far, and kept up to date; null when that counts already.
    std::shared_ptr<const fate> follow_work();

    // Makes it fit for its next user: rolls back, cuts its statements off, and asks whether the server is
    // still there.
    outcome reset();

    // Messages that came with statements without being their failure.
    bool has_notices() const;
    std::vector<std::u16string> take_notices();

    // All rows of a query, each in `row` and given to `take`, as `statement::fetch_exactly` has them, but in
    // a fraction of its time. `take` leaves the connection alone. False where only a statement can do it, or
    // tell what is wrong, and when `take` gives it up: the caller begins anew with one.
    [[nodiscard]] bool read_rows(std::u16string_view query, std::span<const value> parameters,
                                 std::span<value> row, const std::function<bool()>& take);

    // Appends the value as this database reads it in an SQL text, null included. Whatever the value holds, it
    // stays one operand: a negative number can't join a minus before it to a comment.
    void append_literal(std::u16string& sql, const value& given) const;
    // Where the "?" stand that are parameters: outside quotes of any kind and outside comments.
    std::vector<std::uint32_t> find_markers(std::u16string_view sql) const;
    // Names behind a ":" with it, in the same places; parts of the text. Not those of a cast, as in x::date.
    std::vector<std::u16string_view> find_names(std::u16string_view sql) const;
    // The only table that a query reads, as it names it; empty when there are none or several.
    std::u16string_view find_table(std::u16string_view sql) const;
    // The column of a table that each column of a query shows, as the database knows it; empty for what is
    // computed. None at all where the query does not name them.
    std::vector<std::u16string> find_sources(std::u16string_view query) const;
    // SQLite tells no type of what a query computes: here sums, counts and the like get one by its text.
    void find_types(std::u16string_view query, std::span<column> columns) const;
    // The columns of its primary key; none where the database is not known.
    outcome find_keys(std::u16string_view table, std::vector<key_column>& found);
    // Whether an insert that tells of no row has left it out. Views, rules and triggers that share a table
    // out may have put it elsewhere.
    bool counts_rows_of(std::u16string_view table);
    // Whether the type of the column has an empty text. Those of PostgreSQL for ids, addresses, JSON and the
    // like, which travel as texts, have none.
    bool takes_empty_text(std::u16string_view table, std::u16string_view column);

  private:
    friend class statement;
    friend class whole_work;
    std::unique_ptr<link> link_;
};

// What several statements do, as a whole or not at all, also with autocommit and within a transaction.
// Results of other statements stay open. A script that commits, rolls back or disconnects meanwhile first
// takes this work back, with what scripts have written in it: then the commit fails.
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

    connection& over_;      // when it begins
    link* link_ = nullptr;  // while it is open
    kind kind_ = kind::own_transaction;
    bool others_run_ = false, others_have_written_ = false, is_first_change_ = false;
    std::u16string savepoint_;
    std::size_t followed_ = 0;  // before it
};

enum class direction : std::uint8_t { next, first, last, prior };

// An argument of a stored procedure that is called like a routine.
struct argument {
    db::value value;  // of an array only the type counts
    bool is_output = false;
    bool is_array = false;
    std::vector<db::value> items;
};

// Runs SQL texts, one after the other, and holds the result of the last. It is cheap to make, and any number
// of them may have results at a time.
class statement {
  public:
    explicit statement(connection& over);
    // Keeps the texts prepared that it runs again and again, with other values each time.
    static statement repeated(connection& over);
    ~statement();
    statement(statement&&) noexcept;
    statement& operator=(statement&&) noexcept;

    // Any statement. One that changes no row is a success with 0 rows. Blobs of any size are ordinary
    // parameters and columns.
    outcome execute(std::u16string_view sql, std::span<const value> parameters = {});
    // An insert of one row. Reads what the database has put into these columns of the table, in the types
    // that the values have; they are null where that can't be found out. All names are as statements write
    // them.
    outcome insert(std::u16string_view sql, std::span<const value> parameters, std::u16string_view table,
                   std::span<const std::u16string> columns, std::span<value> made);
    // An update of one row. Reads what these columns hold then, as `insert` does, where the database tells
    // it.
    outcome update(std::u16string_view sql, std::span<const value> parameters, std::u16string_view table,
                   std::span<const std::u16string> columns, std::span<value> made);
    // As `execute`, for the query of a cursor, whose rows can be fetched in every direction. One that says
    // FOR UPDATE can be used by execute_current_of instead, and may go forward only.
    outcome open(std::u16string_view sql, std::span<const value> parameters = {});
    // The text ends with WHERE CURRENT OF and a name, for which the layer puts in that of the cursor.
    outcome execute_current_of(const statement& opened, std::u16string_view sql,
                               std::span<const value> parameters = {});
    // The text is [EXEC[UTE]] NAME, then the arguments with or without parentheses; an argument may be
    // [@]NAME = VALUE, and may have OUT[PUT] behind it. The results are the procedure's result sets and then,
    // when it has outputs, one row of these. A text that is a query or a CALL runs as it is.
    outcome execute_procedure(std::u16string_view text, std::span<const value> parameters = {});
    // Calls a procedure or function. Outputs and the result, if one is wanted, are given in the types that
    // they have before.
    outcome call(std::u16string_view name, std::span<argument> arguments, value* wanted);
    // Finds the columns that a text would give, and changes nothing. Its parameters need no values.
    outcome describe(std::u16string_view sql);

    // Columns of the current result; none when there is none.
    std::span<const column> columns() const;
    // The row has a value for each column, whose type the caller has set; the layer converts to it. Numbers
    // lose their fraction on the way to an integer; what is no value of the type, or too large, is a failure.
    // Keep the row from fetch to fetch: nothing is allocated then.
    outcome fetch(std::span<value> row, direction where = direction::next);
    // The next row; a number with a fraction is a failure where an integer is wanted.
    outcome fetch_exactly(std::span<value> row);
    // Goes on to the next result that has columns; not_found when there is none.
    outcome next_result();
    // Takes back what the last execution has written, when its transaction is still open. What fails then has
    // lost the transaction, as the next statement tells.
    void undo();
    // Drops the results. The next execution and the destructor do so, too.
    void close();

  private:
    std::unique_ptr<cursor> cursor_;
};

// As SQL texts write a name that may hold anything.
std::u16string name_in_quotes(std::u16string_view name);

}  // namespace shr::db

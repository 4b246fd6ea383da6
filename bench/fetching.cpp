// A million rows of three columns, fetched into the variables of a script and into the bound buffers of a
// plain ODBC program, one after the other. Both connect, run the query and read all of it. The script may
// take twice as long; it also pays for its process.
#include <benchmark/benchmark.h>
#include <spawn.h>
#include <sql.h>
#include <sqlext.h>

#include <chrono>

#include "../tests/folders.h"
#include "../tests/postgres.h"

namespace {

constexpr long row_count = 1'000'000;

void require(bool holds) {
    if (!holds) std::abort();
}

// Every row has a name and an amount above zero, which fetch_plainly relies on when it counts. Row
// 4 is 4, 'Customer number 4' and 1.0.
void fill(const shr::db::settings& login) {
    shr::db::connection connection;
    require(bool(connection.open(login)));
    for (const char16_t* each :
         {u"create table people (id integer, name varchar(40), amount double precision)",
          u"insert into people with recursive n (i) as (select 1 union all select i + 1 from n where i < "
          u"1000000) "
          u"select i, 'Customer number ' || i, i * 0.25 from n"})
        require(bool(shr::db::statement(connection).execute(each)));
}

void fetch_plainly(std::string connect_text) {
    SQLHANDLE environment, connection, statement;
    // The 40 characters of the column and the closing null make 41.
    SQLCHAR query[] = "select id, name, amount from people", name[41];
    SQLINTEGER id;
    SQLDOUBLE amount;
    SQLLEN lengths[3];
    SQLAllocHandle(SQL_HANDLE_ENV, nullptr, &environment);
    // The version has to be set before a connection can be allocated from the environment.
    SQLSetEnvAttr(environment, SQL_ATTR_ODBC_VERSION, reinterpret_cast<SQLPOINTER>(SQL_OV_ODBC3), 0);
    SQLAllocHandle(SQL_HANDLE_DBC, environment, &connection);
    require(
        SQL_SUCCEEDED(SQLDriverConnect(connection, nullptr, reinterpret_cast<SQLCHAR*>(connect_text.data()),
                                       SQL_NTS, nullptr, 0, nullptr, SQL_DRIVER_NOPROMPT)));
    SQLAllocHandle(SQL_HANDLE_STMT, connection, &statement);
    SQLExecDirect(statement, query, SQL_NTS);
    // Every fetch writes the next row into these same variables, so they must live until the last
    // one.
    SQLBindCol(statement, 1, SQL_C_SLONG, &id, sizeof id, &lengths[0]);
    SQLBindCol(statement, 2, SQL_C_CHAR, name, sizeof name, &lengths[1]);
    SQLBindCol(statement, 3, SQL_C_DOUBLE, &amount, sizeof amount, &lengths[2]);
    // Counts the rows with a name and a positive amount, so the fetched values are really looked
    // at. It also catches a failed query, which leaves the count at 0.
    long rows = 0;
    while (SQL_SUCCEEDED(SQLFetch(statement))) rows += name[0] && amount > 0;
    require(rows == row_count);
    // The order is fixed by ODBC: the statement goes first, and a connection must be closed before
    // its handle can be freed.
    SQLFreeHandle(SQL_HANDLE_STMT, statement);
    SQLDisconnect(connection);
    SQLFreeHandle(SQL_HANDLE_DBC, connection);
    SQLFreeHandle(SQL_HANDLE_ENV, environment);
}

void fetch_by_script(const shr::db::settings& login) {
    std::string launcher = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "orvant";
    // Each field ends with a bar, even an empty one, so that the script finds every field at its
    // place. The password is not among them; it travels in the environment that posix_spawn passes
    // on.
    std::string texts =
        win::to_utf8(login.source + u'|' + login.database + u'|' + login.server + u'|' + login.user + u'|');
    const std::string program = source_folder("/bench/quillon/fetching");
    const char* arguments[] = {"orvant", program.c_str(), texts.c_str(), nullptr};
    pid_t child;
    int status;
    // The steps depend on each other: the child is waited for only if it was started, and a status
    // of 0 means that it ended normally with exit code 0.
    require(
        !posix_spawn(&child, launcher.c_str(), nullptr, nullptr, const_cast<char**>(arguments), environ) &&
        waitpid(child, &status, 0) == child && status == 0);
}

double seconds_of(auto run) {
    auto start = std::chrono::steady_clock::now();
    run();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// Takes the best time of each, since other work of the machine only adds time.
void compare(benchmark::State& state, const shr::db::settings& login, const std::u16string& connect_text) {
    fill(login);
    // Both start above any real time, so the first round replaces them. The two programs take
    // turns within a round, so a slow spell of the machine does not hit just one of them.
    double plain = 1e9, script = 1e9;
    for (auto _ : state) {
        plain = std::min(plain, seconds_of([&] { fetch_plainly(win::to_utf8(connect_text)); }));
        script = std::min(script, seconds_of([&] { fetch_by_script(login); }));
    }
    state.counters = {{"plain", plain}, {"script", script}, {"ratio", script / plain}};
}

void sqlite(benchmark::State& state) {
    // The process number keeps the files of two runs at the same time apart.
    auto file = std::filesystem::temp_directory_path() / ("fetching" + std::to_string(getpid()) + ".db");
    compare(state, {file.u16string()}, u"driver=libsqlite3odbc.so;database=" + file.u16string());
    std::filesystem::remove(file);
}

void postgresql(benchmark::State& state) {
    postgres_server server;
    shr::db::settings login = server.new_database();
    // Neither the connect text nor the script's argument contains the password, so this has to be
    // set before compare connects.
    setenv("PGPASSWORD", win::to_utf8(login.password).c_str(), 1);
    compare(state, login,
            u"driver=psqlodbcw.so;database=" + login.database + u";server=" + login.server + u";uid=" +
                login.user);
}

// The fixed number of rounds keeps the library from calling the function several times to find
// one, which would fill a new table each time.
BENCHMARK(sqlite)->Iterations(7)->Unit(benchmark::kSecond);
BENCHMARK(postgresql)->Iterations(7)->Unit(benchmark::kSecond);

}  // namespace

BENCHMARK_MAIN();

// A Gridlet with a million rows of ten columns, half of them texts.
#include <benchmark/benchmark.h>

#include <malloc.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <numeric>

#include "gridlet/compute/calculator.h"
#include "gridlet/database/access.h"
#include "gridlet/exchange/json.h"
#include "gridlet/exchange/text.h"
#include "shr/textview.h"

namespace {

using gridlet::buffer;
using gridlet::value;

// Times sorting, group sums, filtering, CSV and JSON exchange, and saving to and retrieving from
// SQLite on made-up rows. A bills object reads this definition text, makes a row store with its
// columns and fills it from a generator with a fixed seed. The first three benchmarks share one
// million rows through million(), so each has to set the sort or filter it needs and cope with
// what the one before left behind. The exchange and saving benchmarks use sets of 100,000 rows,
// and the database lives in a temporary file owned by books.
constexpr std::u16string_view definition =
    u"update bills\nlong id key\nstring city, customer, street, state, note\ndecimal{2} amount\nlong pieces\n"
    u"date since\ndouble weight\ncomputed share = amount / sum(amount, 1)\ngroup city\n";

// Keeps freed memory for later use, as programs do.
const bool keeps_memory = mallopt(M_MMAP_THRESHOLD, 32 << 20) && mallopt(M_TRIM_THRESHOLD, 64 << 20);

// The order of the members matters, as they are initialized in the order of declaration: reading
// the definition needs mistakes, the row store needs the columns of the definition, and the
// calculator is given both.
struct bills {
    quillon::report mistakes;
    // The leading :: reaches the text at the top, as the plain name means this member within the
    // struct.
    gridlet::definition definition = gridlet::read(::definition, mistakes);
    gridlet::rows rows;
    gridlet::calculator calculator{definition, rows, nullptr};

    // A count of 0 gives an empty store that already has its columns, which is what the reading
    // and retrieving benchmarks fill.
    explicit bills(std::size_t count) : rows(types()) {
        std::uint32_t random = 1;
        const auto below = [&](std::uint32_t limit) {
            // The multiplication wraps at 32 bits, and the division drops the 16 low bits, which
            // vary least in such a generator. That leaves 0 to 65535 before the remainder is
            // taken. The first call turns 1 into 1015568748, then 15496, so below(2600) gives 2496
            // and the first row gets "City 2496".
            return (random = random * 1664525 + 1013904223) / 65536 % limit;
        };
        for (std::size_t i = 0; i < count; ++i) {
            const auto row = rows.insert(buffer::main, i, gridlet::status::unchanged);
            const auto fill_text = [&](std::size_t column, std::u16string_view word, std::uint32_t number) {
                const std::u16string text = std::u16string(word) + shr::digits(number);
                value given;
                given.text = text;
                (void)rows.fill(row, column, given);
            };
            const auto fill_number = [&](std::size_t column, std::int64_t number) {
                value given{gridlet::type::int64};
                given.integer = number;
                (void)rows.fill(row, column, given);
            };
            fill_number(0, static_cast<std::int64_t>(i));
            fill_text(1, u"City ", below(2600));
            // One draw has at most 65,536 different results, so two are joined to reach numbers up
            // to 49999 * 20 + 19 = 999,999.
            fill_text(2, u"Customer ", below(50000) * 20 + below(20));
            fill_text(3, u"Long Street ", below(60000));
            fill_text(4, u"s", below(4));
            fill_text(5, u"", below(30));
            value amount{gridlet::type::decimal};
            // Joins two draws again, for numbers up to 599,999; the 2 agrees with decimal{2} in
            // the definition.
            shr::small_decimal::put_together(amount.decimal, below(60000) * 10 + below(10), 2);
            (void)rows.fill(row, 6, amount);
            fill_number(7, below(100));
            // Column 8, the date, is left as insert made it.
            fill_number(9, below(1000));
        }
    }
    // The column numbers used for filling are places in this list, so moving a column in the
    // definition text means changing the constructor too.
    std::vector<gridlet::column_type> types() const {
        std::vector<gridlet::column_type> found;
        for (const auto& each : definition.elements)
            if (each.kind == gridlet::kinds::column) found.push_back(each.type);
        return found;
    }
};

// The set is built at the first call and kept until the program ends. Callers change its sort, its
// filter and the order of its rows for each other.
bills& million() {
    static bills all(1'000'000);
    return all;
}

void sort(benchmark::State& state) {
    (void)million().calculator.set_sort(u"amount");
    std::vector<gridlet::rows::row> as_retrieved(million().rows.count(buffer::main));
    // Takes the rows to be numbered from 0 in the order in which they were inserted.
    std::iota(as_retrieved.begin(), as_retrieved.end(), 0u);
    for (auto _ : state) {
        // Without this, each pass after the first would sort rows that are already in order. The
        // time it takes is part of the result.
        million().rows.arrange(buffer::main, as_retrieved);
        benchmark::DoNotOptimize(million().calculator.sort());
    }
}
BENCHMARK(sort)->Unit(benchmark::kMillisecond);

void sum_groups(benchmark::State& state) {
    (void)million().calculator.set_sort(u"");
    (void)million().calculator.sort();
    // The computed share stands last in the definition, after the ten columns.
    const auto share = million().definition.elements.size() - 1;
    for (auto _ : state) {
        (void)million().rows.all(buffer::main);  // counts as a change, which discards the sums
        // Asking for a single row is enough, because its share needs sum(amount, 1), which must be
        // summed again after the change above.
        benchmark::DoNotOptimize(million().calculator.compute(share, buffer::main, 5));
    }
}
BENCHMARK(sum_groups)->Unit(benchmark::kMillisecond);

void filter(benchmark::State& state) {
    for (auto _ : state) {
        (void)million().calculator.set_filter(u"city >= 'City 2' and amount > 500.5");
        benchmark::DoNotOptimize(million().calculator.filter());
        // Brings all rows back while the clock stands still, so that each pass filters the full
        // million.
        state.PauseTiming();
        (void)million().calculator.set_filter(u"");
        (void)million().calculator.filter();
        state.ResumeTiming();
    }
}
BENCHMARK(filter)->Unit(benchmark::kMillisecond);

// Measures reading 100,000 rows in a form for other programs, or writing them when `read` is null.
void exchange(benchmark::State& state, const auto& write, const auto& read) {
    // Each pair of write and read is an instantiation of its own and so has its own static set.
    static bills some(100'000);
    const std::u16string text = write(some);
    for (auto _ : state) {
        // The choice must be made at compile time, since a null pointer can't be called and the
        // other branch would not compile.
        if constexpr (std::is_null_pointer_v<std::remove_cvref_t<decltype(read)>>) {
            benchmark::DoNotOptimize(write(some));
        } else {
            // A fresh target for each pass keeps the count at 100,000; making and destroying it is
            // measured too.
            bills into(0);
            std::u16string mistake;
            if (read(into, text, mistake) != 100'000) std::abort();
        }
    }
}

constexpr auto to_csv = [](const bills& from) {
    return gridlet::write_text(from.definition, from.rows, {u",", u"\"", u"\r\n"}, false);
};
// The separator, quote and line end must be those of to_csv, whose text is read here.
constexpr auto from_csv = [](bills& into, std::u16string_view text, std::u16string& mistake) {
    return gridlet::read_text(into.definition, into.rows, text, {u",", u"\"", u"\r\n"}, {}, mistake, {});
};
constexpr auto to_json = [](const bills& from) {
    return gridlet::write_json(from.definition, from.rows, {});
};
constexpr auto from_json = [](bills& into, std::u16string_view text, std::u16string& mistake) {
    return gridlet::read_json(into.definition, into.rows, text, {}, true, mistake);
};
void write_csv(benchmark::State& state) { exchange(state, to_csv, nullptr); }
void read_csv(benchmark::State& state) { exchange(state, to_csv, from_csv); }
void write_json(benchmark::State& state) { exchange(state, to_json, nullptr); }
void read_json(benchmark::State& state) { exchange(state, to_json, from_json); }
BENCHMARK(write_csv)->Unit(benchmark::kMillisecond);
BENCHMARK(read_csv)->Unit(benchmark::kMillisecond);
BENCHMARK(write_json)->Unit(benchmark::kMillisecond);
BENCHMARK(read_json)->Unit(benchmark::kMillisecond);

// Returns how much memory this process has.
double resident_mib() {
    // The file counts in pages, and its second number is the resident part: 25,600 pages of 4,096
    // bytes give 100 MiB.
    long all = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> all >> resident;
    return static_cast<double>(resident) * static_cast<double>(sysconf(_SC_PAGESIZE)) / (1 << 20);
}

// An SQLite file with an empty table for the bills.
class books {
  public:
    books() {
        std::filesystem::remove(file_);
        if (!connection_.open({file_.u16string()})) std::abort();
        // The connection is a member of books, so the shared pointer gets a deleter that does
        // nothing.
        access.use([this] { return std::shared_ptr<shr::db::connection>(&connection_, [](auto*) {}); });
        run(u"create table bills (id integer primary key, city text, customer text, street text, state text, "
            u"note text, amount numeric(12,2), pieces integer, since date, weight double)");
    }
    // Runs before the connection is destroyed, so the file is still open; Linux then frees its
    // space once it is closed.
    ~books() { std::filesystem::remove(file_); }
    void run(std::u16string_view sql) {
        if (!shr::db::statement(connection_).execute(sql)) std::abort();
    }

    gridlet::database_access access{[](auto...) { return 0; }, [](auto) { return false; }};

  private:
    // The process number keeps programs that run side by side apart, but two books in one process
    // would share the file.
    const std::filesystem::path file_ =
        std::filesystem::temp_directory_path() / ("gridlets" + std::to_string(getpid()) + ".db");
    shr::db::connection connection_;
};

void save(benchmark::State& state, const auto& change) {
    books to;
    bills some(100'000);
    gridlet::opened_documents none;
    const auto write = [&] {
        if (to.access.update(some.definition, some.rows, none, true) != gridlet::answer::done) std::abort();
    };
    // The table is emptied first, as inserting the same ids again would break its primary key.
    const auto renew = [&] {
        to.run(u"delete from bills");
        for (const auto row : some.rows.list(buffer::main))
            some.rows.set_status(row, gridlet::status::new_changed);
    };
    // Fills the table before the measurement, so that save_edited finds its rows there.
    renew();
    write();
    int round = 0;
    for (auto _ : state) {
        state.PauseTiming();
        change(some.rows, renew, ++round);
        state.ResumeTiming();
        write();
    }
}
// Saves all rows, as after an import.
void save_new(benchmark::State& state) {
    save(state, [](gridlet::rows&, const auto& renew, int) { renew(); });
}
// Edits the note of every hundredth row, 0 to 99,900. The round is part of the text, so each pass
// brings a new value.
void save_edited(benchmark::State& state) {
    save(state, [](gridlet::rows& rows, const auto&, int round) {
        const std::u16string text = u"seen " + shr::digits(round);
        value note;
        note.text = text;
        for (std::size_t i = 0; i < 1000; ++i)
            if (!rows.set(rows.at(buffer::main, i * 100), 5, note)) std::abort();
    });
}
BENCHMARK(save_new)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(save_edited)->Iterations(10)->Unit(benchmark::kMillisecond);

// Retrieves a million rows from SQLite.
void retrieve(benchmark::State& state) {
    books from;
    // SQLite makes the rows itself. Remainder and division go from left to right: row 600,001 gets
    // 1 / 100.0 = 0.01 as its amount.
    from.run(
        u"insert into bills with recursive n (i) as (select 1 union all select i + 1 from n where i < "
        u"1000000) select i, 'City ' || (i * 7 % 2600), 'Customer ' || i, 'Long Street ' || (i % 60000), "
        u"'s' || (i % 4), i % 30, i % 600000 / 100.0, i % 100, '2026-01-02', i % 1000 / 8.0 from n");
    bills into(0);
    // The star relies on the table having its columns in the order of the definition.
    into.definition.select = u"select * from bills";
    const double before = resident_mib();
    for (auto _ : state)
        if (from.access.retrieve(into.definition, into.rows, {}) != 1'000'000) std::abort();
    // The rows are still held here and so are counted, while memory taken by the insert was
    // already in the first reading.
    state.counters["MiB"] = resident_mib() - before;
}
BENCHMARK(retrieve)->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();

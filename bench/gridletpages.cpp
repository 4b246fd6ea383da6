// Measures how long a Gridlet takes to paint 50 rows in the middle of a million, and to print 50 rows. Each
// row has 8 items.
#include <benchmark/benchmark.h>

#include "../tests/gridlet/host.h"
#include "gridlet/operations/object.h"
#include "shr/textview.h"

namespace {

// The number is made from the host and the object is found by the number, so the order of the
// members matters.
struct bills {
    tests::host host;
    gridlet::number number = gridlet::make_gridlet(host);
    std::shared_ptr<gridlet::object> it = gridlet::find_gridlet(number);

    explicit bills(std::size_t rows) {
        std::u16string mistakes, lines;
        // Seven items are read from the text and the eighth, tax, is computed, so a line below has
        // seven fields.
        const bool is_made = it->define(
            u"long id\nstring{20} city\nstring{30} customer\nstring{30} street\nstring{1} state values 'o' = "
            u"'open', 'p' = 'paid'\ndecimal{2} amount format '#,##0.00'\ndate since\n"
            u"computed tax = amount * 0.19 format '#,##0.00'\n",
            mistakes, {});
        for (std::size_t i = 0; i < rows; ++i) {
            // Since 7919 shares no factor with 100000, the numbers are scattered and repeat only
            // after 100,000 rows. Row 1 becomes "7919,City 79,Customer 7919,Long Street
            // 7919,o,7919.25,2026-01-02"; every third row, from row 0 on, is paid.
            const std::u16string number = shr::digits(static_cast<std::int64_t>(i * 7919 % 100000));
            lines += number + u",City " + number.substr(0, 2) + u",Customer " + number + u",Long Street " +
                     number + (i % 3 ? u",o," : u",p,") + number + u".25,2026-01-02\n";
        }
        if (!is_made || it->import_text(lines, 2, {}) < 0) std::abort();
    }
    ~bills() { gridlet::end_gridlet(number); }
};

void paint_rows(benchmark::State& state) {
    bills all(1'000'000);
    gridlet::layout& layout = all.it->layout();
    draw::picture screen({1000, 1200}, draw::white);
    std::int64_t top = layout.height() / 2;
    for (auto _ : state) {
        draw::painter on(screen);
        // Moves on by 22, so no round paints the same strip as the last. The strip of 50 * 22 =
        // 1100 fits into the picture's height of 1200.
        top += 22;
        for (const gridlet::band_place& each : layout.bands(top, top + 50 * 22)) {
            // Bands are placed within the whole layout, so top is subtracted: a band at top + 44
            // is painted at 44. The returned object is kept in a variable so that it lasts until
            // the band is painted.
            const auto there = on.move_origin({0, static_cast<int>(each.top - top)});
            layout.paint(on, each, 1000);
        }
    }
}
BENCHMARK(paint_rows)->Unit(benchmark::kMillisecond);

void print_page(benchmark::State& state) {
    bills all(50);
    for (auto _ : state) {
        std::string pdf;
        if (all.it->get_pdf(pdf) != 1) std::abort();
    }
}
BENCHMARK(print_page)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();

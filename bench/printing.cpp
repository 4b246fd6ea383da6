// A list of 1,000 pages, and the same texts by cairo alone.
#include <benchmark/benchmark.h>
#include <cairo-pdf.h>

#include <string>

#include "draw/font.h"
#include "draw/printjob.h"

namespace {

constexpr int page_count = 1000, lines_of_a_page = 60;

std::string line_of(int page, int line) {
    return "Row " + std::to_string(page * lines_of_a_page + line) + " of the orders, with a price of 12.50";
}

void print_list(benchmark::State& state) {
    // Found once, outside the timed loop.
    const auto font = draw::find_font({.face = u"Liberation Mono", .pixels = 139});
    for (auto _ : state) {
        const auto job = draw::print_job::open(u"List", {.file = u"/dev/null", .paper = "iso_a4_210x297mm"});
        for (int page = 0; page < page_count; ++page) {
            for (int line = 0; line < lines_of_a_page; ++line) {
                const std::string text = line_of(page, line);
                job->page().write({500, 500 + line * 170, 8000, 670 + line * 170},
                                  std::u16string(text.begin(), text.end()), *font, draw::black);
            }
            job->next_page();
        }
        if (!job->close()) state.SkipWithError("not printed");
    }
}
BENCHMARK(print_list)->Unit(benchmark::kMillisecond);

void cairo_list(benchmark::State& state) {
    for (auto _ : state) {
        // A4 in points, the unit of a PDF surface.
        cairo_surface_t* const paper = cairo_pdf_surface_create("/dev/null", 595, 842);
        cairo_t* const on = cairo_create(paper);
        for (int page = 0; page < page_count; ++page) {
            cairo_select_font_face(on, "Liberation Mono", CAIRO_FONT_SLANT_NORMAL, CAIRO_FONT_WEIGHT_NORMAL);
            cairo_set_font_size(on, 10);
            for (int line = 0; line < lines_of_a_page; ++line) {
                // 36 and 12.24 are 500 and 170 of print_list times 0.072, so the left edge and the
                // line step agree.
                cairo_move_to(on, 36, 46 + line * 12.24);
                cairo_show_text(on, line_of(page, line).c_str());
            }
            cairo_show_page(on);
        }
        cairo_destroy(on);
        // Dropping the last reference finishes the PDF, so that work is timed too.
        cairo_surface_destroy(paper);
    }
}
BENCHMARK(cairo_list)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();

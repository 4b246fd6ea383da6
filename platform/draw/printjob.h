// Printers and print jobs. A job draws its pages into a PDF, in units of its own choice, and hands it to the
// printer when it is closed.
//
//     auto job = draw::print_job::open(u"Invoices", {});
//     job->page().write(area, u"Invoice 17", *font, draw::black);
//     job->next_page();
//     ...
//     if (!job->close()) ...
#pragma once

#include <cstddef>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "draw/painter.h"

namespace draw {

struct printer {
    std::u16string name, description, place;
    bool usual = false;  // taken when no other is named
};
// Asks the print service, which may take a while. Without one there are none.
std::vector<printer> find_printers();

struct paper {
    std::string name;                              // as the printer calls it: "iso_a4_210x297mm"
    std::u16string text;                           // for people: "A4"
    int width = 0, height = 0;                     // in 1/100 mm, upright
    int left = 0, top = 0, right = 0, bottom = 0;  // what the printer can't reach
};
struct printer_features {
    std::vector<paper> papers;
    std::vector<std::string> trays;
    bool colours = false, both_sides = false;
};
// Asks the printer; an empty name stands for the usual one.
printer_features features_of(std::u16string_view printer);

enum class print_sides : unsigned char { one, long_edge, short_edge };

struct print_settings {
    std::u16string printer;        // empty: the usual one
    std::u16string file;           // writes this PDF and prints nothing
    std::string* bytes = nullptr;  // takes the PDF, which is no file then
    std::string paper;             // empty: what the printer usually has
    std::string tray;
    int width = 0, height = 0;  // of a paper without a name, in 1/100 mm, upright
    bool landscape = false;
    int copies = 1;
    bool collate = true, colours = true;
    print_sides both = print_sides::one;
    int units = 1000;  // of the page, to an inch
};

class print_job {
  public:
    // Null when there is no such printer, or nothing can be written.
    static std::unique_ptr<print_job> open(std::u16string_view title, const print_settings&);
    ~print_job();  // cancels a job that is not closed
    print_job(const print_job&) = delete;
    print_job& operator=(const print_job&) = delete;

    // In units, from the upper left corner of the paper.
    size page_size() const;
    rectangle printable() const;  // what the printer reaches
    int page_number() const;      // from 1 on

    // The painter of the page in hand; it ends with that page. Pictures usually have 96 pixels to an inch.
    painter& page();
    void next_page();
    // Bytes in the printer's own language, or a PDF, after the pages that there are. False when they can't be
    // kept.
    [[nodiscard]] bool send(std::span<const std::byte>, bool is_pdf = false);

    // False when the printer or the file did not take it; then the job is gone all the same. A job without
    // any content prints nothing.
    [[nodiscard]] bool close();
    void cancel();

  private:
    struct state;
    explicit print_job(std::unique_ptr<state>);

    std::unique_ptr<state> state_;
};

}  // namespace draw

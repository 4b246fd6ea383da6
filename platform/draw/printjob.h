// Printers and print jobs. A job draws its pages into a PDF, in units that the caller chooses, and sends it
// to the printer when it is closed.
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
    bool usual = false;  // the default printer
};
// Asks the print service, which may take a while. Returns none when the service is missing.
std::vector<printer> find_printers();

struct paper {
    std::string name;                              // as the printer calls it: "iso_a4_210x297mm"
    std::u16string text;                           // for the user: "A4"
    int width = 0, height = 0;                     // in 1/100 mm, upright
    int left = 0, top = 0, right = 0, bottom = 0;  // margins that the printer can't print on
};
struct printer_features {
    std::vector<paper> papers;
    std::vector<std::string> trays;
    bool colours = false, both_sides = false;
};
// Asks the printer; an empty name means the default one.
printer_features features_of(std::u16string_view printer);

enum class print_sides : unsigned char { one, long_edge, short_edge };

struct print_settings {
    std::u16string printer;        // empty: the default one
    std::u16string file;           // writes this PDF instead of printing
    std::string* bytes = nullptr;  // gets the PDF, instead of a file or the printer
    std::string paper;             // empty: the printer's usual paper
    std::string tray;
    int width = 0, height = 0;  // of a paper without a name, in 1/100 mm, upright
    bool landscape = false;
    int copies = 1;
    bool collate = true, colours = true;
    print_sides both = print_sides::one;
    int units = 1000;  // units of the page in an inch
};

class print_job {
  public:
    // Returns null when there is no such printer, or nothing can be written.
    static std::unique_ptr<print_job> open(std::u16string_view title, const print_settings&);
    ~print_job();  // cancels a job that is not closed
    print_job(const print_job&) = delete;
    print_job& operator=(const print_job&) = delete;

    // In units, from the upper left corner of the paper.
    size page_size() const;
    rectangle printable() const;  // without the margins
    int page_number() const;      // from 1 on

    // Returns the painter of the page, until next_page(). Pictures have 96 pixels to an inch unless scaled.
    painter& page();
    void next_page();
    // Adds bytes in the printer's own language, or a PDF, after the pages. False when they can't be stored,
    // and for a job without a printer.
    [[nodiscard]] bool send(std::span<const std::byte>, bool is_pdf = false);

    // Sends the job. Returns false when the printer or file did not take it; the job is gone all the same. A
    // job without any content prints nothing.
    [[nodiscard]] bool close();
    void cancel();

  private:
    struct state;
    explicit print_job(std::unique_ptr<state>);

    std::unique_ptr<state> state_;
};

}  // namespace draw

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

struct paper {
    std::string name;                              // as the printer calls it: "iso_a4_210x297mm"
    std::u16string text;                           // for people: "A4"
    int width = 0, height = 0;                     // in 1/100 mm
    int left = 0, top = 0, right = 0, bottom = 0;  // margins that the printer can't reach
};

struct printer {
    std::u16string name, description, place;
    bool usual = false;  // taken when no other is named
    std::vector<paper> papers;
    std::vector<std::string> trays;
    bool colours = false, both_sides = false;
};

// Asks the print service, which may take a while. Without one there are none.
std::vector<printer> find_printers();

enum class print_sides : unsigned char { one, long_edge, short_edge };

struct print_settings {
    std::u16string printer;  // empty: the usual one
    std::string file;        // writes this PDF and prints nothing
    std::string paper;       // empty: the printer's usual one
    std::string tray;
    int width = 0, height = 0;  // of a paper without a name, in 1/100 mm
    bool landscape = false;
    int copies = 1;
    bool collate = true, colours = true;
    print_sides both = print_sides::one;
    int units = 1000;  // of the page, to an inch
};

class print_job {
  public:
    // Null when there is no such printer, or the file can't be written.
    static std::unique_ptr<print_job> open(std::u16string_view title, const print_settings&);
    ~print_job();  // cancels a job that is not closed
    print_job(const print_job&) = delete;
    print_job& operator=(const print_job&) = delete;

    size page_size() const;       // in units
    rectangle printable() const;  // what the printer reaches
    int page_number() const;      // from 1 on

    painter& page();  // of the page in hand; ends with it
    void next_page();
    // Bytes in the printer's own language. A job has either pages or these.
    bool send(std::span<const std::byte>);

    // False when the printer did not take it; then the job is gone all the same.
    [[nodiscard]] bool close();
    void cancel();

  private:
    struct state;
    explicit print_job(std::unique_ptr<state>);

    std::unique_ptr<state> state_;
};

}  // namespace draw

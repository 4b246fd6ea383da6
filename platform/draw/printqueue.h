// The connection to one printer, during a job or a question.
#pragma once

#include <cups/cups.h>

#include <cstdio>
#include <string>
#include <string_view>
#include <vector>

#include "draw/printjob.h"

namespace draw {

// A connection to the print service. It gives up after a few seconds without an answer, since the program's
// windows do not react meanwhile.
class print_service {
  public:
    print_service();
    ~print_service();
    print_service(const print_service&) = delete;
    print_service& operator=(const print_service&) = delete;

    operator http_t*() const { return connection_; }  // null when there is no service

  private:
    http_t* connection_ = nullptr;
};

class print_queue {
  public:
    explicit print_queue(std::u16string_view name);  // empty: the default printer
    ~print_queue();
    print_queue(const print_queue&) = delete;
    print_queue& operator=(const print_queue&) = delete;

    explicit operator bool() const { return printer_ != nullptr; }

    paper usual_paper() const;
    paper named_paper(const std::string&) const;  // has no size when the printer doesn't know it
    printer_features features() const;

    struct document {
        std::FILE* bytes;
        const char* format;
    };
    [[nodiscard]] bool print(const std::string& title, const print_settings&,
                             const std::vector<document>&) const;

  private:
    std::vector<std::string> choices(const char* option) const;

    print_service service_;
    cups_dest_t* printer_ = nullptr;
    cups_dinfo_t* info_ = nullptr;  // null when the printer does not answer
};

}  // namespace draw

// The events and functions of a class, and the items of enumerations, as docs/controls.md lists them.
#pragma once

#include <ostream>

#include "reader.h"

namespace classes {

// Writes several fields of one type, calls of one kind or items of an enumeration on a line.
class lines_of_one {
  public:
    lines_of_one(std::ostream& out, std::string kind, std::size_t widest = 110)
        : out_(out), kind_(std::move(kind)), widest_(widest) {}
    ~lines_of_one() { end_line(); }
    lines_of_one(const lines_of_one&) = delete;
    lines_of_one& operator=(const lines_of_one&) = delete;

    void add(const std::string& each) {
        if (line_.size() + each.size() > widest_) end_line();
        line_ += (line_.empty() ? kind_ + " " : ", ") + each;
    }

  private:
    void end_line() {
        if (!line_.empty()) out_ << "    " << line_ << "\n";
        line_.clear();
    }

    std::ostream& out_;
    std::string kind_, line_;
    std::size_t widest_;
};

class page_calls {
  public:
    explicit page_calls(const declarations& all) : all_(all) {}

    // Writes the functions, and the events that not all controls share.
    void write(std::ostream& out, const class_declaration& declared) const;
    // Writes the class's events that all controls share when `common` is true, else its other events.
    void write_events(std::ostream& out, const class_declaration& declared, bool common) const;
    std::string told_as_missing(const class_declaration&) const;

  private:
    std::optional<std::string> text_of_event(const event& each) const;

    bool is_common(const event& each) const;

    const declarations& all_;
};

// Whether fields or arguments on the page have this type.
bool names_type(std::string_view page, const std::string& name);
// The items of the enumerations that the page names.
void write_enumerations(std::ostream& out, const declarations& all, std::string_view page);

}  // namespace classes

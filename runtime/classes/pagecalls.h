// The events and functions of a class, and the items of enumerations, as docs/controls.md lists them.
#pragma once

#include <filesystem>
#include <ostream>
#include <set>

#include "reader.h"

namespace classes {

class page_calls {
  public:
    page_calls(const declarations& all, const std::filesystem::path& folder);

    // Without the events that all controls share.
    void write(std::ostream& out, const class_declaration& declared) const;
    // The events of the class that all controls share, or the others.
    void write_events(std::ostream& out, const class_declaration& declared, bool common) const;

  private:
    std::optional<std::string> text_of_event(const event& each) const;

    const declarations& all_;
    std::set<std::string> missing_;  // exports that the runtime does not have yet
};

// The items of the enumerations that the page names.
void write_enumerations(std::ostream& out, const declarations& all, std::string_view page);

}  // namespace classes

// Tells which values of a call are null, by a sequence<boolean> behind the values: a flag for the result, for
// each argument, then for all fields and items within them. Only operations whose names end in "__N" have it.
#pragma once

#include "recording.h"
#include "values/value.h"

namespace appserver {

class null_flags {
  public:
    null_flags(COB_THIS* session, std::size_t arguments) : session_(session), own_(arguments + 1) {}

    // The result has the place 0.
    void set(std::size_t place, bool is_null) { own_[place] = is_null; }
    // `of_parts` are the flags of fields and items, which value_writer has collected.
    void write(const std::vector<bool>& of_parts, recording& to) const;

    // Adds a value that has been read. To be called in the order of the values.
    void expect(std::size_t place, value_record& value);
    // Reads the flags, and makes the added values null accordingly.
    void read(orb::stream& from);
    bool is_null(std::size_t place) const { return own_[place]; }

  private:
    COB_THIS* session_;
    std::vector<bool> own_;
    std::vector<std::pair<std::size_t, value_record*>> values_;
    std::vector<value_record*> parts_;
};

}  // namespace appserver

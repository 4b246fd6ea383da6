// Which values of a call are null, as a sequence<boolean> behind them: of the result, of each argument, then
// of all fields and items in those values that travel. Only operations whose names end in "__N" have it.
#pragma once

#include "recording.h"
#include "values/value.h"

namespace appserver {

class null_flags {
  public:
    null_flags(COB_THIS* session, std::size_t arguments) : session_(session), own_(arguments + 1) {}

    // The result has the place 0.
    void set(std::size_t place, bool is_null) { own_[place] = is_null; }
    // With those of the parts that a writer has written.
    void write(const std::vector<bool>& of_parts, recording& to) const;

    // The values that have come, in their order.
    void expect(std::size_t place, value_record& value);
    // Those that are null become so.
    void read(orb::stream& from);
    bool is_null(std::size_t place) const { return own_[place]; }

  private:
    COB_THIS* session_;
    std::vector<bool> own_;
    std::vector<std::pair<std::size_t, value_record*>> values_;
    std::vector<value_record*> parts_;
};

}  // namespace appserver

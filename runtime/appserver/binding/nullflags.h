// Which values of a call are null, as a sequence<boolean> behind them: of the result, of each argument, then
// of all fields and items in those values that travel. Only operations whose names end in "__N" have it.
#pragma once

#include "recording.h"
#include "values/value.h"

namespace appserver {

class null_flags {
  public:
    null_flags(COB_THIS* session, std::size_t arguments) : session_(session), own_(arguments + 1) {}

    // The result has the place 0. A value that only comes back has no parts yet.
    void tell(std::size_t place, value_record& value, bool has_parts = true);
    void write(recording& to) const;

    // The values that have come, in their order.
    void expect(std::size_t place, value_record& value);
    // Those that are null become so.
    void read(orb::stream& from);
    bool is_null(std::size_t place) const { return own_[place]; }
    void set(std::size_t place, bool is_null) { own_[place] = is_null; }

  private:
    COB_THIS* session_;
    std::vector<bool> own_, of_parts_;
    std::vector<std::pair<std::size_t, value_record*>> values_;
    std::vector<value_record*> parts_;
};

}  // namespace appserver

// What a program says about a connection: names with texts, in the order in which they were set. Names
// compare without regard to case.
//
// Options are one text: name=value, name=value. A name has letters, digits and underscores; a value ends at a
// blank or a comma, unless it stands in quotes (' or ").
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "objmgr/status.h"
#include "shr/textview.h"

namespace distrib {

class connection_trace;

namespace property {
inline constexpr std::u16string_view driver = u"__DriverName", location = u"__Location",
                                     application = u"__ApplicationName", user = u"__UserId",
                                     password = u"__Password", options = u"__Options",
                                     connect_string = u"__ConnectString", home = u"EJBHome";
}

struct named_text {
    std::u16string name, value;
};

using shr::same_name;
// The number at the start of the text: blanks, a sign, digits. 0 when there is none.
std::int32_t leading_number(std::u16string_view text);
// Takes the options before the first that is malformed, and fails then.
ob_status read_options(std::u16string_view text, std::vector<named_text>& options);

// Has no lock: the owner lets one thread at a time use it.
class connect_properties {
  public:
    // Null when it was never set. It lasts until the next change.
    const std::u16string* get(std::u16string_view name) const;
    std::u16string_view text(std::u16string_view name) const;
    std::int32_t number(std::u16string_view name, std::int32_t otherwise) const;
    const std::vector<named_text>& all() const { return all_; }

    // Without a value the property goes.
    void set(std::u16string_view name, std::optional<std::u16string_view> value);
    // Each of the options becomes a property of its own, and those of the former text go.
    void set_options(std::u16string_view name, std::optional<std::u16string_view> value);

    // The password never gets there.
    void write_to(connection_trace& trace) const;

  private:
    std::vector<named_text> all_;
};

}  // namespace distrib

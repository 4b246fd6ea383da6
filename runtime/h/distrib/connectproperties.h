// The properties that a program sets for a connection: names with texts, in the order in which they were set.
// Names compare without regard to case.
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
// Returns the number that the text begins with (blanks, sign, digits), or 0.
std::int32_t leading_number(std::u16string_view text);
// Fails at the first malformed option; `options` then holds those before it.
ob_status read_options(std::u16string_view text, std::vector<named_text>& options);

// Has no lock: the owner lets one thread at a time use it.
class connect_properties {
  public:
    // Returns null when the property is not set. The pointer is valid until the next change.
    const std::u16string* get(std::u16string_view name) const;
    std::u16string_view text(std::u16string_view name) const;
    std::int32_t number(std::u16string_view name, std::int32_t otherwise) const;
    const std::vector<named_text>& all() const { return all_; }

    // Removes the property when there is no value.
    void set(std::u16string_view name, std::optional<std::u16string_view> value);
    // Also sets each option in the text as a property, and removes those of the former text.
    void set_options(std::u16string_view name, std::optional<std::u16string_view> value);

    // Writes the password, and options that set it, as empty texts.
    void write_to(connection_trace& trace) const;

  private:
    std::vector<named_text> all_;
};

}  // namespace distrib

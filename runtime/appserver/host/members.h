// What others may call of a class: its public functions and events, and its public variables as attributes.
//
// Quillon clients name a function with its signature. A function that no other one of the class has the name
// of is also known by that alone, but for one called "remove", which ends the instance.
#pragma once

#include <map>
#include <optional>
#include <string>

#include "objmgr/objects.h"

namespace appserver {

inline constexpr std::string_view ending_operation = "remove";

struct member {
    enum kinds { routine, read, write } kind;
    std::uint16_t number;      // slot, or field
    bool tells_nulls = false;  // the operation carries them
};

class component_members {
  public:
    component_members(COB_THIS* session, const OB_RUNTIME_CLASS& its_class);
    std::optional<member> find(std::string_view operation) const;

  private:
    void add_routines(COB_THIS* session, const OB_RUNTIME_CLASS& its_class);
    void add_fields(COB_THIS* session, const OB_RUNTIME_CLASS& its_class);

    std::map<std::string, member, std::less<>> all_;
};

}  // namespace appserver

// A dynamic description area: the inputs and outputs of a statement that is prepared while the program runs.
//
// Each of the two sides has a count, an array that tells the type of each value, and behind that one array
// for every type. Value n lies at place n of the array of its type. All these are fields that a script may
// change as it likes, so no size is relied on.
#pragma once

#include <optional>

#include "objmgr/arrays.h"
#include "objmgr/objects.h"
#include "systemtypes/database.h"
#include "systemtypes/enumerations.h"

namespace sql {

// An item of the enumeration parametertype.
using parameter_type = std::int16_t;
using parameter = system_type::parametertype::item;

// Returns parameterother for a type without an array. simple_type_of() makes that and unknown types strings.
parameter_type parameter_type_of(std::uint16_t simple_type);
std::uint16_t simple_type_of(parameter_type type);

class description_side {
  public:
    static description_side inputs(COB_THIS* session, OB_OBJECT* area) {
        return {session, area, system_type::dynamicdescriptionarea::field::inputcount};
    }
    static description_side outputs(COB_THIS* session, OB_OBJECT* area) {
        return {session, area, system_type::dynamicdescriptionarea::field::outputcount};
    }

    std::int32_t count() const { return ob_get_int_field(session_, area_, count_field_); }
    // Sets the count, and gives every array so many new items.
    void reset(std::uint32_t count) const;
    // Does what reset() does, unless the arrays have that size already.
    void fit(std::uint32_t count) const;

    // Return null, or no type, for a place outside of the array. Places count from 0.
    std::optional<parameter_type> type(std::int64_t place) const;
    const value_record* value(parameter_type type, std::int64_t place) const;
    // The arrays grow to reach the place. A value goes to the array of its type, which takes over its data.
    void set_type(std::uint32_t place, parameter_type type) const;
    void set_value(std::uint32_t place, value_record& value) const;

  private:
    description_side(COB_THIS* session, OB_OBJECT* area, std::uint32_t count_field)
        : session_(session), area_(area), count_field_(count_field) {}

    std::uint32_t type_field() const { return count_field_ + 1; }
    std::uint32_t value_field(parameter_type type) const;
    ob_array* array(std::uint32_t field) const;
    const value_record* item(std::uint32_t field, std::int64_t place) const;

    COB_THIS* session_;
    OB_OBJECT* area_;
    std::uint32_t count_field_;
};

}  // namespace sql

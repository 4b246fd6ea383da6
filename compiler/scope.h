// What a name means in a class: a local variable of the script; a shared or global one of the entry; a field
// of the object, or of the one around it; a global variable of another entry; an item of an enumeration. The
// first one found counts.
//
// Constants in the bounds and values of declarations are also found here, if they are declared so far.
#pragma once

#include "types.h"

namespace quillon {

class name_scope {
  public:
    struct meaning {
        variable_place place;
        value_type type;
        std::uint16_t levels = 0;  // steps outward to the object that has the field
        bool is_known = false, is_indirect = false;
        bool is_hidden = false;     // the name exists, but this class may not read it
        bool is_of_system = false;  // a field of a system class
        // For an array that functions read, also item by item: the functions for its lower and upper bound.
        const char16_t* bounds[2] = {};
    };
    struct local {
        const name* word;
        value_type type;
        variable_place place;
        const sql_statement* declared = nullptr;  // the declaration, for a cursor or procedure
    };

    struct global_function {
        ob_index module = no_index;  // none: there is no such function
        std::uint16_t group_id;
        ob_class_id class_id;
        std::uint16_t reference;  // the routine entry in the calling class
    };

    // Without an owner, finds only what the entry itself sees.
    explicit name_scope(unit& of_unit, ob_class_id owner = no_class) : compiled(of_unit), owner_(owner) {}

    meaning find(std::uint32_t line, const name* word);
    meaning find_field(std::uint32_t line, ob_class_id class_id, const name* word);
    local* find_local(const name* word);
    // The class that an expression names, as in CLASS.CONSTANT or ENUMERATION.ITEM; no_class when it is
    // something else.
    ob_class_id class_named(const expression& value);

    unit& compiled;
    std::vector<local> locals;  // of the script that is being compiled
    std::unordered_map<const name*, global_function> functions;

  private:
    bool hides_field(const meaning& variable, std::uint32_t line, const name* word);
    meaning find_shared(std::uint32_t line, const name* word);
    meaning find_outer_field(std::uint32_t line, const name* word);
    meaning find_global(std::uint32_t line, const name* word);

    ob_class_id owner_;
    std::unordered_map<const name*, meaning> known_;
};

// Returns the type of a variable in a table. A class has the id that the table's group gives it.
value_type type_of(unit& unit, const ob_looksym& table, const ob_lookup_entry& entry);
// Returns the type that a source names. When the type or a bound is not known, reports that and returns void.
value_type type_of(name_scope& scope, const type_name& named, bool is_array,
                   std::span<const written_bound> bounds);
value_type type_of(name_scope& scope, const variable& declared);

}  // namespace quillon

// All fields of a class, in the order of their numbers.
#pragma once

#include <vector>

#include "classplace.h"
#include "objmgr/fields.h"

namespace objmgr {

enum field_status : std::uint32_t {
    field_ok = 0,
    field_refused = 1,
    field_class_missing = 2,
    field_not_visible = 3
};

// A field declared by a class or one of its ancestors. A descendant may declare it again to give it another
// initial value.
struct class_field {
    ob_group* group;  // of the first declaration, and the table that it stands in
    const ob_looksym* table;
    const ob_lookup_entry* entry;
    std::uint16_t type;    // its id in the group of the class that was asked for
    ob_group* last_group;  // of the last declaration
    const ob_looksym* last_table;
    const ob_lookup_entry* last_entry;

    const char16_t* name() const { return table->name(*entry); }
    // Has the flags of the first declaration, but value, storage and null flag of the last one.
    value_record initial() const {
        constexpr std::uint16_t of_value = value_flag::storage | value_flag::null;
        const unsigned flags = (entry->value.flags & ~of_value) | (last_entry->value.flags & of_value);
        return {last_entry->value.bits, static_cast<std::uint16_t>(flags), type};
    }
};

struct field_list {
    std::vector<class_field> fields;
    std::uint32_t from_system_classes = 0;  // the number of fields of the root and of system classes
    std::uint32_t status = field_ok;
};

enum class fields_wanted { all, numbered };

// Returns the fields of a class. Types of other groups get ids in the class's own group.
field_list collect_fields(COB_THIS* session, class_place asked, fields_wanted wanted);

// Finds ids in a class's own group for the types that its ancestors use.
class ancestor_types {
  public:
    ancestor_types(COB_THIS* session, const class_place& asked) : session_(session), asked_(asked) {}

    // Notes a step from a class to its ancestor. The steps begin at the class that was asked for.
    void climb(const class_place& from, const class_place& to) {
        if (to.group != from.group && to.group != session_->system_typedef_group) passed_.push_back(to);
    }
    std::size_t passed() const { return passed_.size(); }
    // Forgets all but the first `passed` steps.
    void descend(std::size_t passed) { passed_.resize(passed); }

    // Returns the id; no_class, and a status that is not 0, when the type can't have one.
    std::uint16_t express(ob_group* source, std::uint16_t type, std::uint32_t* status) const;

  private:
    // Whether the known type is not the wanted one, but belongs to a class from which the class that was
    // asked for does not descend.
    bool is_of_other_part(class_place known, class_place wanted) const;
    std::uint16_t express_unchanged(class_place wanted) const;

    COB_THIS* session_;
    class_place asked_;
    std::vector<class_place> passed_;  // the first class in each other group
};

}  // namespace objmgr

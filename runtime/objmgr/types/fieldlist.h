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
    std::uint16_t type;    // as the class knows it whose fields these are
    ob_group* last_group;  // of the last declaration
    const ob_looksym* last_table;
    const ob_lookup_entry* last_entry;

    const char16_t* name() const { return table->name(*entry); }
    // Flags of the first declaration, value, storage and null of the last one.
    value_record initial() const {
        constexpr std::uint16_t of_value = value_flag::storage | value_flag::null;
        const unsigned flags = (entry->value.flags & ~of_value) | (last_entry->value.flags & of_value);
        return {last_entry->value.bits, static_cast<std::uint16_t>(flags), type};
    }
};

struct field_list {
    std::vector<class_field> fields;
    std::uint32_t from_system_classes = 0;  // or from the root class, when that is none
    std::uint32_t status = field_ok;
};

enum class fields_wanted { all, numbered };

// Types of other groups get ids in the class's own group.
field_list collect_fields(COB_THIS* session, class_place asked, fields_wanted wanted);

// Expresses classes of a class's ancestors in its own group. It follows the way up from the class.
class ancestor_types {
  public:
    ancestor_types(COB_THIS* session, const class_place& asked) : session_(session), asked_(asked) {}

    // Notes a step up.
    void climb(const class_place& from, const class_place& to) {
        if (to.group != from.group && to.group != session_->system_typedef_group) passed_.push_back(to);
    }
    std::size_t passed() const { return passed_.size(); }
    // Takes back what was noted after so many groups.
    void descend(std::size_t passed) { passed_.resize(passed); }

    // 0xC000, and a status that is not 0, when the type can't be expressed.
    std::uint16_t express(ob_group* source, std::uint16_t type, std::uint32_t* status) const;

  private:
    // Whether the type is what another part than the asked class made of the wanted one.
    bool is_of_other_part(class_place known, class_place wanted) const;
    std::uint16_t express_unchanged(class_place wanted) const;

    COB_THIS* session_;
    class_place asked_;
    std::vector<class_place> passed_;  // the first class in each other group
};

}  // namespace objmgr

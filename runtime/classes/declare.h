// Declares in a group what a class text says, with the object manager's own operations.
//
// The classes of a program find each other and the system types by name; nested ones are called OUTER`NAME. A
// function or event without a native body gets an empty script. In the group of the system types, each name
// stands at the place that its id says, and functions may have no body.
//
// Mistakes are added to the declarations; the group can't be used then.
#pragma once

#include "numbers.h"
#include "objmgr/fields.h"
#include "objmgr/prototypes.h"

namespace classes {

class group_declaration {
  public:
    group_declaration(COB_THIS* session, ob_group* group, declarations& all)
        : session_(session), group_(group), all_(all) {}

    void declare();
    void declare_system_types(const std::vector<std::unique_ptr<numbered_class>>& classes);

  private:
    ob_class_id known(const std::u16string& name);
    std::uint16_t type(const std::u16string& name);
    std::uint16_t flags_of(std::uint16_t type);
    void report(const std::string& message);

    void place_names();
    void declare_enumeration(const enumeration& declared);
    ob_class_id declare_class(const class_declaration& declared);
    ob_class_id declare_system_class(const class_declaration& declared);
    void check_numbers(const numbered_class& numbered) const;

    void enter_class(ob_class_id class_id);
    void add_members(const class_declaration& declared, const std::vector<prototype>& prototypes);
    void add(const field& declared);
    void add(const initial_value& declared);
    void set_initial(ob_index entry, std::uint16_t type, const std::u16string& text);
    void add(const attribute& declared);
    void add(const global_variable& declared);
    void add(const prototype& declared);
    std::vector<ob_prototype_argument> arguments_of(const prototype& declared);
    ob_index declare_field(const std::u16string& name, const type_choice& of_type, std::uint16_t attributes,
                           bool is_private);

    template <typename Other>
    void add(const Other&) {}

    COB_THIS* session_;
    ob_group* group_;
    declarations& all_;
    bool is_system_ = false;
    std::unordered_map<std::u16string, std::uint16_t> types_;

    source_line where_;
    ob_class_id class_id_ = no_class;
    ob_class_entry* record_ = nullptr;
    unsigned arrays_ = 0;
};

// Stores the group as an entry of a library.
bool store(COB_THIS* session, ob_group* group, const char16_t* library, const char16_t* entry);

}  // namespace classes

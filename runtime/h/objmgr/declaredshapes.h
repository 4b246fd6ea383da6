// How a caller has declared the types of a call's values.
//
// Structures travel as their fields, enumerations as numbers, and the other program may have declared other
// ones under the same names. So the caller sends its declarations, and the server compares them with its own
// before the routine runs:
//
//     point x:2 y:2;tone low=0 high=1;
//
// The number behind a field is its type, which is left out if the values themselves tell it. Older callers
// send no declarations.
//
// The types of the result and of arguments by reference are sent once more, marked with "=", with the room
// for decimal places and bytes. The name "=" alone stands for the result, or for an argument with its number
// and room. Older servers find no classes of such names, and ignore them:
//
//     =point x:2 y:5{4;= :2[;= 1:5{2;
//
// What an `any` holds is only known when it is written, so the writer notes the classes that it meets. The
// answer declares those that the caller has not declared itself, and the caller compares them, too.
#pragma once

#include <map>
#include <set>

#include "objmgr/carriedtypes.h"

namespace objmgr {

class declared_shapes {
  public:
    // `told` has the declarations that the other end has sent; they are not repeated.
    declared_shapes(COB_THIS* session, const carrier& way, std::string_view told = {})
        : session_(session), way_(way), told_(told) {}

    // Adds the class of a place and the classes of its fields.
    void add(const declared_place& place);
    // Adds classes that a writer has met in values.
    void add(std::span<const ob_class_hndl> carried);
    // Adds an attribute that the call reads or writes.
    void add_attribute(const ob_field_info& attribute);
    // Adds the result and the arguments of a routine. To be called before the other functions.
    void add_routine(ob_group* group, const ob_prototype& prototype);
    const std::string& text() const { return text_; }

  private:
    void add_class(ob_class_hndl declared);
    void add_room(std::size_t argument, const value_record& declared);

    COB_THIS* const session_;
    const carrier& way_;
    const std::string_view told_;
    bool comes_back_ = false;  // true while the types of result and arguments by reference are added
    std::vector<ob_class_hndl> seen_;
    std::string text_;
};

// Returns the first type that is declared otherwise here: a member known to both ends has another position or
// type. Empty when there is none.
std::u16string find_other_shape(COB_THIS* session, const carrier& way, std::string_view told,
                                const declared_place* of_attribute = nullptr);
inline std::u16string declared_otherwise(const std::u16string& type) {
    return type + u" is declared otherwise at the other end";
}

// The enumeration items that occur in a message.
class carried_items {
  public:
    void add(std::u16string_view type, std::uint16_t number);
    const auto& by_type() const { return numbers_; }

  private:
    std::map<std::u16string, std::set<std::uint16_t>, std::less<>> numbers_;
};
// Returns the first of the items whose number means another item at the other end; empty when there is none.
// Items that are not in the message are not compared, since each end may have some of its own.
std::u16string find_other_item(COB_THIS* session, const carrier& way, std::string_view told,
                               const carried_items& items);

// A received call.
struct arrived_call {
    std::string_view told;
    std::span<const value_record> arguments;
    std::size_t cut_argument = no_argument;  // index of the one that lost digits or bytes while it was read
    bool is_awaited = true;

    static constexpr std::size_t no_argument = static_cast<std::size_t>(-1);
};
// Returns why the routine must not run: an argument would lose digits or bytes, or the caller can't take the
// result. Else empty.
std::u16string why_not_run(COB_THIS* session, const carrier& way, ob_group* group,
                           const ob_prototype& prototype, const arrived_call& call);
// Returns why the call's argument can't be stored in a field, as it would lose digits or bytes; else empty.
std::u16string why_not_stored(const std::u16string& name, const value_record& field,
                              const arrived_call& call);

}  // namespace objmgr

// How a caller has declared what travels in a call.
//
// Structures and enumerations travel as their fields and numbers, and the other program may have others under
// the same names. So the caller sends how it has declared them, and the server compares that with its own
// declarations before the routine runs:
//
//     point x:2 y:2;tone low=0 high=1;
//
// Behind a field stands its type, if the values do not tell it themselves. Older callers tell nothing.
//
// What comes back is told once more, with its types and the room that it finds. Behind "=" alone stands the
// result, or an argument with its number and its room. Older servers know no classes of such names, and pass
// over them:
//
//     =point x:2 y:5{4;= :2[;= 1:5{2;
//
// Only the value tells what an `any` holds, so the writer notes the classes that it meets. The answer
// declares those that the caller has not declared itself: the caller compares them, and gets an error where
// they differ.
#pragma once

#include <map>
#include <set>

#include "objmgr/carriedtypes.h"

namespace objmgr {

class declared_shapes {
  public:
    // Without those that the other end has told.
    declared_shapes(COB_THIS* session, const carrier& way, std::string_view told = {})
        : session_(session), way_(way), told_(told) {}

    // With all that lies in it.
    void add(const declared_place& place);
    // Those that values have brought along.
    void add(std::span<const ob_class_hndl> carried);
    // One that is read or written itself.
    void add_attribute(const ob_field_info& attribute);
    // What the routine gives back, and the room of its arguments. This comes first.
    void add_routine(ob_group* group, const ob_prototype& prototype);
    const std::string& text() const { return text_; }

  private:
    void add_class(ob_class_hndl declared);
    void add_room(std::size_t argument, const value_record& declared);

    COB_THIS* const session_;
    const carrier& way_;
    const std::string_view told_;
    bool comes_back_ = false;  // what is added just now
    std::vector<ob_class_hndl> seen_;
    std::string text_;
};

// The first type that is declared otherwise here: a name that both know stands elsewhere, or a field has
// another type. Empty when all that is known here fits.
std::u16string find_other_shape(COB_THIS* session, const carrier& way, std::string_view told,
                                const declared_place* of_attribute = nullptr);
inline std::u16string declared_otherwise(const std::u16string& type) {
    return type + u" is declared otherwise at the other end";
}

// The items of enumerations that a message has in it.
class carried_items {
  public:
    void add(std::u16string_view type, std::uint16_t number);
    const auto& by_type() const { return numbers_; }

  private:
    std::map<std::u16string, std::set<std::uint16_t>, std::less<>> numbers_;
};
// The first that is another one at the other end, or none. Only what really travels counts: each end may have
// items of its own.
std::u16string find_other_item(COB_THIS* session, const carrier& way, std::string_view told,
                               const carried_items& items);

// A call as it has arrived.
struct arrived_call {
    std::string_view told;
    std::span<const value_record> arguments;
    std::size_t cut_argument = no_argument;  // has lost a part while it was read
    bool is_awaited = true;

    static constexpr std::size_t no_argument = static_cast<std::size_t>(-1);
};
// Why the routine is not to run for it: an argument loses places or bytes, or the caller can't get what comes
// back.
std::u16string why_not_run(COB_THIS* session, const carrier& way, ob_group* group,
                           const ob_prototype& prototype, const arrived_call& call);
// The same for a field that is to get the argument.
std::u16string why_not_stored(const std::u16string& name, const value_record& field,
                              const arrived_call& call);

}  // namespace objmgr

// A call from a component to a function of an object. The arguments are converted to variables of the
// declared types, and refused when they don't fit.
#pragma once

#include <deque>

#include "automation/values.h"
#include "reflect/publicmembers.h"

namespace comserver {

// Converts a value to `type` and attaches its declared type (com/declaredtype.h). Null stays null; a null
// object becomes an empty reference.
[[nodiscard]] automation::outcome give(const automation::conversion& convert, const value_record& value,
                                       VARTYPE type, std::u16string_view declared, com::variant& result);

// Stores a value in a variable, or refuses it if a part would be lost.
[[nodiscard]] automation::outcome take_value(const automation::conversion& convert, const VARIANT& given,
                                             ot_refpak* variable);

class function_call {
  public:
    function_call(const automation::conversion& convert, const reflection::public_function& called)
        : convert_(convert), called_(called) {}
    ~function_call();
    function_call(const function_call&) = delete;
    function_call& operator=(const function_call&) = delete;

    // Reads the arguments, which stand in reverse order. After a failure `wrong_argument` has the place of
    // the argument that doesn't fit.
    [[nodiscard]] automation::outcome take(const DISPPARAMS& given, std::uint32_t& wrong_argument);
    // To be called within a nesting_scope. The result is freed by rtDataFree().
    [[nodiscard]] ob_status run(OB_OBJECT* object, value_record& result);
    // Stores the function's arguments by reference in the caller's variables.
    [[nodiscard]] automation::outcome write_back(const DISPPARAMS& given, const com::member& told);

  private:
    struct argument {
        value_record variable{}, packet{};
        VARTYPE type;
        bool by_reference;
    };
    bool make(const ob_prototype_argument& declared, argument& made) const;
    bool has_all_items(const VARIANT& given, const ob_prototype_argument& declared) const;

    const automation::conversion& convert_;
    const reflection::public_function& called_;
    std::deque<argument> arguments_;  // never move, since packets refer to them
};

}  // namespace comserver

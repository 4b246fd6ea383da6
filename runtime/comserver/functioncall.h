// A component's call of a function of an object. Its arguments become variables of the types that the
// function declares, which refuses what has no place there.
#pragma once

#include <deque>

#include "automation/values.h"
#include "reflect/publicmembers.h"

namespace comserver {

// A value that is declared so, also in the language (com/declaredtype.h). Null stays null.
[[nodiscard]] automation::outcome give(const automation::conversion& convert, const value_record& value,
                                       VARTYPE type, std::u16string_view declared, com::variant& result);

// Puts it whole into a variable, or refuses it.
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
    // Runs on a level of the caller's. The result belongs to the session's last call.
    [[nodiscard]] ob_status run(OB_OBJECT* object, value_record& result);
    // The caller's variables get what the function has left in its own.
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
    std::deque<argument> arguments_;  // packets lead to them
};

}  // namespace comserver

// Types of arguments written as in a script, and the function that takes such arguments.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "objmgr/prototypes.h"
#include "places.h"

namespace reflection {

// Texts such as "ref long", "readonly string[]" or "any[1 to 3, 5]". `type` is in lower case.
struct argument_text {
    std::u16string type;
    bool by_reference = false, is_array = false;
    std::vector<ob_array_bound> bounds;  // none for an unbounded array

    static std::optional<argument_text> read(std::u16string_view text);
};

class argument_types_given {
  public:
    argument_types_given(COB_THIS* runtime, const found_class& described)
        : runtime_(runtime), described_(described) {}

    // Returns false when the text is no type.
    bool add(std::u16string_view text);
    // Returns the function or event of the class or an ancestor that fits best.
    std::optional<described_routine> find(const char16_t* name, bool is_event = false) const;

  private:
    struct given {
        ob_given_argument argument;
        std::vector<ob_array_bound> bounds;
    };

    COB_THIS* runtime_;
    found_class described_;
    std::vector<given> all_;
};

}  // namespace reflection

/*
 * Turns the message list into a constant table at compile time, which one call then registers.
 */
#include "messages.h"

#include "win/module.h"

namespace engine {

namespace {

#define MESSAGE(number, text, ...) {number, u"" text},
constexpr win::string_entry messages[] = {
#include "../../resources/messages.def"
};
#undef MESSAGE

// Out-of-order numbers stop the build; equal neighbours still pass.
static_assert(std::ranges::is_sorted(messages, {}, &win::string_entry::number));

}  // namespace

void register_messages() { win::register_strings(messages); }

}  // namespace engine

// The compiler library, which is loaded when first needed and then stays. Its functions are found by name.
#pragma once

#include "devtools/sources.h"

namespace devtools {

// Null after a runtime error.
void* find_compiler_function(COB_THIS* session, const char16_t* name);

template <typename Function>
class compiler_function {
  public:
    explicit constexpr compiler_function(const char16_t* name) : name_(name) {}

    // Null after a runtime error.
    Function* find(COB_THIS* session) {
        void* found = address_.load(std::memory_order_relaxed);
        if (!found) address_ = found = find_compiler_function(session, name_);
        return reinterpret_cast<Function*>(found);
    }

  private:
    const char16_t* name_;
    std::atomic<void*> address_{nullptr};
};

// Compiles one of several entries: its declarations, or all of it. Groups that don't use the entry stay in
// the session, for the entries that are compiled next; the caller clears them in the end.
std::int32_t compile_one(COB_THIS* session, const char16_t* library, const char16_t* entry,
                         compile_pass pass);

// Reports an error. Always returns false.
bool tell_compiler_error(COB_THIS* session, std::uint32_t number, const char16_t* text);
void forget_compiler_errors(COB_THIS* session);

}  // namespace devtools

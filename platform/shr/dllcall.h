// Calls of C functions whose parameters are known only while the program runs. libffi makes them; it is
// loaded when the first one is described.
//
// Every argument and the result is one word of 64 bits. Whole numbers and addresses fill it, extended as
// their type asks; a real lies in its low half. Of a result only the bits count that its C type has.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

// Whole numbers and addresses travel in other registers than floating-point numbers.
enum class shr_dllcall_type : std::uint8_t { integer, real, double_real };

inline constexpr std::size_t shr_dllcall_most_arguments = 255;

// The parameters and the result of a function. It never changes, so all threads may use it at once.
struct shr_dllcall;
struct shr_dllcall_deleter {
    void operator()(shr_dllcall* call) const;
};
using shr_dllcall_owner = std::unique_ptr<shr_dllcall, shr_dllcall_deleter>;

// The name of the library that calls need and that is not there; null when nothing is missing.
const char16_t* shr_dllcall_missing_library();
// Null when no such call can be made.
shr_dllcall_owner shr_dllcall_describe(shr_dllcall_type result, std::span<const shr_dllcall_type> parameters);
// One word for each parameter. Nothing guards the call.
std::uint64_t shr_dllcall_invoke(const shr_dllcall& call, void* function, std::uint64_t* arguments);

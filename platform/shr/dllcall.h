// Calls C functions whose parameters are known only at run time. libffi is loaded at first use.
//
// Every argument and the result is a word of 64 bits. Whole numbers and addresses fill it, extended by the
// rules of their C type; a `real` (float) lies in its low half. A result is valid only in the bits of its
// type.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

// Whole numbers and addresses travel in other registers than floating-point numbers.
enum class shr_dllcall_type : std::uint8_t { integer, real, double_real };

inline constexpr std::size_t shr_dllcall_most_arguments = 255;

// The parameter types and result type of a function. It never changes, so all threads may use it at once.
struct shr_dllcall;
struct shr_dllcall_deleter {
    void operator()(shr_dllcall* call) const;
};
using shr_dllcall_owner = std::unique_ptr<shr_dllcall, shr_dllcall_deleter>;

// Returns the name of the library that calls need when it is missing, else null.
const char16_t* shr_dllcall_missing_library();
// Returns null when no such call can be made.
shr_dllcall_owner shr_dllcall_describe(shr_dllcall_type result, std::span<const shr_dllcall_type> parameters);
// `arguments` has one word for each parameter. Nothing catches a crash of the function.
std::uint64_t shr_dllcall_invoke(const shr_dllcall& call, void* function, std::uint64_t* arguments);

// Patterns that texts are matched against.
//
//     pattern = [ "^" ] { item [ "*" | "+" | "?" ] } [ "$" ]
//     item    = "." | "[" [ "^" ] member { member } "]" | single
//     member  = single [ "-" single ]
//     single  = "\" character | character
//
// A pattern may match anywhere in the text; "^" in front ties it to the beginning and "$" behind it to the
// end. "." is any character; brackets are one of their members or, with "^", any other character. "*" repeats
// an item any number of times, "+" at least once, "?" at most once. In brackets only "\", "]" and a "-"
// between two members are special. Case matters, and a surrogate pair is one character.
//
// A pattern is wrong when it ends in "\", brackets are empty or stay open, a range runs backwards, or a
// repetition has no item before it.
//
// Matching never backtracks: it takes at most the length of the text times that of the pattern.
#pragma once

#include <cstddef>

constexpr int shr_pattern_compiled = 0, shr_pattern_no_room = 1, shr_pattern_wrong = 2;

// The size in units that is enough for every compiled pattern of that length.
constexpr std::size_t shr_pattern_size(std::size_t length) { return 7 * length + 2; }

// The size counts units. Returns one of the three constants above.
int shr_pattern_compile(char16_t* compiled, const char16_t* pattern, std::size_t size);
// Returns 1 when the text matches, else 0.
int shr_pattern_match(const char16_t* text, const char16_t* compiled);

// Patterns that texts are matched against.
//
//     pattern = [ "^" ] { item [ "*" | "+" | "?" ] } [ "$" ]
//     item    = "." | "[" [ "^" ] member { member } "]" | single
//     member  = single [ "-" single ]
//     single  = "\" character | character
//
// A pattern may match anywhere in the text; "^" ties it to the beginning and "$" to the end, and elsewhere
// they stand for themselves. "." is any character; brackets take one of their members or, with "^", one that
// is none. "*" repeats an item any number of times, "+" at least once, "?" at most once. In brackets only
// "\",
// "]" and a "-" between two members are special. Case counts, and a surrogate pair is one character.
//
// A pattern is wrong when it ends in "\", brackets are empty or stay open, a range runs backwards, or a
// repetition has no item before it.
//
// Matching never goes back: it takes at most the length of the text times that of the pattern.
#pragma once

#include <cstddef>

constexpr int shr_pattern_compiled = 0, shr_pattern_no_room = 1, shr_pattern_wrong = 2;

// Units that hold every compiled pattern of that length.
constexpr std::size_t shr_pattern_size(std::size_t length) { return 7 * length + 2; }

// The size counts units. The answer is one of the three above.
int shr_pattern_compile(char16_t* compiled, const char16_t* pattern, std::size_t size);
// 1 when the text matches, else 0.
int shr_pattern_match(const char16_t* text, const char16_t* compiled);

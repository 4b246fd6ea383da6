// Texts that many records of a session lead to, each as if it were the only one: the empty text that new
// records start with, and the names that errors tell. There is no room to grow behind them, so nobody writes
// to them (convert.h), and freeing one does nothing.
#pragma once

#include <string_view>
#include <unordered_set>

#include "runstate.h"
#include "session.h"

struct ob_lasting_texts {
    shr_subpool subpool;
    char16_t* empty;
    std::unordered_set<std::u16string_view> known;
};

namespace values {

// False when memory runs out.
bool open_lasting_texts(COB_THIS* session);
void close_lasting_texts(COB_THIS* session);

inline char16_t* empty_text(COB_THIS* session) { return session->run->lasting_texts->empty; }
// The same one for equal texts; null when memory runs out. They add up, so it is for what a program has few
// of.
char16_t* lasting_text(COB_THIS* session, std::u16string_view text);

}  // namespace values

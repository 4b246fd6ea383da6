// Texts that many records of a session lead to, each as if it were the only one: the empty text that new
// records start with, texts of one letter, constants of scripts, and the names that errors tell. There is no
// room to grow behind them, so they are never written to (convert.h), and freeing one does nothing.
#pragma once

#include <array>
#include <string_view>
#include <unordered_set>

#include "engine/runstate.h"
#include "objmgr/session.h"
#include "shr/lastingblocks.h"
#include "values/convert.h"

struct ob_lasting_texts {
    static constexpr std::size_t letter_count = 256;

    shr_subpool subpool;
    char16_t* empty;
    std::unordered_set<std::u16string_view> known;
    // Of one letter each, as far as they were needed. The first is the empty text.
    std::array<char16_t*, letter_count> letters;
};

namespace values {

// False when memory runs out.
bool open_lasting_texts(COB_THIS* session);
void close_lasting_texts(COB_THIS* session);

inline char16_t* empty_text(COB_THIS* session) { return session->run->lasting_texts->empty; }
// The same one for equal texts; null when memory runs out. They add up, so it is for what a program has few
// of.
char16_t* lasting_text(COB_THIS* session, std::u16string_view text);
// The text of this letter alone, which must be one of the first letter_count.
char16_t* lasting_letter(COB_THIS* session, char16_t letter);
// Whether many may have the text, so that it must not be written to. It must lie in a block of a heap.
inline bool is_lasting(char16_t* text) {
    const shr_block_measure measure = shr_heap_own_measure(text);
    return measure.number && !measure.size;
}

// The same for a record of any type.
inline bool owns_lasting_text(const value_record& record) {
    return record.type == type_string && owns_text(record) && is_lasting(record.pointer<char16_t>());
}

}  // namespace values

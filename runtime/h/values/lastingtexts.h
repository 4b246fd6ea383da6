// Texts that many records of a session share, and that last as long as the session: the empty text that new
// records start with, texts of one letter, constants of scripts, and the names that errors tell. They have no
// room to grow, so they are never written to (convert.h), and freeing one does nothing.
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
    // Texts of one letter, by the letter, made when first needed. The one for 0 is the empty text.
    std::array<char16_t*, letter_count> letters;
};

namespace values {

// False when memory runs out.
bool open_lasting_texts(COB_THIS* session);
void close_lasting_texts(COB_THIS* session);

inline char16_t* empty_text(COB_THIS* session) { return session->run->lasting_texts->empty; }
// Returns the shared copy of a text; null when memory runs out. Copies are never freed before the session
// ends, so this is for texts of which a program has few.
char16_t* lasting_text(COB_THIS* session, std::u16string_view text);
// The text of this letter alone, which must be one of the first letter_count.
char16_t* lasting_letter(COB_THIS* session, char16_t letter);
// Whether the text, which must lie in a block of a heap, is shared, and so must not be written to.
inline bool is_lasting(char16_t* text) {
    const shr_block_measure measure = shr_heap_own_measure(text);
    return measure.number && !measure.size;
}

// Whether the record is a string that has a shared text.
inline bool owns_lasting_text(const value_record& record) {
    return record.type == type_string && owns_text(record) && is_lasting(record.pointer<char16_t>());
}

}  // namespace values

// Library files as scripts see them: listings, and Gridlet objects that come in as syntax.
#pragma once

#include <string>

#include "session.h"

class gridlet_engine;
struct shr_lib_entry;

struct FN_LIBRARY_LISTING {
    bool is_compiled;  // else only sources are listed
    bool is_extended;  // with the names of the kinds
    std::u16string text;
};

// Adds the entry's line to a FN_LIBRARY_LISTING: name, time, comment and kind, parted by tabs.
OV_EXPORT void FN_LibraryEntryList(const shr_lib_entry* entry, void* listing);
// The lines of the entries of a kind of libdirtype, as a text in the session's value pool. Null when the
// library can't be opened; none can in the 8-bit form, which our files never had.
char16_t* FN_LibraryListEntries(COB_THIS* session, const char16_t* library, std::int16_t kind, bool extended,
                                bool is_8_bit);

struct FN_GRIDLET_SOURCE {
    std::u16string library, name, syntax;
    const char16_t* comment;  // null for none
};
// Stores the syntax and what the engine compiles of it. The message tells why it did not compile.
[[nodiscard]] bool FN_LibraryImportGridlet(COB_THIS* session, gridlet_engine& engine,
                                           const FN_GRIDLET_SOURCE& source, std::u16string& message);

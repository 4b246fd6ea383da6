// Library files as scripts see them.
#pragma once

#include <string>

#include "objmgr/session.h"

struct shr_lib_entry;

struct FN_LIBRARY_LISTING {
    bool is_compiled;  // lists compiled entries, too, not only sources
    bool is_extended;  // lines end with the name of the entry's kind
    std::u16string text;
};

// Adds the entry's line to a FN_LIBRARY_LISTING: name, time, comment and kind, parted by tabs.
OV_EXPORT void FN_LibraryEntryList(const shr_lib_entry* entry, void* listing);
// Returns the lines of all entries of a kind of libdirtype, as a text in the session's value pool. Null when
// the library can't be opened, and always for the 8-bit form, which our files never had.
char16_t* list_entries(COB_THIS* session, const char16_t* library, std::int16_t kind, bool extended,
                       bool is_8_bit);

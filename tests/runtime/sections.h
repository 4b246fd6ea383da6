// Parts of a group's entry in a library: writes them, and reads them from any bytes.
#pragma once

#include "objmgr/librarylist.h"
#include "objmgr/openentry.h"
#include "testlibrary.h"

// Returns the bytes that the writer puts into an entry; none when it fails.
template <typename Write>
std::vector<std::byte> written_section(COB_THIS* session, Write write) {
    test_library library("section");
    EXPECT_EQ(ob_open_lib_for_write(session, library.path()), 0u);
    EXPECT_EQ(ob_open_entry_for_write(session, u"section", nullptr), 0u);
    std::uint32_t failure = write();
    EXPECT_EQ(ob_close_entry(session), failure);
    ob_close_lib(session);
    return library.get(u"section");
}

// Calls the reader with an entry of these bytes, and returns its result.
template <typename Read>
auto read_section(COB_THIS* session, std::vector<std::byte> bytes, Read read) {
    session->entry->buffer = bytes.data();
    session->entry->cursor = 0;
    session->entry->size = static_cast<std::uint32_t>(bytes.size());
    auto result = read();
    session->entry->buffer = nullptr;
    session->entry->cursor = session->entry->size = 0;
    return result;
}

inline std::vector<std::byte> bytes_of(std::initializer_list<int> values) {
    std::vector<std::byte> bytes;
    for (int value : values) bytes.push_back(static_cast<std::byte>(value));
    return bytes;
}

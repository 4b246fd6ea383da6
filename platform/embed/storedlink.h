// Links to files, which lie in storages in place of documents.
#pragma once

#include <optional>
#include <string>

#include "shr/compound.h"

namespace embed {

struct stored_link {
    std::u16string path;      // in full
    std::u16string relative;  // from the program's working folder; empty when there is no such path
    // when the file was last written before the picture was made, in 0.1 µs from 1601 on
    std::uint64_t seen = 0;
};

// The storage's picture stays.
void put_link(shr::compound_member& storage, const stored_link& link);
std::optional<stored_link> link_in(const shr::compound_member& storage);

}  // namespace embed

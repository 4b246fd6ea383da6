// What sockets bring: records and messages, in whatever pieces they come. The pieces change nothing.
#include <algorithm>
#include <cstdlib>
#include <string_view>
#include <vector>

#include "../../runtime/distrib/records.h"

// Feeds the bytes to a record_reader piece by piece and lists the messages that come out; the
// lists for small pieces and for one large piece must be equal.
static std::vector<std::string> read(std::string_view bytes, std::size_t piece) {
    distrib::record_reader reader;
    std::vector<std::string> found;
    while (!bytes.empty() && !reader.is_broken()) {
        const std::span<char> room = reader.room();
        if (room.empty()) std::abort();
        const std::size_t count = std::min({piece, room.size(), bytes.size()});
        bytes.copy(room.data(), count);
        bytes.remove_prefix(count);
        reader.add(count);
        // One piece can complete several messages, so all are taken before more is added.
        while (auto next = reader.next()) {
            if (next->message.size() != next->head.size) std::abort();
            found.push_back(std::to_string(next->head.number) +
                            std::string(next->message.begin(), next->message.end()));
        }
    }
    // Makes the lists differ when only one of the readers breaks.
    if (reader.is_broken()) found.emplace_back("broken");
    return found;
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const std::string_view bytes(reinterpret_cast<const char*>(data), size);
    // The low six bits are the piece size: 0x45 gives 5. For 0x40 they are 0, which would never
    // advance, so 1 is used.
    if (size > 1 && read(bytes.substr(1), bytes[0] & 63 ? bytes[0] & 63 : 1) != read(bytes.substr(1), size))
        std::abort();
    return 0;
}

// Whatever can be read is written so that it is read as the same again, and every key leads to a member.
#include "shr/json.h"

#include <cstdlib>

namespace {

void require(bool condition) {
    if (!condition) std::abort();
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    using namespace shr::json;
    document read, again;
    const std::u16string mistake = read.read_bytes({reinterpret_cast<const char*>(data), size});
    require(mistake.empty() == (read.root() != no_item));
    if (!mistake.empty()) return 0;
    const std::string text = read.bytes(read.root());
    for (const shr::encoding how : {shr::encoding::ansi, shr::encoding::utf16le, shr::encoding::utf8}) {
        require(again.read_bytes(read.bytes(read.root(), how)).empty());
        require(again.bytes(again.root()) == text);
    }
    const item root = read.root();
    if (read.kind_of(root) != kind::object) return 0;
    while (read.count(root) > 0) {
        const std::u16string key = read.key(read.child(root, 0));
        require(read.key(read.find(root, key, matching::ignore_case)) == key);
        require(read.set(root, key, nullptr) != no_item && read.remove(root, key));
        require(read.find(root, key) == no_item);
    }
    return 0;
}

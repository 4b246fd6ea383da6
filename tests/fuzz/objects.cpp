#include "embed/storedfile.h"
#include "embed/storedlink.h"
#include "embed/storedpicture.h"

// A link or file that is found in an OLE object can be stored in another one, and is found there.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const std::string_view file(reinterpret_cast<const char*>(data), size);
    for (const auto& storage : {shr::read_compound(file), embed::read_older_object(file)}) {
        if (!storage) continue;
        (void)embed::picture_in(*storage);  // there may be no picture
        if (const auto link = embed::link_in(*storage)) {
            embed::put_link(*storage, *link);
            if (embed::link_in(*storage)->path != link->path) __builtin_trap();
        }
        const auto found = embed::file_in(*storage);
        if (!found) continue;
        shr::compound_member again;
        if (!embed::put_file(again, *found)) continue;
        const auto back = embed::file_in(again);
        if (!back || back->bytes != found->bytes || back->name != found->name) __builtin_trap();
    }
    return 0;
}

// The descriptions of extension libraries. What is read as a whole is also read for its signatures alone, and
// then has the same classes and methods; each gives a source that begins as an entry does.
#include "../../compiler/syntax/blocks.h"
#include "../../runtime/extension/descriptionsource.h"

using namespace extension;

namespace {

bool same_names(const std::vector<described_method>& a, const std::vector<described_method>& b) {
    return std::ranges::equal(a, b, [](const described_method& one, const described_method& other) {
        return one.system_event != 0xFFFF || one.name == other.name;
    });
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const std::u16string text(data, data + size);
    const description whole = read_description(text, reading::whole),
                      signatures = read_description(text, reading::signatures);
    if (!whole.problem.empty()) return 0;
    if (!signatures.problem.empty() || whole.classes.size() != signatures.classes.size() ||
        !same_names(whole.functions, signatures.functions))
        std::abort();
    for (std::size_t i = 0; i < whole.classes.size(); ++i)
        if (!same_names(whole.classes[i].methods, signatures.classes[i].methods)) std::abort();
    for (const entry_source& each : sources_of(whole, u"x.dll"))
        if (quillon::find_blocks(each.text).empty()) std::abort();
    return 0;
}

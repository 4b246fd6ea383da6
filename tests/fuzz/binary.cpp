// The streams of a binary document, which may contradict each other. The input begins with the sizes of the
// first two, of four bytes each.
#include "readdocument.h"
#include "richtext/formats/formats.h"
#include "shr/compound.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    if (size < 8) return 0;
    std::string_view rest(reinterpret_cast<const char*>(data) + 8, size - 8);
    shr::compound_member root;
    root.is_folder = true;
    int number = 0;
    for (const char16_t* name : {u"WordDocument", u"1Table", u"Data"}) {
        std::uint32_t told = 0;
        for (int byte = 0; byte < 4 && number < 2; ++byte)
            told |= std::uint32_t{data[number * 4 + byte]} << byte * 8;
        const std::size_t part = number++ == 2 ? rest.size() : std::min<std::size_t>(told, rest.size());
        auto member = std::make_shared<shr::compound_member>();
        member->name = name;
        member->bytes = rest.substr(0, part);
        root.members.push_back(std::move(member));
        rest.remove_prefix(part);
    }
    if (const auto file = shr::write_compound(root)) check_document(rich_text::read_binary(*file));
    return 0;
}

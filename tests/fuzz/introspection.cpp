// Any text is read as the description of a component. Each member that is listed can be found, and what was
// read is written so that it is read as the same again.
#include <cstdlib>

#include "com/description.h"

namespace {

void require(bool condition) {
    if (!condition) std::abort();
}

void ask(ITypeInfo& info, const com::type_description& type) {
    TYPEATTR* attributes;
    require(info.GetTypeAttr(&attributes) == S_OK);
    for (std::uint32_t i = 0; i < attributes->cFuncs; ++i) {
        FUNCDESC* function;
        require(info.GetFuncDesc(i, &function) == S_OK);
        info.ReleaseFuncDesc(function);
    }
    info.ReleaseTypeAttr(attributes);
    for (const com::member& each : type.members) {
        const auto id = type.find(each.name);
        require(id.has_value());
        require(type.choose(*id, static_cast<std::uint16_t>(each.kinds), each.parameters.size()) ||
                !each.kinds);
        for (const int place : each.answers) require(place < static_cast<int>(each.parameters.size()));
    }
}

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const auto read = com::read_introspection({reinterpret_cast<const char*>(data), size});
    if (!read) return 0;
    const auto whole = std::make_shared<const com::type_description>(com::joined(u"org.test.Player", *read));
    ask(*com::type_info(whole), *whole);
    for (const auto& type : read->types) ask(*com::type_info(type), *type);
    const std::string text = com::write_introspection(*read);
    const auto again = com::read_introspection(text);
    require(again && com::write_introspection(*again) == text);
    return 0;
}

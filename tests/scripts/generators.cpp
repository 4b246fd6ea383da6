// The registry of component generators, with the generator in tests/native/generatortest.c.
#include <unistd.h>

#include <filesystem>

#include "../folders.h"
#include "interopgenerators.h"
#include "interopstring.h"
#include "objmgr/interopobject.h"

namespace {

template <typename T>
using held = slots::counted<T>;

template <typename Interface, typename Call>
held<Interface> made(Call call) {
    Interface* object = nullptr;
    const OVRESULT result = call(&object);
    EXPECT_EQ(result, object ? 0 : OVRESULT_FAIL);
    return held<Interface>::adopt(object);
}

std::u16string name_of(OVIGeneratorDef& definition) {
    const auto name = made<OVIString>([&](auto** out) { return definition.GetName(out); });
    return interop::text_of(name.get());
}

// Has a registry of its own.
class Generators : public testing::Test {
  protected:
    Generators() { setenv("ORVANT_REGISTRY", (folder.path() / "registry.db").c_str(), 1); }
    ~Generators() override { unsetenv("ORVANT_REGISTRY"); }

    const temporary_folder folder;
};

}  // namespace

TEST_F(Generators, AreFoundByTheirTypeAndId) {
    const auto registry = made<OVIGeneratorRegistry>(CreateOVIGeneratorRegistry);
    const auto library = made<OVIString>([](auto** out) {
        const auto program = std::filesystem::read_symlink("/proc/self/exe");
        return CreateOVIString((program.parent_path() / "generatortest.so").u16string().c_str(), out);
    });
    const auto listed = [&](std::uint32_t type) {
        return made<OVIGeneratorDefIterator>([&](auto** out) { return registry->GetGenerators(type, out); });
    };
    const auto count = [&](std::uint32_t type) {
        std::uint32_t number = 9;
        EXPECT_EQ(listed(type)->GetCount(&number), 0);
        return number;
    };
    const OVCLSID tea{7, 0, 0, {}}, coffee{8, 0, 0, {}};
    // A generator that the library doesn't have can't be registered.
    EXPECT_EQ(registry->RegisterGenerator(coffee, 5, library.get()), OVRESULT_FAIL);
    EXPECT_EQ(registry->RegisterGenerator(tea, 5, nullptr), OVRESULT_FAIL);
    EXPECT_EQ(count(5), 0u);
    EXPECT_EQ(registry->RegisterGenerator(tea, 5, library.get()), 0);
    EXPECT_EQ(count(5), 1u);
    EXPECT_EQ(count(6), 0u);
    const auto all = listed(5);
    const auto first = made<OVIGeneratorDef>([&](auto** out) { return all->GetFirst(out); });
    EXPECT_EQ(name_of(*first.get()), u"Tea");
    EXPECT_FALSE(made<OVIGeneratorDef>([&](auto** out) { return all->GetNext(out); }));
    EXPECT_TRUE(made<OVIUnknown>([&](auto** out) { return registry->GetGenerator(tea, out); }));
    EXPECT_FALSE(made<OVIUnknown>([&](auto** out) { return registry->GetGenerator(coffee, out); }));
    EXPECT_EQ(registry->UnregisterGenerator(tea), 0);
    EXPECT_EQ(count(5), 0u);
    EXPECT_FALSE(made<OVIUnknown>([&](auto** out) { return registry->GetGenerator(tea, out); }));
}

// The registry of component generators: one key in the machine's registry for each, named by its class id.
#include "interopgenerators.h"

#include "containers.h"
#include "interopstring.h"
#include "objmgr/interopobject.h"
#include "win/module.h"
#include "win/registry.h"

using namespace interop;

namespace {

constexpr char16_t generator_keys[] = u"Software\\Dunmere\\Orvant\\19.0\\CLSID";
constexpr char16_t library_value[] = u"InProcServer32", type_value[] = u"OVObjectType";

std::u16string text_or_empty(OVIString* string) {
    const char16_t* text = text_of(string);
    return text ? text : u"";
}

std::u16string name_of(const OVCLSID& id) {
    OVIString* text = nullptr;
    if (OVUtil_StringForOVCLSID(&id, &text)) return {};
    return text_or_empty(slots::counted<OVIString>::adopt(text).get());
}

slots::counted<OVIUnknown> load_generator(const std::u16string& library, const OVCLSID& id) {
    using make_factory = OVRESULT(OVIGeneratorFactory * *factory);
    HMODULE module = library.empty() ? nullptr : LoadLibraryW(library.c_str());
    auto* create = module
                       ? reinterpret_cast<make_factory*>(GetProcAddress(module, "CreateOVIGeneratorFactory"))
                       : nullptr;
    OVIGeneratorFactory* factory = nullptr;
    OVIUnknown* made = nullptr;
    if (!create || create(&factory) < 0 || !factory) return {};
    auto owner = slots::counted<OVIGeneratorFactory>::adopt(factory);
    const bool is_made = factory->CreateGenerator(id, &made) >= 0;
    auto generator = slots::counted<OVIUnknown>::adopt(made);
    return is_made ? std::move(generator) : slots::counted<OVIUnknown>();
}

slots::counted<OVIGeneratorDef> definition_of(OVIUnknown* generator) {
    return query<OVIGeneratorDef>(generator, OVIID_OVIGeneratorDef);
}

std::u16string read(HKEY key, std::u16string_view name) {
    std::optional<win::registry_value> value = RegQueryValueExW(key, name);
    return value ? value->text() : u"";
}

class OVIGeneratorDefIteratorImpl
    : public object<answers<OVIGeneratorDefIterator, OVIID_OVIGeneratorDefIterator>> {
  public:
    // Generators that are registered badly or can't be loaded are left out.
    explicit OVIGeneratorDefIteratorImpl(std::uint32_t object_type) {
        std::optional<HKEY> all = RegOpenKeyExW(HKEY_LOCAL_MACHINE, generator_keys);
        std::optional<std::vector<std::u16string>> names = all ? RegEnumKeyExW(*all) : std::nullopt;
        for (const std::u16string& each : names ? *names : std::vector<std::u16string>())
            if (std::optional<HKEY> key = RegOpenKeyExW(*all, each)) add(*key, each, object_type);
    }

    OVRESULT GetFirst(OVIGeneratorDef** generator) override {
        next_ = 0;
        return GetNext(generator);
    }
    OVRESULT GetNext(OVIGeneratorDef** generator) override {
        if (!generator) return OVRESULT_FAIL;
        *generator = next_ < items_.size() ? items_[next_].get() : nullptr;
        if (!*generator) return OVRESULT_FAIL;
        ++next_;
        (*generator)->AddRef();
        return 0;
    }
    OVRESULT GetCount(std::uint32_t* count) override {
        return give(count, static_cast<std::uint32_t>(items_.size()));
    }

  private:
    void add(HKEY key, const std::u16string& name, std::uint32_t object_type) {
        const std::u16string type = read(key, type_value);
        OVIString* text = nullptr;
        OVCLSID id;
        if (std::strtoul(std::string(type.begin(), type.end()).c_str(), nullptr, 10) != object_type ||
            CreateOVIString(name.c_str(), &text))
            return;
        auto owner = slots::counted<OVIString>::adopt(text);
        if (OVUtil_OVCLSIDForString(text, &id)) return;
        slots::counted<OVIUnknown> generator = load_generator(read(key, library_value), id);
        if (slots::counted<OVIGeneratorDef> found = definition_of(generator.get()))
            items_.push_back(std::move(found));
    }

    std::vector<slots::counted<OVIGeneratorDef>> items_;
    std::size_t next_ = 0;
};

class OVIGeneratorRegistryImpl : public object<answers<OVIGeneratorRegistry, OVIID_OVIGeneratorRegistry>> {
  public:
    // Nothing is written unless the library has the generator.
    OVRESULT RegisterGenerator(const OVCLSID& id, std::uint32_t object_type, OVIString* library) override {
        const std::u16string name = name_of(id), path = text_or_empty(library);
        slots::counted<OVIUnknown> generator = load_generator(path, id);
        slots::counted<OVIGeneratorDef> definition = definition_of(generator.get());
        OVIString* shown = nullptr;
        if (name.empty() || !definition || definition->GetName(&shown) < 0) return OVRESULT_FAIL;
        const std::u16string title = text_or_empty(slots::counted<OVIString>::adopt(shown).get());
        const std::string type = std::to_string(object_type);
        std::optional<HKEY> key = RegCreateKeyExW(HKEY_LOCAL_MACHINE, generator_keys + (u"\\" + name));
        const std::pair<std::u16string_view, std::u16string> values[] = {
            {library_value, path},
            {u"", title},
            {u"URL", u"project://?action=new&guid=" + name},
            {type_value, std::u16string(type.begin(), type.end())},
            {u"DefaultIcon", path + u",0"},
            {u"ProjectTool", u" "}};
        for (const auto& [each, text] : values)
            if (!key || !RegSetValueExW(*key, each, win::registry_value::of_text(text))) return OVRESULT_FAIL;
        return 0;
    }
    OVRESULT UnregisterGenerator(const OVCLSID& id) override {
        const std::u16string name = name_of(id);
        if (name.empty()) return OVRESULT_FAIL;
        const std::u16string path = generator_keys + (u"\\" + name);
        const bool is_gone =
            RegDeleteKeyW(HKEY_LOCAL_MACHINE, path) || !RegOpenKeyExW(HKEY_LOCAL_MACHINE, path);
        return is_gone ? 0 : OVRESULT_FAIL;
    }
    OVRESULT GetGenerators(std::uint32_t object_type, OVIGeneratorDefIterator** generators) override {
        return create<OVIGeneratorDefIteratorImpl>(generators, object_type);
    }
    OVRESULT GetGenerator(const OVCLSID& id, OVIUnknown** generator) override {
        if (!generator) return OVRESULT_FAIL;
        std::optional<HKEY> key = RegOpenKeyExW(HKEY_LOCAL_MACHINE, generator_keys + (u"\\" + name_of(id)));
        *generator = key ? load_generator(read(*key, library_value), id).release() : nullptr;
        return *generator ? 0 : OVRESULT_FAIL;
    }
};

}  // namespace

OVRESULT CreateOVIGeneratorRegistry(OVIGeneratorRegistry** registry) {
    return create<OVIGeneratorRegistryImpl>(registry);
}

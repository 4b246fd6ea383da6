/*
 * Serves type libraries that are read from introspection files. `load` reads and parses a file and
 * hands the description to `type_library`, whose object answers every call from it. LoadTypeLib
 * takes the path as given, while LoadRegTypeLib first finds it in the registry by id, version,
 * language and system. The description stays constant once the object is made, and each request
 * for type information passes on a counted reference to the library along with the type.
 */
#include <unicode/uloc.h>

#include <algorithm>
#include <array>
#include <charconv>

#include "com/describedtype.h"
#include "com/registry.h"
#include "shr/textview.h"
#include "win/file.h"
#include "win/icu.h"
#include "win/registry.h"
#include "win/utf8.h"

namespace com {

namespace {

// An index is the position of a type in the description, so one that a method accepts means the
// same type in the others for as long as the object lives.
class described_library : public object<ITypeLib> {
  public:
    explicit described_library(library_description library) : told_(std::move(library)) {}

    std::uint32_t GetTypeInfoCount() override { return static_cast<std::uint32_t>(told_.types.size()); }
    HRESULT GetTypeInfo(std::uint32_t index, ITypeInfo** info) override;
    HRESULT GetTypeInfoType(std::uint32_t index, TYPEKIND* kind) override;
    HRESULT GetTypeInfoOfGuid(const GUID& type, ITypeInfo** info) override;
    HRESULT GetLibAttr(TLIBATTR** attributes) override;
    HRESULT GetTypeComp(ITypeComp** compiler) override {
        *compiler = nullptr;
        return E_NOTIMPL;
    }
    HRESULT GetDocumentation(std::int32_t index, BSTR* name, BSTR* description, std::uint32_t* context,
                             BSTR* file) override;
    HRESULT IsName(char16_t* name, std::uint32_t hash, std::int32_t* is_name) override;
    HRESULT FindName(char16_t* name, std::uint32_t hash, ITypeInfo** infos, MEMBERID* members,
                     std::uint16_t* count) override;
    // Undoes the `new` in GetLibAttr, so the two must change together.
    void ReleaseTLibAttr(TLIBATTR* attributes) override { delete attributes; }

  private:
    const library_description told_;
};

// Leaves `info` null on failure. `reference<ITypeLib>(this)` adds a reference to the library, and
// `release` hands the caller the one that comes with the new object.
HRESULT described_library::GetTypeInfo(std::uint32_t index, ITypeInfo** info) {
    *info = nullptr;
    if (index >= told_.types.size()) return TYPE_E_ELEMENTNOTFOUND;
    *info = type_info(told_.types[index], reference<ITypeLib>(this), index).release();
    return S_OK;
}

HRESULT described_library::GetTypeInfoType(std::uint32_t index, TYPEKIND* kind) {
    if (index >= told_.types.size()) return TYPE_E_ELEMENTNOTFOUND;
    *kind = told_.types[index]->kind;
    return S_OK;
}

HRESULT described_library::GetTypeInfoOfGuid(const GUID& type, ITypeInfo** info) {
    const auto found = std::ranges::find_if(told_.types, [&](const auto& each) { return each->id == type; });
    // Without a match `found` is the end, and its index equals the number of types, which
    // GetTypeInfo turns down: of 3 types, index 3 gives TYPE_E_ELEMENTNOTFOUND and a null `info`.
    return GetTypeInfo(static_cast<std::uint32_t>(found - told_.types.begin()), info);
}

HRESULT described_library::GetLibAttr(TLIBATTR** attributes) {
    constexpr std::uint32_t of_64_bits = 3;
    *attributes = new TLIBATTR{told_.id, 0, of_64_bits, told_.major, told_.minor, 0};
    return S_OK;
}

HRESULT described_library::GetDocumentation(std::int32_t index, BSTR* name, BSTR* description,
                                            std::uint32_t* context, BSTR* file) {
    // A type documents itself under MEMBERID_NIL. Any negative index, not just -1, falls through
    // to the library's own texts.
    if (index >= 0) {
        reference<ITypeInfo> type;
        const HRESULT found = GetTypeInfo(static_cast<std::uint32_t>(index), type.receive());
        return FAILED(found) ? found : type->GetDocumentation(MEMBERID_NIL, name, description, context, file);
    }
    bool is_complete = true;
    // Skips a place that the caller left null. An empty text is handed out as a null BSTR and is
    // no failure; only a text that has characters and still comes out null means that memory ran
    // out.
    const auto give = [&is_complete](BSTR* place, std::u16string_view text) {
        if (!place) return;
        *place = text.empty() ? nullptr : new_bstr(text);
        is_complete &= text.empty() || *place;
    };
    give(name, told_.name);
    give(description, told_.description);
    give(file, told_.help_file);
    if (context) *context = told_.help_context;
    return is_complete ? S_OK : E_OUTOFMEMORY;
}

// True for the name of a type or of a member of any type. The hash isn't needed, since the names
// themselves are compared.
HRESULT described_library::IsName(char16_t* name, std::uint32_t, std::int32_t* is_name) {
    *is_name = std::ranges::any_of(told_.types, [&](const auto& type) {
        return shr::same_name(type->name, name) ||
               std::ranges::any_of(type->members,
                                   [&](const member& each) { return shr::same_name(each.name, name); });
    });
    return S_OK;
}

HRESULT described_library::FindName(char16_t* name, std::uint32_t, ITypeInfo** infos, MEMBERID* members,
                                    std::uint16_t* count) {
    // `count` brings the room in both arrays and takes back the number of matches. With room for 2
    // and three matching types, the search stops after the second and leaves 2.
    const std::uint16_t room = std::exchange(*count, 0);
    for (std::uint32_t index = 0; index < told_.types.size() && *count < room; ++index) {
        const type_description& type = *told_.types[index];
        // Each type gives one entry at most. Its own name goes before a member's and is told as
        // MEMBERID_NIL.
        const auto id = shr::same_name(type.name, name) ? std::optional(MEMBERID_NIL) : type.find(name);
        // The count grows only after success, so the next match reuses the slot of a type that
        // couldn't be handed out.
        if (!id || FAILED(GetTypeInfo(index, &infos[*count]))) continue;
        members[(*count)++] = *id;
    }
    return S_OK;
}

// Returns the greatest minor version that is registered, from `least` on, since that describes the most.
std::optional<std::uint16_t> newest_minor(const std::u16string& library, std::uint16_t major,
                                          std::uint16_t least) {
    // Stays empty when the library has no key or no version that fits, which is not the same as a
    // minor version of 0.
    std::optional<std::uint16_t> newest;
    const auto key = RegOpenKeyExW(HKEY_CLASSES_ROOT, library);
    if (!key) return newest;
    for (const std::u16string& each : RegEnumKeyExW(*key).value_or(std::vector<std::u16string>())) {
        const std::string version = win::to_utf8(each);
        const char* const end = version.data() + version.size();
        std::uint16_t its_major = 0, its_minor = 0;
        const auto [dot, error] = std::from_chars(version.data(), end, its_major, 16);
        // Subkeys are named major.minor in hexadecimal, and other names are passed over. For major
        // 1 and `least` 2, the keys 1.1, 1.9, 1.a and 2.0 give 10, from 1.a. `dot` is compared
        // with `end` before it is read.
        if (error != std::errc() || dot == end || *dot != '.' || its_major != major) continue;
        if (std::from_chars(dot + 1, end, its_minor, 16).ptr != end || its_minor < least) continue;
        newest = std::max(newest.value_or(0), its_minor);
    }
    return newest;
}

// The languages under which a library may be registered, the best first: the one that is asked for, the
// user's with its country and without it, and none.
std::array<LCID, 4> languages_for(LCID wanted) {
    constexpr LCID without_country = 0x3FF, of_no_desktop = 0x7F, english = 0x409;
    LCID language = wanted;
    if (wanted == LOCALE_USER_DEFAULT || wanted == LOCALE_SYSTEM_DEFAULT) {
        // The two default values stand for a choice, not a language, so ICU is asked for the
        // user's.
        language = ICU(uloc_getLCID)(ICU(uloc_getDefault)());
        if (language == of_no_desktop) language = english;
    }
    // For 0x407 this gives 0x407, 0x407, 0x007 and 0. A repeated entry costs only a second lookup.
    return {wanted, language, language & without_country, 0};
}

// Writes lower case without leading zeros, as in 409 for 0x409. Eight digits hold any 32-bit
// number, and the text ends where `to_chars` stopped, as there is no terminator.
std::u16string hexadecimal(std::uint32_t number) {
    char digits[8];
    return win::from_utf8({digits, std::to_chars(digits, std::end(digits), number, 16).ptr});
}

// `library` is null unless all steps succeed. A file that can't be read and one that can't be
// understood give different errors.
HRESULT load(const std::u16string& file, std::u16string_view help_folder, ITypeLib** library) {
    *library = nullptr;
    const auto text = win::read_file(file);
    if (!text) return TYPE_E_CANTLOADLIBRARY;
    auto read = read_introspection(*text);
    if (!read) return TYPE_E_INVDATAREAD;
    std::u16string& help = read->help_file;
    // A relative help path is put behind `help_folder`, which must end in a separator: guide.html
    // in /opt/lib/ becomes /opt/lib/guide.html.
    if (!help.empty() && help[0] != u'/' && help[0] != u'\\') help.insert(0, help_folder);
    *library = type_library(std::move(*read)).release();
    return S_OK;
}

}  // namespace

reference<ITypeLib> type_library(library_description library) {
    return make<described_library>(std::move(library));
}

}  // namespace com

// The help folder is empty here, so a relative help path stays as the file has it.
HRESULT LoadTypeLib(const char16_t* file, ITypeLib** library) { return com::load(file, {}, library); }

// The registry doesn't tell where a library's help lies, so it is looked for beside the library.
HRESULT LoadRegTypeLib(const GUID& library_id, std::uint16_t major, std::uint16_t minor, LCID locale,
                       ITypeLib** library) {
    *library = nullptr;
    const std::u16string key = u"TypeLib\\" + com::text_of(library_id);
    const auto newest = com::newest_minor(key, major, minor);
    if (!newest) return TYPE_E_LIBNOTREGISTERED;
    // Numbers in the path are hexadecimal, as `newest_minor` reads them: version 1.10 in decimal
    // is found under 1.a.
    const std::u16string version =
        key + u'\\' + com::hexadecimal(major) + u'.' + com::hexadecimal(*newest) + u'\\';
    // Language counts for more than system: both systems are tried for one language before the
    // next.
    for (const LCID each : com::languages_for(locale))
        for (const char16_t* const system : {u"\\win64", u"\\win32"}) {
            const std::u16string file = com::registered_text(version + com::hexadecimal(each) + system);
            if (file.empty()) continue;
            // Keeps the separator. Without one, `npos` + 1 wraps to 0 and the folder is empty.
            const std::size_t folder = file.find_last_of(u"/\\") + 1;
            // The first registered path decides. If its file fails to load, that error is returned
            // and no other language or system is tried.
            return com::load(file, std::u16string_view(file).substr(0, folder), library);
        }
    return TYPE_E_LIBNOTREGISTERED;
}

#include "interopids.h"

#include "com/ids.h"
#include "objmgr/interopobject.h"
#include "objmgr/slots.h"
#include "shr/text.h"
#include "win/com.h"

namespace {

using interop::text_of;

// Where the fields of an id stand in its text: three numbers, then eight bytes.
constexpr struct {
    std::uint8_t start, length;
} fields[] = {{1, 8},  {10, 4}, {15, 4}, {20, 2}, {22, 2}, {25, 2},
              {27, 2}, {29, 2}, {31, 2}, {33, 2}, {35, 2}};

std::uint32_t read_field(std::u16string_view text) {
    std::uint32_t number = 0;
    for (char16_t unit : text) {
        const std::size_t digit = std::u16string_view(u"0123456789abcdef").find(shr_fold_case(unit));
        if (digit == text.npos) break;
        number = number << 4 | static_cast<std::uint32_t>(digit);
    }
    return number;
}

}  // namespace

OVRESULT OVUtil_StringForOVIID(const OVIID* id, OVIString** text) {
    return CreateOVIString(com::text_of(std::bit_cast<GUID>(*id)).c_str(), text);
}

OVRESULT OVUtil_OVIIDForString(OVIString* string, OVIID* id) {
    const char16_t* start = text_of(string);
    if (!start) return OVRESULT_FAIL;
    std::u16string_view text(start);
    text.remove_prefix(std::min(text.find_first_not_of(u' '), text.size()));
    if (text.size() < 38 || text[0] != u'{' || text[37] != u'}') return OVRESULT_FAIL;
    for (int dash : {9, 14, 19, 24})
        if (text[dash] != u'-') return OVRESULT_FAIL;
    auto field = [text](std::size_t i) { return read_field(text.substr(fields[i].start, fields[i].length)); };
    id->data1 = field(0);
    id->data2 = static_cast<std::uint16_t>(field(1));
    id->data3 = static_cast<std::uint16_t>(field(2));
    for (std::size_t i = 0; i < 8; ++i) id->data4[i] = static_cast<std::uint8_t>(field(i + 3));
    return 0;
}

std::uint32_t OVUtil_IsEqualOVIID(const OVIID* a, const OVIID* b) { return *a == *b; }

OVRESULT OVUtil_CopyOVIID(OVIID* target, const OVIID* source) {
    *target = *source;
    return 0;
}

OVRESULT OVUtil_StringForOVCLSID(const OVCLSID* id, OVIString** text) {
    return OVUtil_StringForOVIID(id, text);
}
OVRESULT OVUtil_OVCLSIDForString(OVIString* text, OVCLSID* id) { return OVUtil_OVIIDForString(text, id); }
std::uint32_t OVUtil_IsEqualOVCLSID(const OVCLSID* a, const OVCLSID* b) { return OVUtil_IsEqualOVIID(a, b); }
OVRESULT OVUtil_CopyOVCLSID(OVCLSID* target, const OVCLSID* source) {
    return OVUtil_CopyOVIID(target, source);
}

OVRESULT OVUtil_NewOVIID(OVIID* id) {
    GUID guid{};
    OVRESULT result = CoCreateGuid(&guid);
    *id = result == 0 ? std::bit_cast<OVIID>(guid) : OVIID{};
    return result;
}

OVRESULT OVUtil_DescriptionFor(OVRESULT, OVIString** text) { return CreateOVIString(u"OVRESULT_FAIL", text); }

OVRESULT OVUtil_ReplaceLibraryPathsIn(OVIString* libraries, OVIString* folder, OVIString** result) {
    const char16_t* list = text_of(libraries);
    const char16_t* target = text_of(folder);
    if (!result || !list || !target) return OVRESULT_FAIL;
    const char16_t* separator = std::u16string_view(target).find(u'/') == std::u16string::npos ? u"\\" : u"/";
    std::u16string moved;
    for (std::u16string_view rest(list);;) {
        std::u16string_view entry = rest.substr(0, rest.find(u';'));
        std::size_t name = entry.find_last_of(u"\\/:");
        moved.append(target).append(separator).append(name == entry.npos ? entry : entry.substr(name + 1));
        if (entry.size() == rest.size()) break;
        moved += u';';
        rest.remove_prefix(entry.size() + 1);
    }
    return CreateOVIString(moved.c_str(), result);
}

// The basis of all interop interfaces: result codes, ids and the root interface. Functions are called by
// position, so interfaces are abstract classes without virtual destructor, and their order never changes.
#pragma once

#include <cstdint>

#include "export.h"

using OVRESULT = std::int32_t;
inline constexpr OVRESULT OVRESULT_FAIL = static_cast<OVRESULT>(0x80043C00);

struct OVIID {
    std::uint32_t data1;
    std::uint16_t data2;
    std::uint16_t data3;
    std::uint8_t data4[8];

    friend bool operator==(const OVIID&, const OVIID&) = default;
};
static_assert(sizeof(OVIID) == 16);
using OVCLSID = OVIID;

class OV_INTERFACE OVIUnknown {
  public:
    virtual OVRESULT QueryInterface(const OVIID& id, void** object) = 0;
    virtual std::uint32_t AddRef() = 0;
    virtual std::uint32_t Release() = 0;

  protected:
    ~OVIUnknown() = default;
};

class OVIString;

// The text form of an id is "{8-4-4-4-12}" in upper-case hexadecimal digits. Leading spaces and whatever
// follows the "}" are ignored; a field ends at its first character that is no digit.
OV_EXPORT_RESULT OVRESULT OVUtil_StringForOVIID(const OVIID* id, OVIString** text);
OV_EXPORT_RESULT OVRESULT OVUtil_StringForOVCLSID(const OVCLSID* id, OVIString** text);
// `id` is written only on success.
OV_EXPORT_RESULT OVRESULT OVUtil_OVIIDForString(OVIString* text, OVIID* id);
OV_EXPORT_RESULT OVRESULT OVUtil_OVCLSIDForString(OVIString* text, OVCLSID* id);
OV_EXPORT std::uint32_t OVUtil_IsEqualOVIID(const OVIID* a, const OVIID* b);
OV_EXPORT std::uint32_t OVUtil_IsEqualOVCLSID(const OVCLSID* a, const OVCLSID* b);
OV_EXPORT_RESULT OVRESULT OVUtil_CopyOVIID(OVIID* target, const OVIID* source);
OV_EXPORT_RESULT OVRESULT OVUtil_CopyOVCLSID(OVCLSID* target, const OVCLSID* source);
// Makes a random id; all zero on failure.
[[nodiscard]] OVRESULT OVUtil_NewOVIID(OVIID* id);
OV_EXPORT_RESULT OVRESULT OVUtil_DescriptionFor(OVRESULT result, OVIString** text);
// Replaces the folder of each library in a list, whose items are separated by ";".
OV_EXPORT_RESULT OVRESULT OVUtil_ReplaceLibraryPathsIn(OVIString* libraries, OVIString* folder,
                                                       OVIString** result);

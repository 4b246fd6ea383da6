// The registry of component generators: libraries that make components from Quillon classes.
#pragma once

#include "interop.h"

class OVIString;

inline constexpr OVIID OVIID_OVIGeneratorDef{
    0x8B1E5C34, 0x2F0D, 0x4C7A, {0xA3, 0x5B, 0x71, 0xD2, 0x0E, 0x96, 0x4F, 0xC8}};

// What a generator tells about itself. QueryInterface of a generator gives it for OVIID_OVIGeneratorDef.
class OV_INTERFACE OVIGeneratorDef : public OVIUnknown {
  public:
    virtual OVRESULT GetObjectType(std::uint32_t* object_type) = 0;
    virtual OVRESULT GetName(OVIString** name) = 0;

  protected:
    ~OVIGeneratorDef() = default;
};

// A generator library exports CreateOVIGeneratorFactory(OVIGeneratorFactory**). The caller releases it.
class OV_INTERFACE OVIGeneratorFactory : public OVIUnknown {
  public:
    virtual OVRESULT CreateGenerator(const OVCLSID& id, OVIUnknown** generator) = 0;

  protected:
    ~OVIGeneratorFactory() = default;
};

class OV_INTERFACE OVIGeneratorDefIterator : public OVIUnknown {
  public:
    virtual OVRESULT GetFirst(OVIGeneratorDef** generator) = 0;
    virtual OVRESULT GetNext(OVIGeneratorDef** generator) = 0;
    virtual OVRESULT GetCount(std::uint32_t* count) = 0;

  protected:
    ~OVIGeneratorDefIterator() = default;
};

// Each generator has a class id, and serves one type of object.
class OV_INTERFACE OVIGeneratorRegistry : public OVIUnknown {
  public:
    virtual OVRESULT RegisterGenerator(const OVCLSID& id, std::uint32_t object_type, OVIString* library) = 0;
    virtual OVRESULT UnregisterGenerator(const OVCLSID& id) = 0;
    virtual OVRESULT GetGenerators(std::uint32_t object_type, OVIGeneratorDefIterator** generators) = 0;
    virtual OVRESULT GetGenerator(const OVCLSID& id, OVIUnknown** generator) = 0;

  protected:
    ~OVIGeneratorRegistry() = default;
};

OV_EXPORT_RESULT OVRESULT CreateOVIGeneratorRegistry(OVIGeneratorRegistry** registry);

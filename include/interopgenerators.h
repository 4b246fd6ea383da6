// The registry of component generators: libraries that make components of classes of the language.
#pragma once

#include "interop.h"

class OVIGeneratorDef;

class OV_INTERFACE OVIGeneratorDefIterator : public OVIUnknown {
  public:
    virtual OVRESULT GetFirst(OVIGeneratorDef** generator) = 0;
    virtual OVRESULT GetNext(OVIGeneratorDef** generator) = 0;
    virtual OVRESULT GetCount(std::uint32_t* count) = 0;

  protected:
    ~OVIGeneratorDefIterator() = default;
};

// Generators are known by a class id, and each serves one type of object.
class OV_INTERFACE OVIGeneratorRegistry : public OVIUnknown {
  public:
    virtual OVRESULT RegisterGenerator(const OVCLSID& id, std::uint32_t object_type, OVIString* library) = 0;
    virtual OVRESULT UnregisterGenerator(const OVCLSID& id) = 0;
    virtual OVRESULT GetGenerators(std::uint32_t object_type, OVIGeneratorDefIterator** generators) = 0;
    virtual OVRESULT GetGenerator(const OVCLSID& id, OVIUnknown** generator) = 0;

  protected:
    ~OVIGeneratorRegistry() = default;
};

// The interface to a source control, which a development environment brings as the library
// `ovSourceControl190.dll`. Its function "CreateSourceControlInterface" returns one, or null.
#pragma once

#include <cstdint>

struct ob_typedef;

class source_control {
  public:
    // Called when an object has been written to a library. `flag` is 1.
    virtual void saved(const char16_t* library, ob_typedef* types, std::uint32_t flag) = 0;
    // Not called.
    virtual void second() = 0;
    virtual void third() = 0;
    virtual void fourth() = 0;
    virtual void fifth() = 0;
    virtual void sixth() = 0;
    virtual void release() = 0;

  protected:
    ~source_control() = default;
};

using create_source_control = source_control*(std::uint32_t version);  // `version` is 4

// A dictionary of the bus: an object with `Item(name)`, `Keys`, `Count`, and its names as properties. When it
// is an argument of a call on the bus, the other program gets the dictionary.
#pragma once

#include <string>
#include <vector>

#include "com/dispatch.h"

namespace combus {

struct dictionary_entry {
    com::variant key, item;
    std::string type;  // the item's own type on the bus
};

class dictionary : public IUnknown {
  public:
    using parent = IUnknown;
    static constexpr IID id{0x9D5B2A41, 0x7C3E, 0x4E58, {0x8A, 0x11, 0x62, 0x0F, 0xB3, 0xD4, 0x97, 0x2C}};

    virtual const std::string& type() const = 0;
    virtual const std::vector<dictionary_entry>& entries() const = 0;

  protected:
    ~dictionary() = default;
};

com::variant dictionary_of(std::string type, std::vector<dictionary_entry> entries);

}  // namespace combus

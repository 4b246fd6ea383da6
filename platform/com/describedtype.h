// Makes type information (ITypeInfo) of descriptions, and descriptions of type information.
#pragma once

#include <cstdint>
#include <memory>

#include "com/description.h"

namespace com {

// An interface of type information that was made of a description.
class described : public IUnknown {
  public:
    using parent = IUnknown;
    static constexpr IID id{0x1D5F0A97, 0x7C3E, 0x4B21, {0x8E, 0x64, 0x53, 0xA0, 0xF2, 0x19, 0xC8, 0x0B}};

    virtual std::shared_ptr<const type_description> description() const = 0;

  protected:
    ~described() = default;
};

// Turns type information into a description; that of a class has its interfaces, too.
std::shared_ptr<const type_description> description_in(const reference<ITypeInfo>& info);

reference<ITypeInfo> type_info(std::shared_ptr<const type_description> type, reference<ITypeLib> library,
                               std::uint32_t index);

}  // namespace com

// A call of a member, between automation and the bus.
#pragma once

#include "com/description.h"
#include "com/dispatch.h"
#include "combus/calls.h"

namespace combus {

class invocation {
  public:
    // The member may be called with these flags. All is lent.
    invocation(const com::member& called, std::uint16_t flags, const DISPPARAMS& given)
        : member_(called), flags_(flags), given_(given) {}

    // How many arguments there are, without those that are left out at the end.
    static std::uint32_t count(const DISPPARAMS& given);

    // A status other than S_OK means that nothing may be sent. The wrong argument has its place among the
    // given ones.
    [[nodiscard]] HRESULT prepare(request& sent, std::uint32_t& wrong_argument) const;
    // A service takes no single item of a property: whoever assigns one reads the property first, and gives
    // it the changed one.
    bool assigns_item() const { return !is_method() && is_assignment() && given_.cArgs > 1; }
    request reading() const;
    [[nodiscard]] HRESULT prepare_item(answer& present, request& sent) const;
    // Gives the result, and the further ones to their variables. DISP_E_EXCEPTION when one does not fit
    // there; DISP_E_BADPARAMCOUNT and DISP_E_BADINDEX for subscripts that a property does not have.
    [[nodiscard]] HRESULT take(answer& received, com::variant& result) const;

  private:
    bool is_method() const { return member_.kinds & INVOKE_FUNC; }
    bool is_assignment() const { return flags_ & (DISPATCH_PROPERTYPUT | DISPATCH_PROPERTYPUTREF); }
    std::uint32_t place_of(std::uint32_t argument) const { return given_.cArgs - 1 - argument; }
    HRESULT prepare_assignment(const VARIANT& given, request& sent) const;
    // The item that the subscripts name, as a reference to it.
    bool make_room(const VARIANT& property) const;
    HRESULT find_item(const VARIANT& property, VARIANT& item) const;
    HRESULT choose(com::variant& property) const;

    const com::member& member_;
    const std::uint16_t flags_;
    const DISPPARAMS& given_;
};

}  // namespace combus

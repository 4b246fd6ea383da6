// Turns a call of a member into a request on the bus, and the answer into results.
#pragma once

#include "com/description.h"
#include "com/dispatch.h"
#include "combus/calls.h"

namespace combus {

class invocation {
  public:
    // The member must allow calls with these flags. All arguments are kept by reference.
    invocation(const com::member& called, std::uint16_t flags, const DISPPARAMS& given)
        : member_(called), flags_(flags), given_(given) {}

    // How many arguments there are, without those that are left out at the end.
    static std::uint32_t count(const DISPPARAMS& given);

    // Makes the request, which may be sent only after S_OK. `wrong_argument` is an index into rgvarg.
    [[nodiscard]] HRESULT prepare(request& sent, std::uint32_t& wrong_argument) const;
    // Whether a single item of a property is assigned. Services take only whole properties, so the caller
    // sends `reading` first and then the request that `prepare_item` makes of the answer.
    bool assigns_item() const { return !is_method() && is_assignment() && given_.cArgs > 1; }
    request reading() const;
    [[nodiscard]] HRESULT prepare_item(answer& present, request& sent) const;
    // Gives the result, and assigns further ones to the caller's variables: DISP_E_EXCEPTION when one does
    // not fit. DISP_E_BADPARAMCOUNT and DISP_E_BADINDEX for subscripts that a property does not have.
    [[nodiscard]] HRESULT take(answer& received, com::variant& result) const;

  private:
    bool is_method() const { return member_.kinds & INVOKE_FUNC; }
    bool is_assignment() const { return flags_ & (DISPATCH_PROPERTYPUT | DISPATCH_PROPERTYPUTREF); }
    std::uint32_t place_of(std::uint32_t argument) const { return given_.cArgs - 1 - argument; }
    HRESULT prepare_assignment(const VARIANT& given, request& sent) const;
    // make_room lengthens a list up to the item that the subscripts name; find_item gives a reference to that
    // item.
    bool make_room(const VARIANT& property) const;
    HRESULT find_item(const VARIANT& property, VARIANT& item) const;
    HRESULT choose(com::variant& property) const;

    const com::member& member_;
    const std::uint16_t flags_;
    const DISPPARAMS& given_;
};

}  // namespace combus

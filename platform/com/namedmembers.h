// Objects whose members are found by name alone, in a table.
//
//     struct clock : named_members<clock> {
//         HRESULT time(member_call& call) { return call.give(com::variant::of_date(now)); }
//         static constexpr named all[] = {{u"Time", &clock::time}};
//     };
//
// The first member is the default one.
#pragma once

#include <algorithm>
#include <span>

#include "com/dispatch.h"
#include "shr/textview.h"

namespace com {

class member_call {
  public:
    member_call(std::uint16_t flags, const DISPPARAMS& given, VARIANT* result, EXCEPINFO* told)
        : flags_(flags), given_(given.rgvarg, given.cArgs), result_(result), told_(told) {}

    bool assigns() const { return flags_ & (DISPATCH_PROPERTYPUT | DISPATCH_PROPERTYPUTREF); }
    std::size_t count() const { return given_.size(); }
    // Whether there is an argument besides the value that is assigned.
    bool has_index() const { return count() > (assigns() ? 1U : 0U); }
    // Counts from 0, in the caller's order. Returns an empty value for an argument that was left out.
    VARIANT argument(std::size_t place) const {
        const VARIANT given = place < count() ? value_in(given_[count() - 1 - place]) : VARIANT{};
        return given.vt == VT_ERROR ? VARIANT{} : given;
    }
    // A member that only gives its value can't be assigned.
    HRESULT give(variant value) {
        if (assigns()) return DISP_E_MEMBERNOTFOUND;
        if (result_) *result_ = value.release();
        return S_OK;
    }
    // Assigns the value to the caller's variable, if the argument is one.
    void give_back(std::size_t place, variant value) {
        if (place >= count()) return;
        const VARIANT& given = given_[count() - 1 - place];
        if (given.vt & VT_BYREF && (given.vt == (VT_BYREF | VT_VARIANT) ||
                                    SUCCEEDED(value.change_type(given.vt & static_cast<VARTYPE>(~VT_BYREF)))))
            replace(given, std::move(value));
    }
    HRESULT fail(HRESULT status, std::u16string_view source, std::u16string_view description) {
        if (told_) *told_ = exception(status, source, description).release();
        return DISP_E_EXCEPTION;
    }

  private:
    std::uint16_t flags_;
    std::span<const VARIANT> given_;
    VARIANT* result_;
    EXCEPINFO* told_;
};

template <class Object>
class named_members : public object<IDispatch> {
  public:
    HRESULT GetTypeInfoCount(std::uint32_t* count) override {
        *count = 0;
        return S_OK;
    }
    HRESULT GetTypeInfo(std::uint32_t, LCID, ITypeInfo** info) override {
        *info = nullptr;
        return E_NOTIMPL;
    }
    HRESULT GetIDsOfNames(const IID&, const char16_t* const* names, std::uint32_t count, LCID,
                          DISPID* ids) override {
        std::fill_n(ids, count, DISPID_UNKNOWN);
        const auto* const found = std::ranges::find_if(
            Object::all, [&](const auto& each) { return count && shr::same_name(each.name, names[0]); });
        if (found == std::end(Object::all)) return DISP_E_UNKNOWNNAME;
        ids[0] = static_cast<DISPID>(found - Object::all);
        return count == 1 ? S_OK : DISP_E_UNKNOWNNAME;
    }
    HRESULT Invoke(DISPID member, const IID&, LCID, std::uint16_t flags, DISPPARAMS* given, VARIANT* result,
                   EXCEPINFO* told, std::uint32_t*) override {
        if (member < 0 || static_cast<std::size_t>(member) >= std::size(Object::all))
            return DISP_E_MEMBERNOTFOUND;
        const reference<IDispatch> kept(this);
        member_call call(flags, *given, result, told);
        return (static_cast<Object*>(this)->*Object::all[member].answer)(call);
    }

  protected:
    struct named {
        std::u16string_view name;
        HRESULT (Object::*answer)(member_call& call);
    };
};

}  // namespace com

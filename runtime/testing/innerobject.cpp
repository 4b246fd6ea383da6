#include "innerobject.h"

#include "askedwindow.h"
#include "automation/outsidecall.h"
#include "testqueries.h"

namespace testing_tools {

namespace {

// Calls the control's object, which is looked up each time, so that it can be destroyed with its window.
template <class Call>
HRESULT call_there(HWND window, Call call) {
    // This result remains when the work can't run on the window's thread or when the window has no
    // object with IDispatch. A call that call_outside reports as not returned gives E_FAIL
    // instead, even if `result` was set before.
    HRESULT result = RPC_E_DISCONNECTED;
    run_there(window, [&] {
        const bool returned = automation::call_outside(nullptr, [&] {
            // The reference lives inside the outside call, so the object is also released on the
            // window's thread and under the same protection.
            com::reference<IUnknown> found;
            FNX_ObjectIUnknown(window, found.receive());
            if (const auto object = found.as<IDispatch>()) result = call(*object);
        });
        if (!returned) result = E_FAIL;
    });
    return result;
}

class inner_object : public com::described_object<> {
  public:
    inner_object(HWND window, std::shared_ptr<const com::type_description> type)
        : window_(window), type_(std::move(type)) {}

    HRESULT GetIDsOfNames(const IID& reserved, const char16_t* const* names, std::uint32_t count, LCID locale,
                          DISPID* ids) override {
        return call_there(window_, [&](IDispatch& object) {
            return object.GetIDsOfNames(reserved, names, count, locale, ids);
        });
    }
    // Results that are objects aren't returned, since they would be called on the wrong thread.
    HRESULT Invoke(DISPID member, const IID& reserved, LCID locale, std::uint16_t flags, DISPPARAMS* given,
                   VARIANT* result, EXCEPINFO* told, std::uint32_t* wrong_argument) override {
        return call_there(window_, [&](IDispatch& object) {
            // The result goes into a local variant first, so its type can be checked before the
            // caller sees it, and the caller may pass null for `result`. The member has already
            // run when an object is refused, so its effects remain.
            com::variant answer;
            const HRESULT done =
                object.Invoke(member, reserved, locale, flags, given, answer.receive(), told, wrong_argument);
            if (answer.vt == VT_DISPATCH || answer.vt == VT_UNKNOWN) return DISP_E_TYPEMISMATCH;
            if (result) *result = answer.release();
            return done;
        });
    }

  private:
    // Answered from the stored description, without a change to the window's thread.
    std::shared_ptr<const com::type_description> described() override { return type_; }

    const HWND window_;
    const std::shared_ptr<const com::type_description> type_;
};

}  // namespace

com::reference<IDispatch> object_in(HWND window) {
    std::shared_ptr<const com::type_description> type;
    const HRESULT asked = call_there(window, [&](IDispatch& object) {
        type = com::describe(object);
        return S_OK;
    });
    // An object without a type description is treated like no object at all.
    if (FAILED(asked) || !type) return nullptr;
    return com::make<inner_object>(window, std::move(type));
}

}  // namespace testing_tools

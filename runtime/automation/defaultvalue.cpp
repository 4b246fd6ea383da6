#include "dispatcher.h"
#include "ole/ole.h"
#include "outsidecall.h"
#include "sysfunc/arguments.h"

std::int32_t OVOLE_GetDefaultValueString(COB_THIS* session, OB_OBJECT* object, char16_t** text) {
    *text = nullptr;
    const com::reference own(automation::dispatcher_of(session, object));
    const com::reference<IDispatch> asked(own ? own->interface() : nullptr);
    if (!asked) return E_FAIL;
    DISPPARAMS none{};
    com::variant value;
    com::exception ignored;
    HRESULT done = E_FAIL;
    const bool returned = automation::call_outside(session, [&] {
        done = asked->Invoke(DISPID_VALUE, GUID_NULL, LOCALE_SYSTEM_DEFAULT, DISPATCH_PROPERTYGET, &none,
                             &value, &ignored, nullptr);
    });
    if (!returned || FAILED(done) || value.vt != VT_BSTR) return E_FAIL;
    *text = sysfunc::copy_text(session, com::view(value.bstrVal));
    return *text ? S_OK : E_OUTOFMEMORY;
}

/*
 * Gives an automation object its text by asking the component behind it for its default property.
 * `automation_objects` hands out one static backing, whose `text` ends in a copy made for the
 * session or in null.
 */
#include "automation/dispatcher.h"
#include "automation/outsidecall.h"
#include "objmgr/backing.h"
#include "sysfunc/arguments.h"

namespace {

// Null unless the object's default property is a text.
char16_t* default_text(COB_THIS* session, OB_OBJECT* object) {
    using namespace automation;
    const com::reference own(dispatcher_of(session, object));
    // A reference of its own keeps the interface alive should the dispatcher let go of it during
    // the call.
    const com::reference<IDispatch> asked(own ? own->interface() : nullptr);
    if (!asked) return nullptr;
    DISPPARAMS none{};
    com::variant value;
    com::exception ignored;
    HRESULT done = E_FAIL;
    const bool returned = call_outside(session, [&] {
        done = asked->Invoke(DISPID_VALUE, GUID_NULL, LOCALE_SYSTEM_DEFAULT, DISPATCH_PROPERTYGET, &none,
                             &value, &ignored, nullptr);
    });
    // Nothing is converted: a default property holding a number gives null.
    const bool is_text = returned && SUCCEEDED(done) && value.vt == VT_BSTR;
    return is_text ? sysfunc::copy_text(session, com::view(value.bstrVal)) : nullptr;
}

}  // namespace

namespace backing {

const object_backing& automation_objects() {
    static constexpr struct : object_backing {
        char16_t* text(COB_THIS* session, OB_OBJECT* object) const override {
            return default_text(session, object);
        }
    } of_automation_objects;
    return of_automation_objects;
}

}  // namespace backing

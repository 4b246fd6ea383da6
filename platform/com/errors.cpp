/*
 * Keeps one piece of error information for each thread and makes such objects from exceptions.
 * error_info moves an exception into a told_error, whose getters hand out copies of its texts.
 * SetErrorInfo puts an object into the thread's slot, and GetErrorInfo moves it out.
 */
#include "com/errors.h"

namespace com {

namespace {

thread_local reference<IErrorInfo> told;

HRESULT copy(BSTR text, BSTR* result) {
    *result = text ? new_bstr(view(text)) : nullptr;
    // A null text stays null and counts as success; a null copy of a given text means that memory
    // ran out.
    return text && !*result ? E_OUTOFMEMORY : S_OK;
}

class told_error : public object<IErrorInfo> {
  public:
    told_error(exception told, const GUID& interface) : told_(std::move(told)), interface_(interface) {}

    HRESULT GetGUID(GUID* interface) override {
        *interface = interface_;
        return S_OK;
    }
    HRESULT GetSource(BSTR* source) override { return copy(told_.bstrSource, source); }
    HRESULT GetDescription(BSTR* description) override { return copy(told_.bstrDescription, description); }
    HRESULT GetHelpFile(BSTR* file) override { return copy(told_.bstrHelpFile, file); }
    HRESULT GetHelpContext(std::uint32_t* context) override {
        *context = told_.dwHelpContext;
        return S_OK;
    }

  private:
    const exception told_;
    const GUID interface_;
};

}  // namespace

exception::exception(HRESULT status, std::u16string_view source, std::u16string_view description)
    : exception() {
    scode = status;
    bstrSource = new_bstr(source);
    bstrDescription = new_bstr(description);
}

exception::~exception() {
    for (BSTR text : {bstrSource, bstrDescription, bstrHelpFile}) SysFreeString(text);
}

reference<IErrorInfo> error_info(exception told, const GUID& interface) {
    return make<told_error>(std::move(told), interface);
}

}  // namespace com

HRESULT SetErrorInfo(std::uint32_t, IErrorInfo* info) {
    com::told = com::reference<IErrorInfo>(info);
    return S_OK;
}

HRESULT GetErrorInfo(std::uint32_t, IErrorInfo** info) {
    *info = com::told.release();
    // release() emptied the slot, so the caller now owns the reference and a second call yields
    // null with S_FALSE.
    return *info ? S_OK : S_FALSE;
}

#include "combus/proxy.h"

#include <mutex>

#include "com/declaredtype.h"
#include "com/description.h"
#include "com/dispatch.h"
#include "com/objects.h"
#include "com/transport.h"
#include "combus/announcement.h"
#include "combus/invocation.h"
#include "combus/learnedtype.h"
#include "combus/names.h"
#include "combus/openedfile.h"
#include "win/utf8.h"

namespace combus {

namespace {

using com::variant;

// An interface of proxies that tells the object's path, for code that passes the object on.
class placed : public IUnknown {
  public:
    using parent = IUnknown;
    static constexpr IID id{0x2C7A90F3, 0x5D14, 0x4B6E, {0x93, 0xE8, 0x0A, 0x47, 0xBC, 0x65, 0x1D, 0x28}};

    virtual const std::string& path() const = 0;

  protected:
    ~placed() = default;
};

class proxy : public com::object<IDispatch, placed, com::remote_object, IPersistFile> {
  public:
    proxy(place object, bool was_given) : object_(std::move(object)), was_given_(was_given) {}
    ~proxy() override {
        if (was_given_ && object_.counts_objects) tell(object_, {std::string(object_interface), "Release"});
    }

    const std::string& path() const override { return object_.path; }
    bool is_alive() override { return is_running(object_.bus, object_.service); }

    HRESULT QueryInterface(const IID& id, void** result) override;

    HRESULT GetTypeInfoCount(std::uint32_t* count) override {
        *count = 1;
        return S_OK;
    }
    HRESULT GetTypeInfo(std::uint32_t index, LCID locale, ITypeInfo** info) override;
    HRESULT GetIDsOfNames(const IID& reserved, const char16_t* const* names, std::uint32_t count, LCID locale,
                          DISPID* ids) override;
    HRESULT Invoke(DISPID id, const IID& reserved, LCID locale, std::uint16_t flags, DISPPARAMS* arguments,
                   VARIANT* result, EXCEPINFO* exception, std::uint32_t* wrong_argument) override;

    HRESULT GetClassID(CLSID* id) override {
        *id = com::id_of_name(win::from_utf8(object_.service));
        return S_OK;
    }
    HRESULT IsDirty() override { return S_FALSE; }
    HRESULT Load(const char16_t* file, std::uint32_t) override {
        found_file found;
        const HRESULT looked = find_file(file, found);
        return FAILED(looked) ? looked : open_file(object_, found.path);
    }
    HRESULT Save(const char16_t*, std::int32_t) override { return E_NOTIMPL; }
    HRESULT SaveCompleted(const char16_t*) override { return S_OK; }
    HRESULT GetCurFile(char16_t** file) override {
        *file = nullptr;
        return E_NOTIMPL;
    }

  private:
    // Keeps this object during a call, since a script that runs while the call waits may release it.
    com::reference<IDispatch> hold() { return com::reference<IDispatch>(this); }
    // The proxy keeps the type, so that members keep their numbers as long as the proxy lives.
    learned_type& type();
    HRESULT send(const com::member& called, std::uint16_t flags, DISPPARAMS& arguments, VARIANT* result,
                 com::exception& told, std::uint32_t& wrong_argument);

    const place object_;
    const bool was_given_;  // the service gave the object in an answer
    std::once_flag type_is_found_;
    std::shared_ptr<learned_type> type_;
};

learned_type& proxy::type() {
    std::call_once(type_is_found_, [this] { type_ = learned_type::of(object_); });
    return *type_;
}

HRESULT proxy::QueryInterface(const IID& id, void** result) {
    if (result && (id == IPersist::id || id == IPersistFile::id)) {
        *result = nullptr;
        const auto held = hold();
        learned_type::description known;
        if (FAILED(type().get(object_, known)) || !type().has_interface(application)) return E_NOINTERFACE;
    }
    return object::QueryInterface(id, result);
}

HRESULT proxy::GetTypeInfo(std::uint32_t index, LCID, ITypeInfo** info) {
    *info = nullptr;
    if (index != 0) return DISP_E_BADINDEX;
    const auto held = hold();
    learned_type::description known;
    if (const HRESULT asked = type().get(object_, known); FAILED(asked)) return asked;
    *info = com::type_info(known).release();
    return S_OK;
}

HRESULT proxy::GetIDsOfNames(const IID&, const char16_t* const* names, std::uint32_t count, LCID,
                             DISPID* ids) {
    const auto held = hold();
    learned_type::description known;
    if (const HRESULT asked = type().get(object_, known); FAILED(asked)) return asked;
    const HRESULT found = com::type_info(known)->GetIDsOfNames(names, count, ids);
    if (found != DISP_E_UNKNOWNNAME || ids[0] != DISPID_UNKNOWN) return found;
    const learned_type::description before = known;
    if (const HRESULT asked = type().learn_properties(object_, known); FAILED(asked)) return asked;
    return known == before ? found : com::type_info(known)->GetIDsOfNames(names, count, ids);
}

HRESULT proxy::send(const com::member& called, std::uint16_t flags, DISPPARAMS& arguments, VARIANT* result,
                    com::exception& told, std::uint32_t& wrong_argument) {
    const invocation calling(called, flags, arguments);
    const auto fail = [&](const answer& failed) {
        told = com::exception(E_FAIL, failed.error, failed.description);
        return failed.status;
    };
    request sent;
    HRESULT prepared;
    if (calling.assigns_item()) {
        answer present = call(object_, calling.reading());
        if (FAILED(present.status)) return fail(present);
        prepared = calling.prepare_item(present, sent);
    } else {
        prepared = calling.prepare(sent, wrong_argument);
    }
    if (FAILED(prepared)) return prepared;
    if (!called.is_answered) {
        tell(object_, sent);
        return S_OK;
    }
    answer received = call(object_, std::move(sent));
    variant value;
    if (received.error == u"org.orvant.Error.Null") {
        value = variant::null();
        com::tell_declared_type(value, called.declared);
    } else if (FAILED(received.status)) {
        return fail(received);
    } else if (const HRESULT taken = calling.take(received, value); FAILED(taken)) {
        told = com::exception(DISP_E_TYPEMISMATCH, win::from_utf8(called.interface),
                              u"The result of " + called.name + u" does not fit its variable");
        return taken;
    }
    if (result) *result = value.release();
    return S_OK;
}

HRESULT proxy::Invoke(DISPID id, const IID&, LCID, std::uint16_t flags, DISPPARAMS* arguments,
                      VARIANT* result, EXCEPINFO* exception, std::uint32_t* wrong_argument) {
    const auto held = hold();
    if (id == DISPID_VALUE && flags & DISPATCH_PROPERTYGET && arguments->cArgs == 0) {
        if (result) *result = variant(std::u16string_view(win::from_utf8(object_.path))).release();
        return S_OK;
    }
    const bool names_value =
        arguments->cNamedArgs == 1 && arguments->rgdispidNamedArgs[0] == DISPID_PROPERTYPUT;
    if (arguments->cNamedArgs > 0 && !names_value) return DISP_E_NONAMEDARGS;
    learned_type::description known;
    if (const HRESULT asked = type().get(object_, known); FAILED(asked)) return asked;
    const std::uint32_t count = invocation::count(*arguments);
    const com::member* const called = known->choose(id, flags, count);
    if (!called) return DISP_E_MEMBERNOTFOUND;

    com::exception told;
    std::uint32_t wrong = 0;
    HRESULT sent = send(*called, flags, *arguments, result, told, wrong);
    if (sent == DISP_E_MEMBERNOTFOUND) {
        // If the object still has the member, the member has run, and the error came from a service that it
        // called.
        if (FAILED(type().learn_again(object_, known)) || known->choose(id, flags, count))
            sent = DISP_E_EXCEPTION;
    }
    if (sent == DISP_E_EXCEPTION && exception) *exception = told.release();
    if (wrong_argument && (sent == DISP_E_TYPEMISMATCH || sent == DISP_E_OVERFLOW)) *wrong_argument = wrong;
    return sent;
}

}  // namespace

com::reference<IDispatch> proxy_for(place object) { return com::make<proxy>(std::move(object), false); }

variant object_at(place object) {
    com::reference<IDispatch> made;
    if (object.path != "/") made = com::make<proxy>(std::move(object), true);
    return variant(made.get());
}

std::optional<std::string> path_of(IUnknown& object) {
    const auto found = com::reference(&object).as<placed>();
    return found ? std::optional(found->path()) : std::nullopt;
}

}  // namespace combus

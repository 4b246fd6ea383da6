// Who makes the objects of this server.
#include "application.h"
#include "com/registry.h"
#include "comserver.h"
#include "comserver/callables.h"
#include "embed/propertypages.h"
#include "hosting.h"
#include "propertypage.h"
#include "transactioncontext.h"

namespace comserver {

namespace {

using com::reference;

template <auto Make>
class plain_factory : public com::object<IClassFactory> {
  public:
    HRESULT CreateInstance(IUnknown* outer, const IID& interface, void** object) override {
        if (outer) return CLASS_E_NOAGGREGATION;
        return object ? Make()->QueryInterface(interface, object) : E_POINTER;
    }
    HRESULT LockServer(std::int32_t is_new) override {
        OVROI_LockServer(is_new);
        return S_OK;
    }
};

// An object whose interface is refused ends at once.
class deployed_factory : public com::object<IClassFactory, hosting_factory> {
  public:
    explicit deployed_factory(deployed_class made) : made_(std::move(made)) {}

    HRESULT CreateInstance(IUnknown* outer, const IID& interface, void** object) override {
        if (outer) return CLASS_E_NOAGGREGATION;
        return object ? create_hosted({}, interface, object) : E_POINTER;
    }
    HRESULT LockServer(std::int32_t is_new) override {
        OVROI_LockServer(is_new);
        return S_OK;
    }
    HRESULT create_hosted(const server_host::record& host, const IID& interface, void** object) override {
        *object = nullptr;
        const auto created = com::make<application>()->create_deployed(made_, host);
        return created ? created->QueryInterface(interface, object) : E_OUTOFMEMORY;
    }

  private:
    const deployed_class made_;
};

reference<IDispatch> make_application() { return com::make<application>(); }

reference<IClassFactory> factory_of(const CLSID& id) {
    if (id == CLSID_Application) return com::make<plain_factory<make_application>>();
    if (id == CLSID_TransactionContextEx) return com::make<plain_factory<make_transaction_context>>();
    if (id == CLSID_PropertyPage) return com::make<plain_factory<make_property_page>>();
    auto deployed = deployed_class::find(id);
    return deployed ? com::make<deployed_factory>(std::move(*deployed)) : reference<IClassFactory>();
}

}  // namespace

}  // namespace comserver

std::int32_t DllGetClassObject(const GUID& id, const GUID& interface, void** factory) {
    if (!factory) return E_POINTER;
    *factory = nullptr;
    const auto found = comserver::factory_of(id);
    if (!found) return E_FAIL;
    if (interface != IUnknown::id && interface != IClassFactory::id) return E_NOINTERFACE;
    return found->QueryInterface(interface, factory);
}

std::int32_t DllCanUnloadNow() { return com::this_library().is_over() ? S_OK : S_FALSE; }

std::uint32_t OVROI_LockServer(std::int32_t is_new) {
    com::this_library().lock(is_new != 0);
    return 0;
}
std::uint32_t OVROI_CountFactoryObject(std::int32_t is_new) {
    com::this_library().count_object(is_new != 0);
    return 0;
}

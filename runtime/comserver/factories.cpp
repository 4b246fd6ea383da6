// The factories that make the objects of this server.
#include <map>
#include <memory>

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

// Base of the factories below. The count of locks and the way back to a living factory are the
// same for all of them.
template <class... Others>
class factory : public com::object<IClassFactory, Others...> {
  public:
    // The lock is held on the whole library, not on this factory; DllCanUnloadNow() asks the same
    // library object.
    HRESULT LockServer(std::int32_t is_new) override {
        OVROI_LockServer(is_new);
        return S_OK;
    }

    // Owns just a pointer to the factory, not the factory itself. It ends together with the
    // factory, and the weak pointer in known_here then expires without any call to remove it.
    const std::shared_ptr<IClassFactory*> known = std::make_shared<IClassFactory*>(this);
};

// A class has one factory on a thread, as long as something there holds it.
thread_local std::map<CLSID, std::weak_ptr<IClassFactory*>, com::id_order> known_here;

// Make() runs anew for each request. Its reference ends with the statement, so the object lives on
// only through the one that QueryInterface() gives to the caller.
template <auto Make>
class plain_factory : public factory<> {
  public:
    HRESULT CreateInstance(IUnknown* outer, const IID& interface, void** object) override {
        if (outer) return CLASS_E_NOAGGREGATION;
        return object ? Make()->QueryInterface(interface, object) : E_POINTER;
    }
};

// Makes objects of a deployed class. One that lacks the wanted interface ends at once.
class deployed_factory : public factory<hosting_factory> {
  public:
    explicit deployed_factory(deployed_class made) : made_(std::move(made)) {}

    HRESULT CreateInstance(IUnknown* outer, const IID& interface, void** object) override {
        if (outer) return CLASS_E_NOAGGREGATION;
        return object ? create_hosted({}, interface, object) : E_POINTER;
    }
    // `object` must not be null here; CreateInstance() checks that before it calls. Each object
    // gets a new application.
    HRESULT create_hosted(const server_host::record& host, const IID& interface, void** object) override {
        *object = nullptr;
        const auto created = com::make<application>()->create_deployed(made_, host);
        return created ? created->QueryInterface(interface, object) : E_OUTOFMEMORY;
    }

  private:
    const deployed_class made_;
};

// A plain function, since plain_factory needs one as its template argument.
reference<IDispatch> make_application() { return com::make<application>(); }

// Also replaces an entry whose factory has ended. `made` keeps the new factory alive until the
// caller has the returned reference.
template <class Factory, class... Arguments>
reference<IClassFactory> make_known(const CLSID& id, Arguments&&... arguments) {
    const auto made = com::make<Factory>(std::forward<Arguments>(arguments)...);
    known_here[id] = made->known;
    return made;
}

// Looks for a living factory first, then for the server's own three classes, and only then for a
// deployed one, so a deployed class can't take the place of those three. An unknown id gives an
// empty reference.
reference<IClassFactory> factory_of(const CLSID& id) {
    if (const auto found = known_here.find(id); found != known_here.end())
        if (const auto known = found->second.lock()) return reference(*known);
    if (id == CLSID_Application) return make_known<plain_factory<make_application>>(id);
    if (id == CLSID_TransactionContextEx) return make_known<plain_factory<make_transaction_context>>(id);
    if (id == CLSID_PropertyPage) return make_known<plain_factory<make_property_page>>(id);
    auto deployed = deployed_class::find(id);
    return deployed ? make_known<deployed_factory>(id, std::move(*deployed)) : reference<IClassFactory>();
}

}  // namespace

}  // namespace comserver

// Hands out only IUnknown and IClassFactory. A host that wants hosting_factory has to ask the
// returned factory for it. `*factory` is null after each failure but the first, where there is no
// place to store it.
std::int32_t DllGetClassObject(const GUID& id, const GUID& interface, void** factory) {
    if (!factory) return E_POINTER;
    *factory = nullptr;
    const auto found = comserver::factory_of(id);
    if (!found) return E_FAIL;
    if (interface != IUnknown::id && interface != IClassFactory::id) return E_NOINTERFACE;
    return found->QueryInterface(interface, factory);
}

std::int32_t DllCanUnloadNow() { return com::this_library().is_over() ? S_OK : S_FALSE; }

// Nonzero adds a lock and zero takes one away, so calls must come in pairs.
std::uint32_t OVROI_LockServer(std::int32_t is_new) {
    com::this_library().lock(is_new != 0);
    return 0;
}
std::uint32_t OVROI_CountFactoryObject(std::int32_t is_new) {
    com::this_library().count_object(is_new != 0);
    return 0;
}

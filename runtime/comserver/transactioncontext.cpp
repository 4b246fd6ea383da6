#include "transactioncontext.h"

#include "comserver/callables.h"
#include "hosting.h"
#include "objmgr/currentsession.h"
#include "sql/transactions.h"

namespace comserver {

namespace {

using com::reference;

// Begins a new transaction when one ends. An object takes part as long as a program uses it. Objects of other
// programs, or without IObjectControl, can't take part.
class context : public com::object<ITransactionContextEx> {
  public:
    ~context() override { end(false, false); }

    HRESULT CreateInstance(const CLSID& id, const IID& interface, void** object) override;
    HRESULT Commit() override { return end(true, true); }
    HRESULT Abort() override {
        end(false, true);
        return S_OK;
    }

  private:
    HRESULT end(bool commits, bool goes_on);

    std::vector<reference<IObjectControl>> objects_;
};

HRESULT context::CreateInstance(const CLSID& id, const IID& interface, void** object) {
    *object = nullptr;
    reference<IClassFactory> factory;
    const HRESULT found =
        CoGetClassObject(id, CLSCTX_INPROC_SERVER, nullptr, IClassFactory::id, factory.receive());
    if (FAILED(found)) return found;
    const auto hosting = factory.as<hosting_factory>();
    if (!hosting) return E_NOINTERFACE;
    reference<IObjectControl> made;
    const HRESULT done = hosting->create_hosted({server_host::kind::transaction_server, true},
                                                IObjectControl::id, made.receive());
    if (FAILED(done)) return done;
    const HRESULT activated = made->Activate();
    if (FAILED(activated)) return activated;
    objects_.push_back(made);
    return made->QueryInterface(interface, object);
}

bool is_used_by_others(IUnknown& held) {
    held.AddRef();
    return held.Release() > 1;
}

HRESULT context::end(bool commits, bool goes_on) {
    auto objects = std::exchange(objects_, {});
    const kept_current_session kept;
    std::vector<COB_THIS*> sessions;
    for (const auto& each : objects) {
        COB_THIS* const session = session_behind(*each);
        // A session that an error has ended has lost its work, so all others roll back.
        commits = commits && session && !session->stop_requested;
        if (session) sessions.push_back(session);
    }
    commits = sql::end_together(sessions, commits) == sql::common_end::committed;
    for (COB_THIS* const each : sessions) sql::leave_common_transaction(each);
    for (auto& each : objects) {
        COB_THIS* const session = session_behind(*each);
        if (goes_on && session && !session->stop_requested && is_used_by_others(*each)) {
            sql::enter_common_transaction(session);
            objects_.push_back(std::move(each));
        } else {
            each->Deactivate();  // its scripts run outside of the transaction now
        }
    }
    return commits ? S_OK : E_FAIL;
}

}  // namespace

reference<ITransactionContextEx> make_transaction_context() { return com::make<context>(); }

}  // namespace comserver

#include "transactioncontext.h"

#include "comserver/callables.h"
#include "hosting.h"
#include "objmgr/currentsession.h"
#include "sql/transactions.h"

namespace comserver {

namespace {

using com::reference;

// Objects of other programs, or without an object control, take part in no transaction.
class context : public com::object<ITransactionContextEx> {
  public:
    ~context() override { end(false); }

    HRESULT CreateInstance(const CLSID& id, const IID& interface, void** object) override;
    HRESULT Commit() override { return end(true); }
    HRESULT Abort() override {
        end(false);
        return S_OK;
    }

  private:
    HRESULT end(bool commits);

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

// Whatever comes of it, the objects are out of the transaction then.
HRESULT context::end(bool commits) {
    const auto objects = std::exchange(objects_, {});
    const kept_current_session kept;
    std::vector<COB_THIS*> sessions;
    for (const auto& each : objects) {
        COB_THIS* const session = session_behind(*each);
        // One that an error has ended has lost its work.
        commits = commits && session && !session->stop_requested;
        if (session) sessions.push_back(session);
    }
    commits = sql::end_together(sessions, commits) == sql::common_end::committed;
    for (COB_THIS* const each : sessions) {
        server_host::record& host = server_host::of_hosted(each);
        host.is_in_transaction = host.is_aborted = false;
        host.vote(true, false);
        sql::leave_common_transaction(each);
    }
    // What their scripts do now is work of their own.
    for (const auto& each : objects) each->Deactivate();
    return commits ? S_OK : E_FAIL;
}

}  // namespace

reference<ITransactionContextEx> make_transaction_context() { return com::make<context>(); }

}  // namespace comserver

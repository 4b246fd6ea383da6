// The functions commit and abort of the class oletxnobject.
#include "automation/dispatcher.h"
#include "automation/outsidecall.h"
#include "sysfunc/arguments.h"

namespace {

// Ends the transaction of all that was made through the object. A script that this runs may end the object.
std::uint32_t end_transaction(COB_THIS* session, HRESULT (ITransactionContextEx::*end)()) {
    const com::reference own(automation::dispatcher_of(session, session->current_object));
    const auto context = own ? own->transaction : nullptr;
    HRESULT done = E_FAIL;
    const bool returned =
        context && automation::call_outside(session, [&] { done = (context.get()->*end)(); });
    return sysfunc::give_success(session, returned && done == S_OK);
}

}  // namespace

OV_EXPORT std::uint32_t OVROI_ClientTxnCommit(COB_THIS* session, std::uint32_t) {
    return end_transaction(session, &ITransactionContextEx::Commit);
}
OV_EXPORT std::uint32_t OVROI_ClientTxnAbort(COB_THIS* session, std::uint32_t) {
    return end_transaction(session, &ITransactionContextEx::Abort);
}

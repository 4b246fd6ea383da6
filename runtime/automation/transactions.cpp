// The functions commit and abort of the class oletxnobject.
#include "transactions.h"

#include "outsidecall.h"
#include "sysfunc/arguments.h"
#include "systemtypes.h"

namespace {

// Of all that was made through the object. A script that this runs may end it.
std::uint32_t end_transaction(COB_THIS* session, HRESULT (ITransactionContextEx::*end)()) {
    OB_OBJECT* const object = session->current_object;
    if (!object) return 0;
    const std::int64_t address =
        ob_get_longptr_field(session, object, system_type::oletxnobject::field::transactioncontext);
    const com::reference context(
        reinterpret_cast<ITransactionContextEx*>(static_cast<std::intptr_t>(address)));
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

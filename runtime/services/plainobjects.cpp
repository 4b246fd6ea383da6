// The events "create" and "destroy" of classes whose objects have no native part here.
#include "sysfunc/arguments.h"

#define PLAIN_OBJECT(create, destroy)                                   \
    OV_EXPORT std::uint32_t create(COB_THIS* session, std::uint32_t) {  \
        return sysfunc::give_ulong(session, 1);                         \
    }                                                                   \
    OV_EXPORT std::uint32_t destroy(COB_THIS* session, std::uint32_t) { \
        ot_no_return_val(session);                                      \
        return 1;                                                       \
    }

PLAIN_OBJECT(fnCoderObjectCreateObject, fnCoderObjectDestroyObject)
PLAIN_OBJECT(fnCrypterObjectCreateObject, fnCrypterObjectDestroyObject)
PLAIN_OBJECT(fnJWTGeneratorCreate, fnJWTGeneratorDestroy)
PLAIN_OBJECT(fnCompressorObjectCreate, fnCompressorObjectDestroy)
PLAIN_OBJECT(fnExtractorObjectCreate, fnExtractorObjectDestroy)
PLAIN_OBJECT(fnStatusBarCreateObject, fnStatusBarDestroyObject)
PLAIN_OBJECT(fnDynamicTabCreateObject, fnDynamicTabDestroyObject)

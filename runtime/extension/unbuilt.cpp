// Operations that no other file here defines yet: they answer nothing.
#include "extensionsession.h"

#pragma GCC diagnostic ignored "-Wunused-parameter"

template <typename Result>
static Result nothing() {
    return Result();
}

#define OV_SLOT(number, result, name, parameters, arguments) \
    [[gnu::weak]] auto COV_Session::name parameters->result { return nothing<result>(); }
#include "ovxslots.def"

[[gnu::weak]] IOV_SessionA* COV_Session::narrow() { return nullptr; }

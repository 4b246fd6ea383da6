/*
 * Refuses to generate machine code: each of the three cm_gen functions marks its request with
 * error::build_failed, without an argument, and returns 0 whatever else it was given.
 */
#include "compiler.h"
#include "engine/errornumbers.h"
#include "objmgr/linker.h"

namespace {

std::uint32_t refuse(OB_BUILD_REQUEST* request) {
    request->error = error::build_failed;
    request->error_argument = nullptr;
    return 0;
}

}  // namespace

std::uint32_t cm_gen_exe_setup(COB_THIS*, OB_BUILD_REQUEST* request) { return refuse(request); }

std::uint32_t cm_gen_group_code(COB_THIS*, OB_BUILD_REQUEST* request, std::uint16_t) {
    return refuse(request);
}

std::uint32_t cm_gen_finish_up(COB_THIS*, OB_BUILD_REQUEST* request, std::uint32_t, std::uint32_t) {
    return refuse(request);
}

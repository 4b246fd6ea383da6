#include "devtools/machinecode.h"
#include "compilerlibrary.h"

namespace {

using begin_generation = std::uint32_t(COB_THIS* session, OB_BUILD_REQUEST* request);
constinit devtools::compiler_function<begin_generation> cm_gen_exe_setup(u"cm_gen_exe_setup");

}  // namespace

ob_flag ob_generate_machine_code(COB_THIS* session, OB_BUILD_REQUEST* request) {
    begin_generation* begin = cm_gen_exe_setup.find(session);
    if (begin && begin(session, request)) return 1;
    ob_report_link_error(session, request->error, nullptr, request->error_argument);
    return 0;
}

// What travels between a client and a component, as any bytes: the first one tells which call it is, and
// whether its request or its reply is replaced. Whatever comes, both go on.
#include "../memoryorb.h"
#include "../scripts/script.h"
#include "appserver/server.h"
#include "objmgr/processmanager.h"

namespace {

constexpr const char* calls[] = {"damaged_structures", "damaged_results",    "damaged_unions",
                                 "damaged_nulls",      "damaged_exceptions", "damaged_errors"};

struct served_program {
    memory_orb adapter;
    script_program program{"appserver/calls", {{"@LOCATION@", "iiop://0:0"}}};
    script_run run{program};
    std::unique_ptr<appserver::hosted_program> served;

    served_program() {
        orb::use_adapter(&adapter);
        if (!ob_register_session_with_process(run.session())) std::abort();
        served = appserver::serve(run.session(), {.application = "shop", .orb = {}, .properties = {}});
        run.call("test_start");
        for (const char* const each : calls) run.call(each);
    }
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    // The program is never freed: its threads last as long as the process.
    static served_program& shop = *new served_program;
    if (!size) return 0;
    const bool wants_reply = data[0] & 1;
    shop.adapter.tamper = [&](std::string& message, bool is_reply) {
        if (is_reply == wants_reply) message.assign(reinterpret_cast<const char*>(data) + 1, size - 1);
    };
    shop.run.call(calls[(data[0] >> 1) % std::size(calls)]);
    shop.adapter.tamper = nullptr;
    if (shop.run.call("test_overloads") != "") std::abort();
    return 0;
}

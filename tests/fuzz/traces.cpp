// Traces may be damaged or made up. Whatever can be read of one goes into a profile and a tree, and is looked
// up among the system's own classes.
#include "../runtime/damagedtrace.h"

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    static traced_session session;
    use_trace(session, {reinterpret_cast<const char*>(data), size});
    return 0;
}

// The test programs of data/scripts.
#include "script.h"

namespace {

[[maybe_unused]] const bool registered = [] {
    for (const std::filesystem::path& each : programs_below(TEST_DATA "/scripts"))
        register_test(each.parent_path().filename(), each.stem(), [each] { script_program(each).run(); });
    return true;
}();

}  // namespace

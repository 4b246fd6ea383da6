// The test programs of data/scripts.
#include "../folders.h"
#include "fonts.h"
#include "script.h"

namespace {

[[maybe_unused]] const bool registered = [] {
    for (const std::filesystem::path& each : programs_below(test_data("/scripts")))
        register_test(each.parent_path().filename(), each.stem(), [each] { script_program(each).run(); });
    return true;
}();

}  // namespace

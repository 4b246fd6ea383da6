// A program that a test writes. Its scripts do harm in events, such as closing a window, and count that in
// `happened`.
#pragma once

#include <cstdlib>

#include "run.h"

namespace tests {

class harmful_program {
  public:
    // The application's source up to its event `close`.
    explicit harmful_program(const std::string& application) {
        std::filesystem::create_directory(folder());
        write("harmful.sra", application + R"(
event close
    message.longparm = happened
end event

event systemerror
end event
)");
    }

    static std::string rounds() { return setting("OV_HARMFUL_EVENTS", "30"); }
    static std::string seed() { return setting("OV_HARMFUL_SEED", "7"); }

    void write(const std::string& name, const std::string& source) const {
        write_file(folder() / name, source);
    }
    // Returns how often the scripts have done harm.
    int run(script_program::replacements replaced) const {
        replaced.insert({{"@ROUNDS@", rounds()}, {"@SEED@", seed()}});
        return tests::run(folder(), replaced);
    }

  private:
    static std::string setting(const char* name, const char* usual) {
        const char* const set = std::getenv(name);
        return set ? set : usual;
    }
    std::filesystem::path folder() const { return folder_.path() / "harmful"; }

    temporary_folder folder_;
};

}  // namespace tests

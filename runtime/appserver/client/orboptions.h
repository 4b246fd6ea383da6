// The ORB options of a log-in. Those of the first log-in hold for the whole process, but each has its own
// names of objects.
#pragma once

#include "orb/orb.h"

namespace appserver {

struct orb_options {
    orb_options() = default;
    // Takes words as on a command line: "-ORBInitRef", "NameService=corbaloc:...".
    explicit orb_options(const std::vector<std::string>& words) {
        for (std::size_t i = 0; i + 1 < words.size(); i += 2) add(words[i], words[i + 1]);
    }
    void add(const std::string& name, const std::string& value) {
        const std::size_t end = value.find('=');
        if (name == "-ORBInitRef" && end != value.npos)
            names.emplace_back(value.substr(0, end), value.substr(end + 1));
        else
            settings.options.insert(settings.options.end(), {name, value});
    }
    // Returns false when there is no ORB, or it does not know an option.
    [[nodiscard]] bool start() const {
        orb::adapter* const adapter = orb::open_adapter();
        if (!adapter) return false;
        const orb::outcome started = adapter->start(settings);
        return started || started.status == orb::failure::bad_inv_order;
    }

    orb::settings settings;
    orb::initial_references names;
};

}  // namespace appserver

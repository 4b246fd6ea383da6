// For tests that write programs: the events of all classes, as the class texts declare them, and a script
// that runs one of many statements.
#pragma once

#include <fstream>
#include <map>
#include <sstream>
#include <string>
#include <vector>

#include "folders.h"

namespace tests {

using texts = std::vector<std::string>;

inline texts operator+(texts all, const texts& others) {
    all.insert(all.end(), others.begin(), others.end());
    return all;
}

// Finds the events of a class, its own and inherited ones, without `create` and `destroy`.
class declared_events {
  public:
    declared_events() {
        for (const auto& each : std::filesystem::directory_iterator(source_folder("/runtime/classes")))
            if (each.path().extension() == ".txt") read(each.path());
    }
    using events = std::map<std::string, bool>;  // by name; true when their scripts return a value

    events of(const std::string& name) const {
        const auto found = all_.find(name);
        if (found == all_.end()) return {};
        events events = found->second.events;
        for (const std::string& each : found->second.includes) events.merge(of(each));
        return events;
    }

  private:
    struct block {
        declared_events::events events;
        texts includes;  // its groups and its ancestor
    };

    void read(const std::filesystem::path& file) {
        std::ifstream lines(file);
        block* current = nullptr;
        for (std::string line; std::getline(lines, line);) {
            std::istringstream words(line);
            std::string word, name, third, mark, ancestor;
            words >> word >> name >> third >> mark >> ancestor;
            if (word == "class" || word == "group") current = &all_[name];
            if (word == "class" && mark == "<") current->includes.push_back(ancestor);
            if (word == "use") current->includes.push_back(name);
            if (word == "event" && third.starts_with("ovm_")) current->events[name] = true;
            // Events without a message are declared as functions are.
            const std::size_t open = name.find('(');
            if (word != "event" || open == name.npos || line.ends_with("@0") || line.ends_with("@1"))
                continue;
            current->events[name.substr(0, open)] = line.find(") void") == line.npos;
        }
    }

    std::map<std::string, block> all_;
};

// Returns a script that runs the statement whose number is in `what`, from 1.
inline std::string choice_of(const texts& statements) {
    std::string lines = "    case what\n";
    for (std::size_t i = 0; i < statements.size(); ++i)
        lines += "        when " + std::to_string(i + 1) + "\n            " + statements[i] + "\n";
    return lines + "    end case\n";
}

}  // namespace tests

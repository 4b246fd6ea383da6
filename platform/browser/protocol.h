// Messages to and from the browser engine: JSON in UTF-8, each ended by a zero byte. Answers go to the caller
// by number, events to the caller of `read`. All of it belongs to the engine's thread, and nothing here
// waits.
#pragma once

#include <functional>
#include <map>
#include <nlohmann/json.hpp>
#include <string>

namespace browser {

using json = nlohmann::json;

// Makes a `taker` that passes on the value of an evaluated expression, or null when there is none.
std::function<void(const json*)> for_value(std::function<void(const json&)> answered);

class protocol {
  public:
    // Gets the result of a call, or null when the engine has refused it.
    using taker = std::function<void(const json* result)>;

    // Takes the sockets to write to and to read from. The caller closes them.
    protocol(int to, int from) : to_(to), from_(from) {}

    // Calls a method in a session, or without one for the engine as a whole.
    void call(const std::string& session, const char* method, const json& parameters = json::object(),
              taker = {});
    // Reads what has come, and passes on events: session, method, parameters. False: the engine has ended.
    [[nodiscard]] bool read(
        const std::function<void(const std::string&, const std::string&, const json&)>& take);
    [[nodiscard]] bool write();
    bool has_more_to_write() const { return !unsent_.empty(); }

  private:
    int to_, from_;
    int last_number_ = 0;
    std::map<int, taker> waiting_;
    std::string unsent_, received_;
};

}  // namespace browser

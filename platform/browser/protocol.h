// Messages to and from the engine: JSON in UTF-8, each ended by a zero byte. Whoever calls gets the answer by
// number; events go to whoever reads. All of it belongs to the engine's thread, and nothing here waits.
#pragma once

#include <functional>
#include <map>
#include <nlohmann/json.hpp>
#include <string>

namespace browser {

using json = nlohmann::json;

// What takes the value of an evaluated expression, null when there is none.
std::function<void(const json*)> for_value(std::function<void(const json&)> answered);

class protocol {
  public:
    // Null when the engine has refused, else its result.
    using taker = std::function<void(const json* result)>;

    // A socket, or each end of a pipe. They stay their owner's.
    protocol(int to, int from) : to_(to), from_(from) {}

    // Without a session it is for the engine as a whole.
    void call(const std::string& session, const char* method, const json& parameters = json::object(),
              taker = {});
    // Reads what has come, and hands on events: session, method, parameters. False when the engine has gone.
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

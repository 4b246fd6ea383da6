// Registers components in a name service, as APPLICATION/CLASS.
#pragma once

#include "../binding/recording.h"

namespace appserver {

class bound_names {
  public:
    // `service` is HOST:PORT. Returns false when it can't be reached.
    [[nodiscard]] bool begin(const std::string& service, std::string application);
    [[nodiscard]] bool bind(const std::string& name, orb::handle object);
    ~bound_names();

  private:
    orb::outcome ask(const char* operation, const std::string& name, orb::handle object = 0) const;

    std::string application_;
    held_reference service_;
    std::vector<std::string> names_;
};

}  // namespace appserver

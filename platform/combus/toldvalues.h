// What peers know of an object's properties. Generated clients, among others, read all of them once and keep
// the values, so they hear what is different before they get their next answer.
#pragma once

#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "combus/value.h"

namespace combus {

class told_values {
  public:
    // All values are an `a{sv}`.
    void keep(const std::string& peer, const value& all);
    // Whether the peer has read them.
    bool are_kept_by(const std::string& peer) const;
    // The arguments of `PropertiesChanged`, once. Nothing when the peer knows what there is.
    std::optional<std::vector<value>> take_changes(const std::string& peer, const std::string& interface,
                                                   value all);
    void forget(const std::string& peer);

  private:
    // Objects are numbers here, since this must not hold them.
    using by_name = std::map<std::string, value>;
    static by_name names_in(const value& all);

    mutable std::mutex lock_;
    std::map<std::string, by_name> by_peer_;
};

}  // namespace combus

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
    // Of each property that can be read, by its name on the bus, what com::remote_object::version_of tells.
    using versions = std::map<std::string, std::uint64_t>;

    // All values are an `a{sv}`, read by the peer at this path.
    void keep(const std::string& peer, const std::string& path, const value& all, const versions& of);
    // Where the peer has read them; empty when it has not.
    std::string path_for(const std::string& peer) const;
    // Whether the peer knows the value of that version.
    bool is_known(const std::string& peer, const std::string& name, std::uint64_t version) const;
    // The arguments of `PropertiesChanged`, once. Nothing when the peer knows what there is. Properties that
    // are known need not be among the values.
    std::optional<std::vector<value>> take_changes(const std::string& peer, const std::string& interface,
                                                   value read, const versions& of);
    void forget(const std::string& peer);

  private:
    // The value only where there is no version. Objects are numbers here, since this must not hold them.
    struct known {
        std::uint64_t version;
        value now;
        bool operator==(const known& other) const = default;
    };
    using by_name = std::map<std::string, known>;
    struct reader {
        std::string path;
        by_name values;
    };
    static by_name names_in(const value& all, const versions& of);

    mutable std::mutex lock_;
    std::map<std::string, reader> by_peer_;
};

}  // namespace combus

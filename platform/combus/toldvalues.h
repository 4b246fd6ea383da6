// What peers know of an object's properties. Generated clients, among others, read all properties once and
// keep the values, so they are told about changes before they get their next answer.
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
    // What com::remote_object::version_of gives for each readable property, by its name on the bus.
    using versions = std::map<std::string, std::uint64_t>;

    // Remembers what the peer has read at this path. `all` is an `a{sv}`.
    void keep(const std::string& peer, const std::string& path, const value& all, const versions& of);
    // The path where the peer has read the values; empty when it has not.
    std::string path_for(const std::string& peer) const;
    // Whether the peer knows the value of that version.
    bool is_known(const std::string& peer, const std::string& name, std::uint64_t version) const;
    // Returns the arguments of `PropertiesChanged` for the peer, which then counts as told. Nothing when the
    // peer knows all values. `read` may leave out properties that are known.
    std::optional<std::vector<value>> take_changes(const std::string& peer, const std::string& interface,
                                                   value read, const versions& of);
    void forget(const std::string& peer);

  private:
    // Has the value only where there is no version. Objects become numbers in it, so that they are not held.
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

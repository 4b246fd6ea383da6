// Values of scripts as .NET has them, and back.
#pragma once

#include <forward_list>
#include <span>
#include <string>
#include <vector>

#include "automation/values.h"
#include "dotnet/dotnet.h"

namespace automation::net {

// The arguments of one call. Texts, blobs and objects are lent: the values stay as they are until it is over.
class sent_values {
  public:
    sent_values(COB_THIS* session, const dotnet::runtime& home) : session_(session), home_(home) {}

    // A reference stands for its variable, which may get another value. False for what .NET can't have.
    [[nodiscard]] bool add(const value_record& value);
    std::span<dotnet::cell> cells() { return cells_; }

  private:
    struct array {
        dotnet::items whole;
        std::vector<dotnet::cell> cells;
    };

    [[nodiscard]] bool send(const value_record& value, dotnet::cell& to);
    [[nodiscard]] bool send_array(const value_record& value, dotnet::cell& to);
    [[nodiscard]] bool send_object(const value_record& value, dotnet::cell& to) const;

    COB_THIS* session_;
    const dotnet::runtime& home_;
    std::vector<dotnet::cell> cells_;
    std::forward_list<array> arrays_;
};

// What .NET has given, before its next call on this thread. Objects are taken over. False when there is no
// memory.
[[nodiscard]] bool receive(COB_THIS* session, dotnet::runtime& home, const dotnet::cell& given,
                           own_value& result);

}  // namespace automation::net

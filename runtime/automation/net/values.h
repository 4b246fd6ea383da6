// Values of scripts as .NET has them, and back.
#pragma once

#include <forward_list>
#include <span>
#include <string>
#include <vector>

#include "automation/values.h"
#include "dotnet/dotnet.h"
#include "objmgr/shortarray.h"

namespace automation::net {

// The arguments of one call. Texts, blobs and objects are not copied, and must not change until it is over.
class sent_values {
  public:
    sent_values(COB_THIS* session, const dotnet::runtime& home, std::size_t count)
        : session_(session), home_(home), count_(count), cells_(count) {}

    // A reference passes its variable, which may get another value. False for a value that .NET can't have.
    [[nodiscard]] bool set(std::size_t place, const value_record& value);
    std::span<dotnet::cell> cells() { return {cells_.get(), count_}; }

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
    std::size_t count_;
    objmgr::short_array<dotnet::cell, objmgr::usual_arguments> cells_;
    std::forward_list<array> arrays_;
};

// Converts a value from .NET, and takes over the objects in it. Must be called before this thread's next call
// of .NET, which frees texts and arrays. Returns false when the value can't be converted.
[[nodiscard]] bool receive(COB_THIS* session, dotnet::runtime& home, const dotnet::cell& given,
                           own_value& result);

}  // namespace automation::net

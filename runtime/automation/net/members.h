// Calls of members of .NET objects.
#pragma once

#include <span>
#include <string>
#include <string_view>

#include "automation/values.h"
#include "instance.h"

namespace automation::net {

// A status of dotnet.h, and a text for users.
struct [[nodiscard]] finding {
    std::int32_t status = dotnet::done;
    std::u16string text;

    bool is_done() const { return status == dotnet::done; }
};

struct member_use {
    dotnet::member kind;
    std::u16string_view name;
    std::span<const value_record* const> arguments;
};

// Uses a member. Variables among the arguments get their new values. That may end other objects, and so run
// scripts, which may end the instance, too.
finding use(COB_THIS* session, const instance& of, const member_use& wanted, own_value& result);

// A new object, or why it could not be made.
struct made_object {
    finding found;
    com::reference<instance> object;
};
made_object make(COB_THIS* session, const dotnet::loaded& assembly, std::u16string_view class_name,
                 std::span<const value_record* const> arguments);

}  // namespace automation::net

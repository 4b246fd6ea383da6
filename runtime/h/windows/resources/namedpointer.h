// Finds a pointer shape by the name that a script gives.
#pragma once

#include <memory>
#include <string_view>

#include "draw/picture.h"
#include "objmgr/session.h"

struct named_pointer {
    int stock;  // an IDC_ number if `picture` is null; 0 when there is no such pointer
    std::shared_ptr<const draw::picture> picture;
};
namespace windows {
named_pointer find_pointer(COB_THIS* session, std::u16string_view name);
}

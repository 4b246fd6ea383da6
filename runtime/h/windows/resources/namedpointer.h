// Pointers by the names that scripts know.
#pragma once

#include <memory>
#include <string_view>

#include "draw/picture.h"
#include "objmgr/session.h"

struct named_pointer {
    int stock;  // an IDC_ number, when there is no picture; 0 for what can't be found
    std::shared_ptr<const draw::picture> picture;
};
namespace windows {
named_pointer find_pointer(COB_THIS* session, std::u16string_view name);
}

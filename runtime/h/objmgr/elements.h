// The elements of a list as they are now: the list may change while they are walked.
#pragma once

#include <vector>

#include "shr/containers.h"

namespace objmgr {

template <typename T>
std::vector<T*> elements(const shr_list* list) {
    std::vector<T*> found;
    if (!list) return found;
    found.reserve(shr_list_count(list));
    auto add = [](void* element, void* context) {
        static_cast<std::vector<T*>*>(context)->push_back(static_cast<T*>(element));
        return true;
    };
    shr_list_for_each(list, add, &found);
    return found;
}

}  // namespace objmgr

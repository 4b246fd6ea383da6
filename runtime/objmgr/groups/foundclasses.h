// Classes that were found by name, remembered while a program runs until the libraries or the application
// change.
#pragma once

#include <array>
#include <string>

#include "objmgr/names.h"
#include "objmgr/status.h"

struct ob_found_classes {
    // What a name means to objects of a class: programs create objects by the same few names over and over.
    struct meaning {
        ob_class_hndl asking = 0, found = 0;  // 0: not known
        std::u16string name;
    };

    objmgr::name_map<ob_class_hndl> handles;  // classes found by the search through all libraries
    std::array<meaning, 31> meanings;

    // Returns the cache entry for this name; it may replace that of another name.
    meaning& meaning_of(ob_class_hndl asking, std::u16string_view name) {
        const std::size_t letters =
            name.empty() ? 0 : name.front() + name[name.size() / 2] * 3 + name.back() * 5;
        meaning& place = meanings[(letters + name.size() * 7 + asking) % meanings.size()];
        if (place.asking != asking || place.name != name) place = {asking, 0, std::u16string(name)};
        return place;
    }
};

// The entries that a library holds, found by the names of their objects.
#pragma once

#include <string>
#include <vector>

#include "objmgr/names.h"

class ob_listed_names {
  public:
    void add(std::u16string_view entry) {
        std::vector<std::u16string>& same = entries_[std::u16string(objmgr::name_part(entry))];
        for (const std::u16string& each : same)
            if (objmgr::name_equal()(each, entry)) return;
        same.emplace_back(entry);
    }

    // Returns the first entry with an object of that name that matches; null when there is none.
    template <typename Matches>
    const std::u16string* find(std::u16string_view name, Matches matches) const {
        const auto same = entries_.find(name);
        if (same != entries_.end())
            for (const std::u16string& each : same->second)
                if (matches(each)) return &each;
        return nullptr;
    }

  private:
    objmgr::name_map<std::vector<std::u16string>> entries_;
};

// The data that this program offers on the clipboard or drags. Each kind is made when a program asks for it.
#pragma once

#include <algorithm>
#include <memory>
#include <mutex>

#include "gui/clipboard.h"

namespace gui {

class offered_kinds {
  public:
    // Returns the media types of the new offer.
    std::vector<std::string> replace(std::vector<clipboard_kind> offered) {
        auto replaced = std::make_shared<const std::vector<clipboard_kind>>(std::move(offered));
        {
            const std::scoped_lock guard(lock_);
            all_.swap(replaced);
        }
        return names();
    }

    std::vector<std::string> names() {
        std::vector<std::string> names;
        for (const clipboard_kind& kind : *all()) names.push_back(kind.media_type);
        return names;
    }

    // An offer stays while its data is being made, also when another one replaces it meanwhile.
    std::optional<std::vector<std::byte>> fetch(std::string_view media_type) {
        const auto all = this->all();
        const auto found = std::ranges::find(*all, media_type, &clipboard_kind::media_type);
        return found == all->end() ? std::nullopt : std::optional(found->make());
    }
    std::vector<std::byte> give(std::string_view media_type) {
        return fetch(media_type).value_or(std::vector<std::byte>());
    }

  private:
    std::shared_ptr<const std::vector<clipboard_kind>> all() {
        const std::scoped_lock guard(lock_);
        return all_;
    }

    std::mutex lock_;
    std::shared_ptr<const std::vector<clipboard_kind>> all_ = std::make_shared<std::vector<clipboard_kind>>();
};

}  // namespace gui

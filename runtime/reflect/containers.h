// The two small containers of pointers that interop objects hold. Neither owns what it points to.
#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

#include "interop.h"

// A list with a cursor. Steps past either end leave the cursor at no item, until GetFirst, GetLast or Append.
class OVLinkedList {
  public:
    // The new item becomes the current one.
    OVRESULT Append(void* item) {
        items_.push_back(item);
        cursor_ = items_.size() - 1;
        return 0;
    }
    // Removes the first such item and returns it; null when there is none. After the current item has gone,
    // the next one is current, or the first one if there is no next.
    void* Remove(void* item) {
        auto found = std::find(items_.begin(), items_.end(), item);
        if (found == items_.end()) return nullptr;
        std::size_t index = static_cast<std::size_t>(found - items_.begin());
        items_.erase(found);
        if (items_.empty())
            cursor_ = none;
        else if (cursor_ != none && cursor_ > index)
            --cursor_;
        else if (cursor_ == items_.size())
            cursor_ = 0;
        return item;
    }
    std::uint32_t GetCount() const { return static_cast<std::uint32_t>(items_.size()); }
    void* GetFirst() { return move_to(0); }
    void* GetNext() { return move_to(cursor_ == none ? none : cursor_ + 1); }
    void* GetLast() { return move_to(items_.size() - 1); }
    void* GetPrevious() { return move_to(cursor_ == none ? none : cursor_ - 1); }

  private:
    static constexpr std::size_t none = SIZE_MAX;

    void* move_to(std::size_t index) {
        cursor_ = index < items_.size() ? index : none;
        return cursor_ == none ? nullptr : items_[cursor_];
    }

    std::vector<void*> items_;
    std::size_t cursor_ = none;
};

class OVPointerArray {
  public:
    // Returns the new item's index.
    std::int32_t Add(void* item) {
        items_.push_back(item);
        return GetCount() - 1;
    }
    std::int32_t IndexOf(const void* item) const {
        auto found = std::find(items_.begin(), items_.end(), item);
        return found == items_.end() ? -1 : static_cast<std::int32_t>(found - items_.begin());
    }
    void* RemoveValue(void* item) {
        std::int32_t index = IndexOf(item);
        if (index < 0) return nullptr;
        items_.erase(items_.begin() + index);
        return item;
    }
    void* GetAt(std::int32_t index) const {
        return index >= 0 && index < GetCount() ? items_[static_cast<std::size_t>(index)] : nullptr;
    }
    std::int32_t GetCount() const { return static_cast<std::int32_t>(items_.size()); }
    void Free() { items_ = {}; }

  private:
    std::vector<void*> items_;
};

// Implements the interfaces whose names begin with IEnum, over a list.
#pragma once

#include <algorithm>
#include <memory>
#include <vector>

#include "com/unknown.h"

namespace com {

// `Held` is what the list keeps, and `hand_out` makes of it an item that the caller owns.
template <class Interface, class Item, class Held, Item (*hand_out)(const Held&)>
class enumeration : public object<Interface> {
  public:
    explicit enumeration(std::vector<Held> all, std::size_t next = 0)
        : all_(std::make_shared<const std::vector<Held>>(std::move(all))), next_(next) {}
    enumeration(const std::shared_ptr<const std::vector<Held>>& all, std::size_t next)
        : all_(all), next_(next) {}

    HRESULT Next(std::uint32_t count, Item* items, std::uint32_t* fetched) override {
        const auto found = static_cast<std::uint32_t>(std::min<std::size_t>(count, all_->size() - next_));
        for (std::uint32_t i = 0; i < found; ++i) items[i] = hand_out((*all_)[next_ + i]);
        next_ += found;
        if (fetched) *fetched = found;
        return found == count ? S_OK : S_FALSE;
    }
    HRESULT Skip(std::uint32_t count) override {
        const std::size_t left = all_->size() - next_;
        next_ += std::min<std::size_t>(count, left);
        return count <= left ? S_OK : S_FALSE;
    }
    HRESULT Reset() override {
        next_ = 0;
        return S_OK;
    }
    HRESULT Clone(Interface** copy) override {
        *copy = make<enumeration>(all_, next_).release();
        return S_OK;
    }

  private:
    const std::shared_ptr<const std::vector<Held>> all_;
    std::size_t next_;
};

}  // namespace com

// Short arrays, such as one element for each argument of a call.
#pragma once

#include <cstddef>
#include <memory>

namespace objmgr {

// A fixed number of elements, in the heap only when there are many.
template <typename T, std::size_t Usual>
class short_array {
  public:
    explicit short_array(std::size_t size) : many_(size > Usual ? std::make_unique<T[]>(size) : nullptr) {}
    T* get() { return many_ ? many_.get() : few_; }
    T& operator[](std::size_t index) { return get()[index]; }

  private:
    std::unique_ptr<T[]> many_;
    T few_[Usual];
};

inline constexpr std::size_t usual_arguments = 12;

}  // namespace objmgr

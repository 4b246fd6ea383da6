// Objects whose operations are called by position.
//
// Their destructor is one of these operations, `destroy`, so their classes have no virtual one, which would
// take two places. Such an object comes from the process allocator. A class that leaves `destroy` out is
// abstract: only make() can build its objects, since it adds the operation. It must not be `final`.
#pragma once

#include <atomic>
#include <cstdint>
#include <new>
#include <type_traits>
#include <utility>

#include "interop.h"
#include "objmgr/status.h"
#include "shr/heap.h"

namespace slots {

// The flag that has the destructor slot free the memory too.
inline constexpr std::uint32_t free_memory = 1;

template <typename T>
void* destroy(T* object, std::uint32_t flags) {
    object->T::~T();
    if (flags & free_memory) shr_delete(object);
    return object;
}

// Adds `destroy` to a class that leaves it out.
template <typename T>
class whole final : public T {
  public:
    using T::T;
    void* destroy(std::uint32_t flags) override { return slots::destroy(this, flags); }
};

// Null when memory runs out.
template <typename T, typename... Arguments>
[[nodiscard]] T* make(Arguments&&... arguments) {
    using made = std::conditional_t<std::is_abstract_v<T>, whole<T>, T>;
    void* block = shr_new(sizeof(made));
    return block ? new (block) made(std::forward<Arguments>(arguments)...) : nullptr;
}

// Counts references to an object, and destroys it with the last one. Classes with other interfaces override
// QueryInterface().
template <typename Interface>
class self_counting : public Interface {
  public:
    OVRESULT QueryInterface(const OVIID&, void** object) override {
        *object = nullptr;
        return status::no_interface;
    }
    std::uint32_t AddRef() final { return ++count_; }
    std::uint32_t Release() final {
        if (--count_ == 0) this->destroy(free_memory);
        return 0;
    }

  protected:
    ~self_counting() = default;

  private:
    std::atomic<std::uint32_t> count_{0};
};

// Holds a reference to an object.
template <typename T>
class counted {
  public:
    counted() = default;
    explicit counted(T* object) : object_(object) {
        if (object_) object_->AddRef();
    }
    // Takes over a reference that the caller has.
    static counted adopt(T* object) {
        counted holder;
        holder.object_ = object;
        return holder;
    }
    counted(counted&& other) noexcept : object_(std::exchange(other.object_, nullptr)) {}
    counted& operator=(counted&& other) noexcept {
        std::swap(object_, other.object_);
        return *this;
    }
    ~counted() {
        if (object_) object_->Release();
    }

    T* get() const { return object_; }
    T* operator->() const { return object_; }
    explicit operator bool() const { return object_ != nullptr; }
    [[nodiscard]] T* release() { return std::exchange(object_, nullptr); }

  private:
    T* object_ = nullptr;
};

}  // namespace slots

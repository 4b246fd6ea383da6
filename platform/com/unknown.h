// Objects that count who holds them, and answer which interfaces they have.
//
// An interface is an abstract class whose operations are called by position: their order never changes, and
// there is no virtual destructor. It tells its `id` and the interface that it begins with, its `parent`.
#pragma once

#include <atomic>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <utility>

#include "com/ids.h"

class IUnknown {
  public:
    static constexpr IID id = com::classic_id(0);

    // Hands out another interface, with a reference for the caller; null and E_NOINTERFACE when the object
    // lacks it.
    virtual HRESULT QueryInterface(const IID& id, void** object) = 0;
    // Both return the number of references, for tests alone.
    virtual std::uint32_t AddRef() = 0;
    virtual std::uint32_t Release() = 0;

  protected:
    ~IUnknown() = default;
};

namespace com {

// A counted reference to an object.
template <class T>
class reference {
  public:
    reference() = default;
    reference(std::nullptr_t) {}
    // Adds a reference.
    explicit reference(T* object) : object_(object) {
        if (object_) object_->AddRef();
    }
    reference(const reference& other) : reference(other.object_) {}
    reference(reference&& other) noexcept : object_(other.release()) {}
    template <class Other>
    requires std::convertible_to<Other*, T*> reference(reference<Other> other) : object_(other.release()) {}
    reference& operator=(reference other) noexcept {
        std::swap(object_, other.object_);
        return *this;
    }
    ~reference() {
        if (object_) object_->Release();
    }

    // Takes over an object that is already counted for the caller.
    static reference taken(T* object) {
        reference result;
        result.object_ = object;
        return result;
    }
    // Hands the object over, with its reference.
    [[nodiscard]] T* release() { return std::exchange(object_, nullptr); }

    T* get() const { return object_; }
    T* operator->() const { return object_; }
    T& operator*() const { return *object_; }
    explicit operator bool() const { return object_ != nullptr; }
    bool operator==(const reference&) const = default;

    // The same object by another interface; null when it has none of this kind.
    template <class Other>
    reference<Other> as() const {
        void* found = nullptr;
        if (!object_ || FAILED(object_->QueryInterface(Other::id, &found))) return {};
        return reference<Other>::taken(static_cast<Other*>(found));
    }

    // The place for an object that a call hands out, as `T**` or `void**`. Releases the present object.
    struct place {
        T** object;
        operator T**() const { return object; }
        operator void**() const { return reinterpret_cast<void**>(object); }
    };
    place receive() {
        *this = reference();
        return {&object_};
    }

  private:
    T* object_ = nullptr;
};

// Base of objects with these interfaces and their parents. An object is made by `make` and destroyed with its
// last reference, on whichever thread releases that.
template <class... Interfaces>
class object : public Interfaces... {
  public:
    object(const object&) = delete;
    object& operator=(const object&) = delete;

    HRESULT QueryInterface(const IID& id, void** result) override {
        if (!result) return E_POINTER;
        *result = nullptr;
        ((*result = *result ? *result : find<Interfaces>(static_cast<Interfaces*>(this), id)), ...);
        if (!*result) return E_NOINTERFACE;
        AddRef();
        return S_OK;
    }
    std::uint32_t AddRef() override { return count_.fetch_add(1, std::memory_order_relaxed) + 1; }
    std::uint32_t Release() override {
        const std::uint32_t left = count_.fetch_sub(1, std::memory_order_acq_rel) - 1;
        if (left == 0) {
            // The destructor may hand the object to functions that count it up and down once more.
            count_.store(ending, std::memory_order_relaxed);
            delete this;
        }
        return left;
    }

  protected:
    object() = default;
    virtual ~object() = default;

  private:
    static constexpr std::uint32_t ending = 1U << 30;

    template <class Interface>
    static void* find(Interface* as, const IID& id) {
        if (id == Interface::id) return as;
        if constexpr (requires { typename Interface::parent; })
            return find<typename Interface::parent>(as, id);
        else
            return nullptr;
    }

    std::atomic<std::uint32_t> count_{1};
};

template <class T, class... Arguments>
reference<T> make(Arguments&&... arguments) {
    return reference<T>::taken(new T(std::forward<Arguments>(arguments)...));
}

}  // namespace com

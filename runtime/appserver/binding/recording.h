// Records the values of a call for the ORB, which may write them several times, even after they have changed
// in the session.
#pragma once

#include <deque>
#include <functional>
#include <string>
#include <vector>

#include "orb/orb.h"

namespace appserver {

// Owns a reference to an object, and releases it in the end.
class held_reference {
  public:
    held_reference() = default;
    // Takes over the caller's reference.
    explicit held_reference(orb::handle taken) : object_(taken) {}
    held_reference(held_reference&& other) noexcept : object_(std::exchange(other.object_, 0)) {}
    held_reference& operator=(held_reference&& other) noexcept {
        std::swap(object_, other.object_);
        return *this;
    }
    ~held_reference() {
        if (object_) orb::open_adapter()->release(object_);
    }

    static held_reference copy_of(orb::handle object) {
        return held_reference(object ? orb::open_adapter()->duplicate(object) : 0);
    }
    orb::handle get() const { return object_; }
    orb::handle release() { return std::exchange(object_, 0); }
    explicit operator bool() const { return object_ != 0; }

  private:
    orb::handle object_ = 0;
};

class recording {
  public:
    // `write` is a function of the stream, such as &orb::stream::write_long.
    template <auto write, typename T>
    void add(T value) {
        steps_.push_back([value = std::move(value)](orb::stream& to) { (to.*write)(value); });
    }
    // For write_string and write_octets.
    template <auto write>
    void add_bytes(std::string_view value) {
        add<write>(std::string(value));
    }
    void add_count(std::uint32_t count) { add<&orb::stream::write_ulong>(count); }
    // The reference stays the caller's.
    void add_object(orb::handle object) {
        add<&orb::stream::write_object>(object);
        if (object) kept_.push_back(held_reference::copy_of(object));
    }

    // Writes all values, so that a recording can be used as an orb::writer.
    void operator()(orb::stream& to) const {
        for (const auto& step : steps_) step(to);
    }

  private:
    std::deque<std::function<void(orb::stream& to)>> steps_;  // a deque, since results can be large
    std::vector<held_reference> kept_;
};

}  // namespace appserver

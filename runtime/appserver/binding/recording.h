// Records the values of a call for the ORB, which may write them several times, even after they have changed
// in the session.
#pragma once

#include <cstring>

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
        store<T>(&play<write, T>, value, {});
    }
    // For write_string and write_octets.
    template <auto write>
    void add_bytes(std::string_view value) {
        store<std::size_t>(&play_bytes<write>, value.size(), value);
    }
    void add_count(std::uint32_t count) { add<&orb::stream::write_ulong>(count); }
    // The reference stays the caller's.
    void add_object(orb::handle object) {
        add<&orb::stream::write_object>(object);
        if (object) kept_.push_back(held_reference::copy_of(object));
    }

    // Writes all values, so that a recording can be used as an orb::writer.
    void operator()(orb::stream& to) const {
        for (const std::string& each : blocks_)
            for (const char *next = each.data(), *const end = next + each.size(); next != end;)
                take<player>(next)(next, to);
    }

  private:
    using player = void (*)(const char*& next, orb::stream& to);

    template <typename T>
    static T take(const char*& next) {
        T value;
        std::memcpy(&value, next, sizeof value);
        next += sizeof value;
        return value;
    }
    template <auto write, typename T>
    static void play(const char*& next, orb::stream& to) {
        (to.*write)(take<T>(next));
    }
    template <auto write>
    static void play_bytes(const char*& next, orb::stream& to) {
        const auto size = take<std::size_t>(next);
        (to.*write)({next, size});
        next += size;
    }
    template <typename T>
    void store(player how, T value, std::string_view more) {
        char entry[sizeof how + sizeof value];
        std::memcpy(entry, &how, sizeof how);
        std::memcpy(entry + sizeof how, &value, sizeof value);
        block_for(sizeof entry + more.size()).append(entry, sizeof entry).append(more);
    }
    // An entry lies in one block, and blocks don't grow: large results would be copied again and again.
    std::string& block_for(std::size_t size) {
        constexpr std::size_t first_block = 256, largest_block = 1 << 20;
        if (blocks_.empty() || blocks_.back().capacity() - blocks_.back().size() < size) {
            const std::size_t next = blocks_.empty() ? first_block : 4 * blocks_.back().capacity();
            blocks_.emplace_back().reserve(std::max(size, std::min(next, largest_block)));
        }
        return blocks_.back();
    }

    std::vector<std::string> blocks_;
    std::vector<held_reference> kept_;
};

}  // namespace appserver

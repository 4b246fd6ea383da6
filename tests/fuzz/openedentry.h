// Any bytes as the entry that a session reads.
#pragma once

#include <cstdint>
#include <vector>

#include "objmgr/openentry.h"
#include "objmgr/session.h"
#include "shr/heap.h"

// Copies the bytes and points the session's entry at the copy. The heap is static and shared by
// all instances; the subpool is freed with the object, so what was read into it must not be used
// afterwards.
class opened_entry {
  public:
    opened_entry(const std::uint8_t* data, std::size_t size)
        : bytes_(reinterpret_cast<const std::byte*>(data), reinterpret_cast<const std::byte*>(data) + size) {
        static shr_heap* const heap = shr_heap_create(0);
        session.heap = heap;
        session.entry = &open_;
        open_.buffer = bytes_.data();
        open_.size = static_cast<std::uint32_t>(size);
        subpool = shr_subpool_create(heap);
    }
    ~opened_entry() { shr_subpool_free(session.heap, subpool); }
    // The session of a copy would still point to the original's open_.
    opened_entry(const opened_entry&) = delete;

    COB_THIS session{};
    shr_subpool subpool;  // for what is read

  private:
    std::vector<std::byte> bytes_;
    ob_open_entry open_{};
};

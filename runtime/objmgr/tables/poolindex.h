// A hash table that finds items of a pool by the hash of their contents.
//
// The nodes lie in one array in the order of their insertion. Those of one bucket are chained in this order,
// so of equal items the first one is found first. Growing allocates a new block and drops removed nodes.
// Searching changes nothing, so several threads may search.
#pragma once

#include <algorithm>
#include <bit>
#include <utility>

#include "objmgr/constantpool.h"
#include "shr/text.h"

namespace objmgr {

struct pool_node {
    std::uint32_t hash;
    std::uint32_t next;  // index in the array plus 1; 0 ends the chain
    std::uint32_t offset;
    std::uint32_t index;  // the item's number in its table
};

}  // namespace objmgr

struct ob_pool_index {
    using node = objmgr::pool_node;

    const node* find(std::uint32_t hash) const {
        return capacity_ ? match(buckets()[hash & (capacity_ - 1)], hash) : nullptr;
    }
    const node* find_next(const node* found) const { return match(found->next, found->hash); }

    // Returns false when memory runs out.
    bool add(shr_heap* heap, shr_subpool subpool, std::uint32_t hash, std::uint32_t offset,
             std::uint32_t index) {
        if (count_ == capacity_ && !reserve(heap, subpool, count_ + 1)) return false;
        nodes_[count_++] = {hash, 0, offset, index};
        std::uint32_t* link = &buckets()[hash & (capacity_ - 1)];
        while (*link) link = &nodes_[*link - 1].next;
        *link = count_;
        return true;
    }

    void remove(const node* gone) {
        std::uint32_t* link = &buckets()[gone->hash & (capacity_ - 1)];
        while (&nodes_[*link - 1] != gone) link = &nodes_[*link - 1].next;
        *link = gone->next;
        nodes_[gone - nodes_].next = removed;
    }

    bool reserve(shr_heap* heap, shr_subpool subpool, std::uint32_t count) {
        if (count <= capacity_) return true;
        std::uint32_t capacity = std::bit_ceil(std::max(count, 8u));
        std::size_t bytes = std::size_t{capacity} * (sizeof(node) + sizeof(std::uint32_t));
        auto* made = static_cast<node*>(shr_heap_alloc(heap, bytes, subpool));
        if (!made) return false;
        node* end = std::copy_if(nodes_, nodes_ + count_, made,
                                 [](const node& kept) { return kept.next != removed; });
        free(heap);
        nodes_ = made;
        capacity_ = capacity;
        count_ = static_cast<std::uint32_t>(end - made);
        chain();
        return true;
    }

    void free(shr_heap* heap) {
        if (nodes_) shr_heap_free(heap, nodes_);
        *this = {};
    }

  private:
    static constexpr std::uint32_t removed = 0xFFFFFFFF;

    // The buckets lie behind the nodes. There are `capacity_` of each.
    std::uint32_t* buckets() const { return reinterpret_cast<std::uint32_t*>(nodes_ + capacity_); }

    const node* match(std::uint32_t place, std::uint32_t hash) const {
        while (place && nodes_[place - 1].hash != hash) place = nodes_[place - 1].next;
        return place ? &nodes_[place - 1] : nullptr;
    }

    void chain() {
        std::fill_n(buckets(), capacity_, 0);
        for (std::uint32_t place = count_; place > 0; --place) {
            std::uint32_t& first = buckets()[nodes_[place - 1].hash & (capacity_ - 1)];
            nodes_[place - 1].next = first;
            first = place;
        }
    }

    node* nodes_ = nullptr;
    std::uint32_t count_ = 0;
    std::uint32_t capacity_ = 0;  // a power of two
};

namespace objmgr {

inline std::uint64_t mix(std::uint64_t hash, std::uint64_t word) {
    return (std::rotl(hash, 5) ^ word) * 0x9E3779B97F4A7C15;
}
inline std::uint32_t finish_hash(std::uint64_t hash) {
    return static_cast<std::uint32_t>(mix(hash ^ hash >> 32, 0) >> 32);
}

// Hash of a name, without regard to case. Four units are mixed in at a time.
inline std::uint32_t hash_name(const char16_t* name) {
    std::uint64_t hash = 0, word = 0;
    for (; *name; ++name) {
        if (word >> 48) hash = mix(hash, std::exchange(word, 0));
        word = word << 16 | shr_fold_case(*name);
    }
    return finish_hash(mix(hash, word));
}

inline bool same_name(const char16_t* a, const char16_t* b) {
    while (*a && (*a == *b || shr_fold_case(*a) == shr_fold_case(*b))) ++a, ++b;
    return *a == *b;
}

}  // namespace objmgr

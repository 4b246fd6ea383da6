// A doubly linked ring of nodes with one cursor. The cursor stands on a node, in the gap that a removed node
// left, or nowhere once a walk has passed an end.
#pragma once

#include <utility>

#include "shr/heap.h"

namespace shr {

struct ring_node {
    ring_node* next;
    ring_node* previous;
};

class ring {
  public:
    ring() = default;
    ring(const ring&) = delete;
    ring& operator=(const ring&) = delete;

    ring_node* first() const { return real(ends_.next); }
    ring_node* last() const { return real(ends_.previous); }
    ring_node* after(const ring_node* node) const { return real(node->next); }
    ring_node* current() const { return in_gap_ ? nullptr : cursor_; }

    void append(ring_node* node) {
        node->next = &ends_;
        node->previous = ends_.previous;
        node->previous->next = ends_.previous = node;
    }
    void remove(ring_node* node) {
        node->previous->next = node->next;
        node->next->previous = node->previous;
        if (cursor_ != node) return;
        cursor_ = node->previous;
        in_gap_ = true;
    }

    ring_node* put(ring_node* node) {
        in_gap_ = false;
        return cursor_ = node;
    }
    // Puts the cursor into a gap behind this node; ends_ stands for the place before the first node.
    void put_behind(ring_node* node) {
        cursor_ = node;
        in_gap_ = true;
    }
    ring_node* cursor() const { return cursor_; }
    bool in_gap() const { return in_gap_; }
    bool is_own(const ring_node* node) const { return node == &ends_; }

    ring_node* forward() { return put(cursor_ ? real(cursor_->next) : nullptr); }
    ring_node* backward() {
        if (!cursor_) return nullptr;
        return put(real(in_gap_ ? cursor_ : cursor_->previous));
    }

    // Keeps the order of equal nodes; the cursor stays on its node.
    template <typename InOrder>
    void sort(InOrder in_order) {
        if (!first()) return;
        ends_.previous->next = nullptr;
        ends_.next = sorted(ends_.next, in_order);
        ring_node* before = &ends_;
        for (ring_node* node = ends_.next; node; node = node->next) {
            node->previous = before;
            before = node;
        }
        before->next = &ends_;
        ends_.previous = before;
    }

  private:
    template <typename InOrder>
    static ring_node* sorted(ring_node* start, InOrder in_order) {
        if (!start->next) return start;
        ring_node* middle = start;
        for (ring_node* end = start->next; end && end->next; end = end->next->next) middle = middle->next;
        ring_node* b = sorted(std::exchange(middle->next, nullptr), in_order);
        ring_node* a = sorted(start, in_order);
        ring_node* merged = nullptr;
        for (ring_node** tail = &merged; (*tail = a ? a : b); tail = &(*tail)->next) {
            if (!a || !b) break;
            ring_node*& taken = in_order(a, b) ? a : b;
            *tail = taken;
            taken = taken->next;
        }
        return merged;
    }

    ring_node* real(ring_node* node) const { return node == &ends_ ? nullptr : node; }

    ring_node ends_{&ends_, &ends_};
    ring_node* cursor_ = nullptr;  // in a gap: the node before it, which may be ends_
    bool in_gap_ = false;
};

// Containers without a heap take their memory from the process allocator.
inline void* take_memory(shr_heap* heap, std::size_t bytes, shr_subpool subpool) {
    return heap ? shr_heap_alloc(heap, bytes, subpool) : shr_new(bytes);
}
inline void* resize_memory(shr_heap* heap, void* block, std::size_t bytes, shr_subpool subpool) {
    return heap ? shr_heap_realloc(heap, block, bytes, subpool) : shr_realloc(block, bytes);
}
inline void give_memory(shr_heap* heap, void* block) {
    if (heap)
        shr_heap_free(heap, block);
    else
        shr_delete(block);
}

}  // namespace shr

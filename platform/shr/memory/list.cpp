// Lists with a cursor. While a cursor is saved, removed nodes are kept and still lead to their neighbours, so
// that a nested walk may remove even the node that the outer walk will come back to.
#include <new>

#include "ring.h"
#include "shr/containers.h"

namespace {

struct list_node : shr::ring_node {
    void* element;
    list_node* next_removed;
    bool removed;
};

}  // namespace

struct shr_list {
    shr_heap* heap;
    shr_subpool subpool;
    std::uint32_t count = 0;
    mutable std::uint32_t saved_cursors = 0;
    list_node* removed = nullptr;
    shr::ring nodes;
};

static void* element_of(shr::ring_node* node) {
    return node ? static_cast<list_node*>(node)->element : nullptr;
}

static void free_removed(shr_list* list) {
    while (list_node* node = list->removed) {
        list->removed = node->next_removed;
        shr::give_memory(list->heap, node);
    }
}

shr_list* shr_list_create(shr_heap* heap, shr_subpool subpool) {
    void* memory = shr::take_memory(heap, sizeof(shr_list), subpool);
    return memory ? new (memory) shr_list{heap, subpool} : nullptr;
}

void shr_list_destroy(shr_list* list) {
    if (!list) return;
    free_removed(list);
    while (shr::ring_node* node = list->nodes.first()) {
        list->nodes.remove(node);
        shr::give_memory(list->heap, node);
    }
    shr::give_memory(list->heap, list);
}

bool shr_list_append(shr_list* list, void* element) {
    void* memory = shr::take_memory(list->heap, sizeof(list_node), list->subpool);
    if (!memory) return false;
    auto* node = new (memory) list_node{{}, element, nullptr, false};
    list->nodes.append(node);
    list->nodes.put(node);
    ++list->count;
    return true;
}

void* shr_list_first(shr_list* list) { return element_of(list->nodes.put(list->nodes.first())); }
void* shr_list_next(shr_list* list) { return element_of(list->nodes.forward()); }
void* shr_list_prev(shr_list* list) { return element_of(list->nodes.backward()); }
void* shr_list_current(const shr_list* list) { return element_of(list->nodes.current()); }
std::uint32_t shr_list_count(const shr_list* list) { return list->count; }

void* shr_list_remove_current(shr_list* list) {
    auto* node = static_cast<list_node*>(list->nodes.current());
    if (!node) return nullptr;
    void* element = node->element;
    list->nodes.remove(node);
    --list->count;
    if (list->saved_cursors > 0) {
        node->removed = true;
        node->next_removed = list->removed;
        list->removed = node;
    } else {
        shr::give_memory(list->heap, node);
    }
    return element;
}

void* shr_list_replace_current(shr_list* list, void* element) {
    auto* node = static_cast<list_node*>(list->nodes.current());
    if (!node) return nullptr;
    void* old = node->element;
    node->element = element;
    return old;
}

// The lowest bit of the result says that the cursor stands in a gap.
shr_list_cursor shr_list_save_cursor(const shr_list* list) {
    ++list->saved_cursors;
    char* node = reinterpret_cast<char*>(list->nodes.cursor());
    return {node + (node && list->nodes.in_gap())};
}

void shr_list_restore_cursor(shr_list* list, shr_list_cursor cursor) {
    auto bits = reinterpret_cast<std::uintptr_t>(cursor.node);
    auto* node = reinterpret_cast<shr::ring_node*>(bits & ~std::uintptr_t{1});
    bool in_gap = bits & 1;
    while (node && !list->nodes.is_own(node) && static_cast<list_node*>(node)->removed) {
        node = node->previous;
        in_gap = true;
    }
    if (in_gap)
        list->nodes.put_behind(node);
    else
        list->nodes.put(node);
    if (list->saved_cursors > 0 && --list->saved_cursors == 0) free_removed(list);
}

void shr_list_sort(shr_list* list, int (*compare)(const void* a, const void* b)) {
    list->nodes.sort(
        [&](shr::ring_node* a, shr::ring_node* b) { return compare(element_of(a), element_of(b)) <= 0; });
}

void shr_list_for_each(const shr_list* list, bool (*call)(void* element, void* context), void* context) {
    for (shr::ring_node* node = list->nodes.first(); node;) {
        shr::ring_node* next = list->nodes.after(node);
        if (!call(element_of(node), context)) return;
        node = next;
    }
}

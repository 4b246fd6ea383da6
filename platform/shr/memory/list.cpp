// Lists with a cursor. A removed node is kept until no cursor can stand on it, and leads to the one before
// it.
#include <algorithm>
#include <new>
#include <utility>
#include <vector>

#include "blocks.h"
#include "shr/containers.h"

namespace {

struct list_node {
    list_node* next;
    list_node* previous;
    void* element;  // in the list's ends: null
    list_node* next_removed;
    bool is_removed;
};

}  // namespace

struct shr_list {
    shr_heap* heap;
    shr_subpool subpool;
    std::uint32_t count = 0;
    mutable std::uint32_t saved_cursors = 0;
    list_node ends{&ends, &ends};
    list_node* cursor = nullptr;  // null once a walk has passed an end
    list_node* removed = nullptr;

    // The node, or the nearest one before it that isn't removed; the ends if there is none.
    static list_node* kept(list_node* node) {
        while (node->is_removed) node = node->previous;
        return node;
    }
    // To be called when the cursor stands on no removed node.
    void free_removed() {
        while (list_node* node = saved_cursors ? nullptr : removed) {
            removed = node->next_removed;
            shr::give_memory(heap, node);
        }
    }
    void* move(list_node* to) {
        cursor = to == &ends ? nullptr : to;
        free_removed();
        return to->element;
    }
};

shr_list* shr_list_create(shr_heap* heap, shr_subpool subpool) {
    void* memory = shr::take_memory(heap, sizeof(shr_list), subpool);
    return memory ? new (memory) shr_list{heap, subpool} : nullptr;
}

void shr_list_destroy(shr_list* list) {
    if (!list) return;
    list->saved_cursors = 0;
    list->free_removed();
    for (list_node* node = list->ends.next; node != &list->ends;) {
        list_node* next = node->next;
        shr::give_memory(list->heap, node);
        node = next;
    }
    shr::give_memory(list->heap, list);
}

bool shr_list_append(shr_list* list, void* element) {
    void* memory = shr::take_memory(list->heap, sizeof(list_node), list->subpool);
    if (!memory) return false;
    list_node* last = list->ends.previous;
    last->next = list->ends.previous = list->cursor = new (memory) list_node{&list->ends, last, element};
    ++list->count;
    return true;
}

void* shr_list_first(shr_list* list) { return list->move(list->ends.next); }
void* shr_list_next(shr_list* list) {
    return list->cursor ? list->move(list->kept(list->cursor)->next) : nullptr;
}
void* shr_list_prev(shr_list* list) {
    return list->cursor ? list->move(list->kept(list->cursor->previous)) : nullptr;
}
void* shr_list_current(const shr_list* list) { return list->cursor ? list->cursor->element : nullptr; }
std::uint32_t shr_list_count(const shr_list* list) { return list->count; }

void* shr_list_remove_current(shr_list* list) {
    list_node* node = list->cursor;
    if (!node || node->is_removed) return nullptr;
    list->free_removed();
    node->previous->next = node->next;
    node->next->previous = node->previous;
    node->is_removed = true;
    node->next_removed = std::exchange(list->removed, node);
    --list->count;
    return std::exchange(node->element, nullptr);
}

void* shr_list_replace_current(shr_list* list, void* element) {
    if (!list->cursor || list->cursor->is_removed) return nullptr;
    return std::exchange(list->cursor->element, element);
}

shr_list_cursor shr_list_save_cursor(const shr_list* list) {
    ++list->saved_cursors;
    return {list->cursor};
}

void shr_list_restore_cursor(shr_list* list, shr_list_cursor cursor) {
    list->cursor = static_cast<list_node*>(cursor.node);
    if (list->saved_cursors > 0) --list->saved_cursors;
}

void shr_list_sort(shr_list* list, int (*compare)(const void* a, const void* b)) {
    std::vector<void*> elements;
    const auto go = [&](auto call) {
        for (list_node* node = list->ends.next; node != &list->ends; node = node->next) call(node->element);
    };
    go([&](void* element) { elements.push_back(element); });
    std::stable_sort(elements.begin(), elements.end(),
                     [=](const void* a, const void* b) { return compare(a, b) < 0; });
    go([at = elements.begin()](void*& element) mutable { element = *at++; });
}

void shr_list_for_each(const shr_list* list, bool (*call)(void* element, void* context), void* context) {
    for (const list_node* node = list->ends.next; node != &list->ends;) {
        const list_node* next = node->next;
        if (!call(node->element, context)) return;
        node = next;
    }
}

// Containers of the shared library. They hold pointers or copies of plain records and never own what a
// pointer names. Code of the runtime that needs no such container uses the standard library.
#pragma once

#include <cstddef>
#include <cstdint>

#include "shr/heap.h"

// A null heap stands for the process allocator.

// Doubly linked list with one cursor. First, next and prev move the cursor and give its element, null past
// the end; appending makes the new node current. Nested walks save and restore the cursor, or use each().
struct shr_list;
struct shr_list_cursor {
    void* node;
};
shr_list* shr_list_create(shr_heap* heap, shr_subpool subpool);
// Frees the nodes, not the elements.
void shr_list_destroy(shr_list* list);
bool shr_list_append(shr_list* list, void* element);
void* shr_list_first(shr_list* list);
void* shr_list_next(shr_list* list);
void* shr_list_prev(shr_list* list);
void* shr_list_current(const shr_list* list);
// Unlinks the node at the cursor and gives its element. The next one in order becomes what shr_list_next
// gives.
void* shr_list_remove_current(shr_list* list);
void* shr_list_replace_current(shr_list* list, void* element);
// Each save has one restore. In between even the node that the saved cursor stands on may be removed; then
// the next one in order is what shr_list_next gives.
shr_list_cursor shr_list_save_cursor(const shr_list* list);
void shr_list_restore_cursor(shr_list* list, shr_list_cursor cursor);
std::uint32_t shr_list_count(const shr_list* list);
// Equal elements keep their order.
void shr_list_sort(shr_list* list, int (*compare)(const void* a, const void* b));
// Calls for each element without touching the cursor, until the callback gives false. The callback may remove
// the element that it was called for.
void shr_list_for_each(const shr_list* list, bool (*call)(void* element, void* context), void* context);

// Growable array of plain records, copied in.
struct shr_array {
    shr_heap* heap;
    shr_subpool subpool;
    std::byte* items;
    std::uint32_t count;
    std::uint32_t capacity;
    std::uint32_t element_size;
    std::uint32_t grow_by;  // at least
    bool in_place;          // set by shr_array_init
};
shr_array* shr_array_create(shr_heap* heap, std::uint32_t capacity, std::uint32_t element_size,
                            shr_subpool subpool);
void shr_array_init(shr_array* array, shr_heap* heap, std::uint32_t capacity, std::uint32_t element_size,
                    shr_subpool subpool);
// Gives the copy's address, null when memory runs out. Appending may move the items; the element may be one
// of them.
void* shr_array_append(shr_array* array, const void* element);
// Hands the items to the caller, who frees them in the heap, and leaves the array empty.
void* shr_array_detach(shr_array* array, std::uint32_t* count);
// Frees the items and, when it was created and not initialised in place, the array.
void shr_array_free(shr_array* array);

// Index of an entry of a table, or -1. Its records start with a pointer to their name and are sorted by code
// units.
int shr_bsearch_name(const char16_t* name, const void* table, std::size_t element_size, std::uint32_t count);
// Index of the last entry not above the key, or -1.
int shr_bsearch_floor(const void* key, const void* table, std::size_t element_size, std::uint32_t count,
                      int (*compare)(const void* key, const void* element));

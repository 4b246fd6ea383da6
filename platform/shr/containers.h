// Containers of the shared library. They hold pointers or copies of plain records and never own what a
// pointer names. Code of the runtime that needs no such container uses the standard library.
#pragma once

#include <cstddef>
#include <cstdint>

#include "shr/heap.h"

// A null heap stands for the process allocator.

// Doubly linked list with one cursor. First, next and prev move it and return its element, null past the end;
// appending moves it to the new node. Nested walks save and restore the cursor, or use shr_list_for_each.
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
// Removes the node at the cursor and returns its element. shr_list_next then returns the element behind it.
void* shr_list_remove_current(shr_list* list);
void* shr_list_replace_current(shr_list* list, void* element);
// Each save needs one restore. In between even the node at the saved cursor may be removed; after the restore
// shr_list_next returns the element behind it.
shr_list_cursor shr_list_save_cursor(const shr_list* list);
void shr_list_restore_cursor(shr_list* list, shr_list_cursor cursor);
std::uint32_t shr_list_count(const shr_list* list);
// Equal elements keep their order. The cursor stays at its place, where another element may stand then.
void shr_list_sort(shr_list* list, int (*compare)(const void* a, const void* b));
// Calls the callback for each element without moving the cursor, until it returns false. The callback may
// remove the element that it was called for.
void shr_list_for_each(const shr_list* list, bool (*call)(void* element, void* context), void* context);

// Growable array of plain records, copied in.
struct shr_array {
    shr_heap* heap;
    shr_subpool subpool;
    std::byte* items;
    std::uint32_t count;
    std::uint32_t capacity;
    std::uint32_t element_size;
    std::uint32_t grow_by;  // the least number of elements to grow by
    bool in_place;          // set by shr_array_init
};
shr_array* shr_array_create(shr_heap* heap, std::uint32_t capacity, std::uint32_t element_size,
                            shr_subpool subpool);
void shr_array_init(shr_array* array, shr_heap* heap, std::uint32_t capacity, std::uint32_t element_size,
                    shr_subpool subpool);
// Returns the copy's address, null when memory runs out. The items may move; `element` may be one of them.
void* shr_array_append(shr_array* array, const void* element);
// Hands the items to the caller, who frees them in the heap, and leaves the array empty.
void* shr_array_detach(shr_array* array, std::uint32_t* count);
// Frees the items and, if shr_array_create has made it, the array.
void shr_array_free(shr_array* array);

// Returns the index of the record with this name, or -1. The records of the table start with a pointer to
// their name and are sorted by it, by code units.
int shr_bsearch_name(const char16_t* name, const void* table, std::size_t element_size, std::uint32_t count);
// Returns the index of the last element that is not greater than the key, or -1.
int shr_bsearch_floor(const void* key, const void* table, std::size_t element_size, std::uint32_t count,
                      int (*compare)(const void* key, const void* element));

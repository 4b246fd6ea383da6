// Hash tables: a ring of all entries in the order of insertion, and buckets that chain them in the same
// order. An entry keeps its key's hash, so that growing never asks for keys again and a find seldom compares
// a wrong one.
#include <bit>
#include <cstring>
#include <new>

#include "ring.h"
#include "shr/containers.h"
#include "shr/text.h"

namespace {

struct hash_node : shr::ring_node {
    void* element;
    hash_node* chained;
    std::uint32_t hash;
};

}  // namespace

struct shr_hash {
    shr_heap* heap;
    shr_subpool subpool;
    shr_key_function key;
    const void* owner;
    bool exact;
    std::uint32_t mask = 0;  // buckets less 1, a power of two
    std::uint32_t count = 0;
    hash_node** buckets = nullptr;
    shr::ring nodes;

    std::uint32_t hash_of(const char16_t* text) const {
        std::uint32_t hash = 0;
        for (; *text; ++text)
            hash = (std::rotl(hash, 5) ^ (exact ? *text : shr_fold_case(*text))) * 0x9E3779B1;
        return hash ^ hash >> 15;
    }

    bool same(const char16_t* a, const char16_t* b) const {
        while (*a && (*a == *b || (!exact && shr_fold_case(*a) == shr_fold_case(*b)))) ++a, ++b;
        return *a == *b;
    }

    const char16_t* key_of(const hash_node* node) const {
        const char16_t* text = key(node->element, owner);
        return text ? text : u"";
    }

    hash_node* find_from(hash_node* node, std::uint32_t hash, const char16_t* text) const {
        while (node && !(node->hash == hash && same(key_of(node), text))) node = node->chained;
        return node;
    }

    hash_node* find(const char16_t* text) const {
        if (!text) text = u"";
        std::uint32_t hash = hash_of(text);
        return find_from(buckets[hash & mask], hash, text);
    }

    void chain(hash_node* node) {
        hash_node** end = &buckets[node->hash & mask];
        while (*end) end = &(*end)->chained;
        node->chained = nullptr;
        *end = node;
    }

    bool set_buckets(std::uint32_t wanted) {
        std::size_t bytes = std::size_t{wanted} * sizeof(hash_node*);
        auto* made = static_cast<hash_node**>(shr::take_memory(heap, bytes, subpool));
        if (!made) return false;
        std::memset(made, 0, bytes);
        shr::give_memory(heap, buckets);
        buckets = made;
        mask = wanted - 1;
        for (shr::ring_node* node = nodes.first(); node; node = nodes.after(node))
            chain(static_cast<hash_node*>(node));
        return true;
    }
};

static void* element_of(shr::ring_node* node) {
    return node ? static_cast<hash_node*>(node)->element : nullptr;
}

shr_hash* shr_keytable_create(std::uint32_t buckets, shr_key_function key, const void* owner, bool exact,
                              shr_heap* heap, shr_subpool subpool) {
    void* memory = shr::take_memory(heap, sizeof(shr_hash), subpool);
    if (!memory) return nullptr;
    auto* table = new (memory) shr_hash{heap, subpool, key, owner, exact};
    if (table->set_buckets(std::bit_ceil(std::min(std::max(buckets, 4u), 1u << 20)))) return table;
    shr::give_memory(heap, table);
    return nullptr;
}

shr_hash* shr_hash_create(std::uint32_t buckets, shr_key_function key, shr_heap* heap, shr_subpool subpool) {
    return shr_keytable_create(buckets, key, nullptr, false, heap, subpool);
}

void shr_hash_destroy(shr_hash* table) {
    if (!table) return;
    while (shr::ring_node* node = table->nodes.first()) {
        table->nodes.remove(node);
        shr::give_memory(table->heap, node);
    }
    shr::give_memory(table->heap, table->buckets);
    shr::give_memory(table->heap, table);
}

int shr_hash_add(shr_hash* table, void* element) {
    void* memory = shr::take_memory(table->heap, sizeof(hash_node), table->subpool);
    if (!memory) return 1;
    auto* node = new (memory) hash_node{{}, element, nullptr, 0};
    node->hash = table->hash_of(table->key_of(node));
    // Without memory for more buckets the chains just get longer.
    if (table->count > table->mask && table->mask < 1u << 30) (void)table->set_buckets((table->mask + 1) * 2);
    table->chain(node);
    table->nodes.append(node);
    table->nodes.put(node);
    ++table->count;
    return 0;
}

int shr_hash_insert(shr_hash* table, void* element) {
    hash_node* present = table->find(table->key(element, table->owner));
    if (!present) return shr_hash_add(table, element);
    table->nodes.put(present);
    return 2;
}

void* shr_hash_find(shr_hash* table, const char16_t* key) {
    return element_of(table->nodes.put(table->find(key)));
}

void* shr_keytable_find(const shr_hash* table, const char16_t* key) { return element_of(table->find(key)); }

void* shr_hash_find_next(shr_hash* table) {
    auto* node = static_cast<hash_node*>(table->nodes.current());
    if (!node) return nullptr;
    return element_of(table->nodes.put(table->find_from(node->chained, node->hash, table->key_of(node))));
}

void* shr_hash_remove_current(shr_hash* table) {
    auto* node = static_cast<hash_node*>(table->nodes.current());
    if (!node) return nullptr;
    hash_node** link = &table->buckets[node->hash & table->mask];
    while (*link != node) link = &(*link)->chained;
    *link = node->chained;
    void* element = node->element;
    table->nodes.remove(node);
    --table->count;
    shr::give_memory(table->heap, node);
    return element;
}

void* shr_hash_first(shr_hash* table) { return element_of(table->nodes.put(table->nodes.first())); }
void* shr_hash_next(shr_hash* table) { return element_of(table->nodes.forward()); }
std::uint32_t shr_hash_count(const shr_hash* table) { return table->count; }

void shr_hash_for_each(const shr_hash* table, bool (*call)(void* element, void* context), void* context) {
    for (shr::ring_node* node = table->nodes.first(); node;) {
        shr::ring_node* next = table->nodes.after(node);
        if (!call(element_of(node), context)) return;
        node = next;
    }
}

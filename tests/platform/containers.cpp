/*
 * Exercises the list, the growing array and the binary searches of shr/containers.h. Each fixture
 * test gets a heap of its own, whose count of live blocks shows whether anything was left behind.
 * A list carries one cursor that first, next, prev and removal all move, so the helpers of the
 * List fixture affect each other: what rest() returns depends on where go_to() or remove() has
 * left the cursor.
 */
#include "shr/containers.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace {

// The heap is a member of the base, so it exists before List creates its list on it and is
// destroyed after the members of List are gone.
struct Containers : testing::Test {
    shr_heap* heap = shr_heap_create(0);
    ~Containers() override { shr_heap_destroy(heap); }
};

struct List : Containers {
    shr_list* list = shr_list_create(heap, 0);
    // The list stores addresses of these characters, not copies, so the string must stay unchanged
    // while elements are in use. It also limits fill() to six.
    std::string letters = "abcdef";

    void fill(std::size_t count) {
        for (std::size_t i = 0; i < count; ++i) shr_list_append(list, &letters[i]);
    }
    // Returns what follows the cursor and leaves it past the end, so a second call in a row gives
    // nothing.
    std::string rest() {
        std::string text;
        while (void* element = shr_list_next(list)) text += *static_cast<char*>(element);
        return text;
    }
    std::string all() {
        void* first = shr_list_first(list);
        return first ? *static_cast<char*>(first) + rest() : "";
    }
    // The letter has to be in the list, because the loop has no check for the end.
    void go_to(char letter) {
        for (void* element = shr_list_first(list); *static_cast<char*>(element) != letter;)
            element = shr_list_next(list);
    }
    // Removes these letters, and leaves the cursor at the place of the last one.
    void remove(const char* gone) {
        // Each letter is looked up from the front, so the order of the letters decides where the
        // cursor ends. An empty string leaves the cursor alone.
        for (; *gone; ++gone) {
            go_to(*gone);
            shr_list_remove_current(list);
        }
    }
};

}  // namespace

TEST_F(List, RemovalLeavesTheCursorBetweenTheNeighbours) {
    // From "abcd", removing "c" and then "b" leaves the cursor between a and d: next gives d and
    // prev gives a. Removing "bc" has to end at the same place.
    struct {
        const char *gone, *after, *before;
    } cases[] = {{"a", "bcd", ""}, {"b", "cd", "a"}, {"d", "", "c"},
                 {"bc", "d", "a"}, {"cb", "d", "a"}, {"abcd", "", ""}};
    for (auto& test : cases) {
        fill(4);
        remove(test.gone);
        EXPECT_EQ(shr_list_current(list), nullptr);
        EXPECT_EQ(shr_list_remove_current(list), nullptr);
        EXPECT_EQ(rest(), test.after) << test.gone;
        while (shr_list_first(list)) shr_list_remove_current(list);
        // rest() has taken the cursor to the end, so the way back is tried on a fresh list.
        fill(4);
        remove(test.gone);
        void* before = shr_list_prev(list);
        EXPECT_EQ(before ? std::string(1, *static_cast<char*>(before)) : "", test.before) << test.gone;
        while (shr_list_first(list)) shr_list_remove_current(list);
    }
}

TEST_F(List, AWalkPastAnEndStaysThere) {
    fill(2);
    EXPECT_EQ(all(), "ab");
    EXPECT_EQ(shr_list_next(list), nullptr);
    // The same at the front: once prev has stepped off the first element, next doesn't return to
    // it.
    shr_list_first(list);
    EXPECT_EQ(shr_list_prev(list), nullptr);
    EXPECT_EQ(shr_list_next(list), nullptr);
}

TEST_F(List, ANestedWalkMayRemoveWhatTheOuterStandsOn) {
    struct {
        char stands;
        const char *gone, *rest;
    } cases[] = {{'c', "", "de"},   {'c', "c", "de"},   {'c', "bcd", "e"},
                 {'c', "dcb", "e"}, {'a', "a", "bcde"}, {'e', "ed", ""}};
    for (auto& test : cases) {
        fill(5);
        go_to(test.stands);
        // A saved cursor has to follow removals. With the outer walk on c and "bcd" removed, its
        // next element is e, though c and both neighbours are gone.
        shr_list_cursor outer = shr_list_save_cursor(list);
        remove(test.gone);
        shr_list_cursor inner = shr_list_save_cursor(list);
        all();
        // Cursors are restored in the reverse order of saving, as nested walks end.
        shr_list_restore_cursor(list, inner);
        shr_list_restore_cursor(list, outer);
        EXPECT_EQ(rest(), test.rest) << test.stands << test.gone;
        while (shr_list_first(list)) shr_list_remove_current(list);
    }
    // The one block left is the list itself, so neither elements nor saved cursors remain.
    EXPECT_EQ(shr_heap_stats(heap).live_blocks, 1u);
}

TEST_F(List, SortsAndKeepsEqualsInOrder) {
    std::vector<int> values;
    // The thousands hold the sort key and the rest holds the position. Items 1 and 101 both have
    // key 19 and become 19001 and 19101. The comparison sees only the key, so the values rise
    // strictly only if equals keep their order.
    for (int i = 0; i < 1000; ++i) values.push_back(i * 7919 % 100 * 1000 + i);
    // A loop of its own, since the list keeps addresses and a growing vector would move its
    // values.
    for (int& value : values) shr_list_append(list, &value);
    shr_list_sort(list, [](const void* a, const void* b) {
        return *static_cast<const int*>(a) / 1000 - *static_cast<const int*>(b) / 1000;
    });
    int last = -1, count = 0;
    for (void* each = shr_list_first(list); each; each = shr_list_next(list), ++count) {
        EXPECT_LT(last, *static_cast<int*>(each));
        last = *static_cast<int*>(each);
    }
    EXPECT_EQ(count, 1000);
    // The walk has left the cursor past the end. Appending and stepping back uses the end of the
    // list as the sort has left it.
    shr_list_append(list, &last);
    EXPECT_NE(shr_list_prev(list), nullptr);
}

TEST_F(Containers, AnArrayTakesItsOwnElementsWhileItGrows) {
    for (shr_heap* from : {heap, static_cast<shr_heap*>(nullptr)}) {
        shr_array* array = shr_array_create(from, 0, sizeof(int), 0);
        int seven = 7;
        shr_array_append(array, &seven);
        // The new element lies in the array's own block, which may move when the array grows, so
        // its value must not be read from the old block after that is freed. One append and 10000
        // more give 10001 sevens.
        for (int i = 0; i < 10000; ++i) shr_array_append(array, array->items);
        std::uint32_t count = 0;
        // Detaching hands the items to the caller and leaves the array empty. They must be freed
        // the way they were allocated: through the heap, or with shr_delete when there was none.
        auto* items = static_cast<int*>(shr_array_detach(array, &count));
        EXPECT_EQ(std::vector<int>(items, items + count), std::vector<int>(10001, 7));
        EXPECT_EQ(array->count, 0u);
        from ? shr_heap_free(from, items) : shr_delete(items);
        shr_array_free(array);
    }
}

TEST_F(Containers, EveryFailedAllocationLeavesThemWhole) {
    int entries[40] = {};
    std::uint64_t left = 0;
    // Each round lets a later allocation fail. Once a round ends before its allocation number is
    // reached, something is left of the count, and every allocation has had its turn.
    for (std::uint64_t nth = 1; left == 0; ++nth) {
        shr_fail_allocation(nth);
        shr_list* list = shr_list_create(heap, 0);
        shr_array* array = shr_array_create(heap, 4, sizeof(int*), 0);
        for (int& each : entries) {
            int* element = &each;
            if (list) shr_list_append(list, element);
            if (array) shr_array_append(array, &element);
        }
        left = shr_fail_allocation(0);
        if (list && array) {
            // There are 80 appends in all and at most one allocation fails, so at least 79
            // elements must be there.
            EXPECT_GE(shr_list_count(list) + array->count, 79u);
        }
        // Either pointer is null when its creation was the call that failed.
        shr_list_destroy(list);
        shr_array_free(array);
        ASSERT_EQ(shr_heap_stats(heap).live_blocks, 0u);
    }
}

TEST(Search, FindsNamesAndFloors) {
#pragma pack(push, 4)
    // With packing to 4, a row takes 12 bytes where pointers have 8, so every second name pointer
    // is not aligned to 8. The searches have to step by the size they are given.
    struct row {
        const char16_t* name;
        int number;
    } rows[] = {{u"Alpha", 10}, {u"beta", 20}, {u"beta2", 20}, {u"gamma", 30}};
#pragma pack(pop)
    // Names must be in ascending order, and case counts: "Alpha" is found and "alpha" isn't.
    for (int i = 0; i < 4; ++i) EXPECT_EQ(shr_bsearch_name(rows[i].name, rows, sizeof(row), 4), i);
    for (const char16_t* name : {u"", u"alpha", u"bet", u"beta1", u"zeta"})
        EXPECT_EQ(shr_bsearch_name(name, rows, sizeof(row), 4), -1);
    EXPECT_EQ(shr_bsearch_name(u"beta", rows, sizeof(row), 0), -1);

    auto compare = [](const void* key, const void* element) {
        return *static_cast<const int*>(key) - static_cast<const row*>(element)->number;
    };
    // The floor is the last row whose number doesn't exceed the key. Key 20 gives row 2, the later
    // of two equals, and 9 lies before the first row, which gives -1.
    for (auto [key, place] : {std::pair{9, -1}, {10, 0}, {19, 0}, {20, 2}, {29, 2}, {99, 3}})
        EXPECT_EQ(shr_bsearch_floor(&key, rows, sizeof(row), 4, compare), place) << key;
}

/*
 * Tests a heap with sub-pools by filling blocks with a mark and checking later that the mark is
 * still there. make() allocates and fills, intact() compares, and a block record carries pointer,
 * size and mark between them. Tests on the fixture get a heap of their own, and its destructor
 * also releases what they leave behind. The thread test creates its heap itself, because ownership
 * changes threads there. The statistics reveal what the bytes can't: blocks that were lost or
 * freed by mistake.
 */
#include "shr/heap.h"

#include <gtest/gtest.h>

#include <cstring>
#include <random>
#include <thread>
#include <vector>

#include "shr/lastingblocks.h"

namespace {

struct Heap : testing::Test {
    shr_heap* heap = shr_heap_create(0);
    ~Heap() override { shr_heap_destroy(heap); }
};

struct block {
    unsigned char* bytes;
    std::size_t size;
    unsigned char mark;
};

// Even size 0 must give a pointer that isn't null and is a multiple of 16. The checks are EXPECT
// because ASSERT can't stand in a function that returns a value.
block make(shr_heap* heap, std::size_t size, unsigned char mark, shr_subpool subpool = 0) {
    auto* bytes = static_cast<unsigned char*>(shr_heap_alloc(heap, size, subpool));
    EXPECT_TRUE(bytes);
    EXPECT_EQ(reinterpret_cast<std::uintptr_t>(bytes) % 16, 0u);
    std::memset(bytes, mark, size);
    return {bytes, size, mark};
}

bool intact(const block& block) {
    for (std::size_t i = 0; i < block.size; ++i)
        if (block.bytes[i] != block.mark) return false;
    return true;
}

// Returns mostly small sizes, but some that are larger than a chunk.
std::size_t random_size(std::mt19937& random) {
    // The shift is at most 11 in 15 of 16 cases, for sizes below 2048, and otherwise at most 21,
    // for sizes below 2 MiB. A shift of 0 makes the limit 1 and the size 0, so empty blocks occur
    // too.
    std::size_t limit = std::size_t{1} << random() % (random() % 16 ? 12 : 22);
    return random() % limit;
}

}  // namespace

TEST_F(Heap, BlocksNeverOverlapWhateverTheirSizeAndOrder) {
    std::mt19937 random(1);
    shr_subpool pools[] = {0, shr_subpool_create(heap), shr_subpool_create(heap)};
    std::vector<block> blocks;
    for (int step = 0; step < 20000; ++step) {
        std::size_t at = blocks.empty() ? 0 : random() % blocks.size();
        // Above 300 blocks a step always frees, so there are never more than 301. Below that about
        // a third of the steps free, a sixth resize and half allocate.
        if (blocks.size() > 300 || (random() % 3 == 0 && !blocks.empty())) {
            ASSERT_TRUE(intact(blocks[at]));
            shr_heap_free(heap, blocks[at].bytes);
            blocks[at] = blocks.back();
            blocks.pop_back();
        } else if (random() % 4 == 0 && !blocks.empty()) {
            block& moved = blocks[at];
            std::size_t size = random_size(random);
            moved.bytes = static_cast<unsigned char*>(shr_heap_realloc(heap, moved.bytes, size, 0));
            ASSERT_TRUE(moved.bytes);
            // Only the part that both sizes share must survive: from 100 to 40 bytes and from 40
            // to 100 it is 40. Then the new size is filled for the next check.
            moved.size = std::min(moved.size, size);
            ASSERT_TRUE(intact(moved));
            std::memset(moved.bytes, moved.mark, moved.size = size);
        } else {
            blocks.push_back(
                make(heap, random_size(random), static_cast<unsigned char>(step), pools[random() % 3]));
        }
    }
    EXPECT_EQ(shr_heap_stats(heap).live_blocks, blocks.size());
    for (block& each : blocks) {
        EXPECT_TRUE(intact(each));
        shr_heap_free(heap, each.bytes);
    }
    EXPECT_EQ(shr_heap_stats(heap).live_blocks, 0u);
    EXPECT_EQ(shr_heap_stats(heap).live_bytes, 0u);
}

TEST_F(Heap, FreeingASubPoolLeavesTheOthersAlone) {
    shr_subpool kept = shr_subpool_create(heap), dropped = shr_subpool_create(heap);
    std::vector<block> blocks;
    for (std::size_t size : {0, 16, 100, 5000, 300000, 3000000}) {
        blocks.push_back(make(heap, size, 1, kept));
        blocks.push_back(make(heap, size, 2));
        make(heap, size, 3, dropped);
    }
    EXPECT_EQ(shr_subpool_stats(heap, dropped).live_blocks, 6u);
    shr_subpool_free(heap, dropped);
    // These blocks may reuse the memory just given back. If some of it still belonged to a kept
    // block, the mark 4 would overwrite it.
    for (int i = 0; i < 1000; ++i) make(heap, 100, 4, kept);
    for (const block& each : blocks) EXPECT_TRUE(intact(each));
    EXPECT_EQ(shr_heap_stats(heap).live_blocks, 1012u);
}

TEST_F(Heap, LastingBlocksOutliveTheirUsers) {
    shr_subpool lasting = shr_subpool_create_lasting(heap);
    block shared = make(heap, 20, 1, lasting);
    for (int i = 0; i < 3; ++i) shr_heap_free(heap, shared.bytes);
    block next = make(heap, 20, 2, lasting);
    // Shrinking could be done in place, but others may still read a lasting block, so the result
    // must be a copy. The copy is an ordinary block and is really freed below, which leaves two.
    auto* moved = static_cast<unsigned char*>(shr_heap_realloc(heap, shared.bytes, 10, 0));
    ASSERT_NE(moved, shared.bytes);
    std::memset(moved, 3, 10);
    EXPECT_TRUE(intact(shared) && intact(next));
    shr_heap_free(heap, moved);
    EXPECT_EQ(shr_heap_stats(heap).live_blocks, 2u);
}

TEST_F(Heap, LastingMeasuredBlocksHaveNoRoom) {
    shr_subpool lasting = shr_subpool_create_lasting(heap);
    for (std::size_t size : {20, 300'000}) {
        auto* block = static_cast<char*>(shr_heap_alloc_measured(heap, size, lasting));
        std::memset(block, 1, size);
        *shr_heap_measure(block).number = 7;
        // Size 0 says that there is no spare room to use, although the block holds its bytes.
        // Measured blocks outside lasting pools report at least the size asked for.
        EXPECT_EQ(shr_heap_measure(block).size, 0u);
        auto* moved = static_cast<char*>(shr_heap_realloc(heap, block, size, 0));
        ASSERT_NE(moved, block);
        EXPECT_EQ(moved[size - 1], 1);
        EXPECT_EQ(*shr_heap_measure(block).number, 7u);
        shr_heap_free(heap, moved);
    }
}

TEST_F(Heap, ASelectorKnowsItsHeap) {
    shr_heap* other = shr_heap_create(0);
    shr_subpool pool = shr_subpool_create(other);
    // The sub-pool decides where the block goes, not the heap beside it. Resizing through the
    // wrong heap leaves it in its pool too, so destroying the other heap releases it.
    block foreign = make(heap, 40, 1, pool);
    EXPECT_EQ(shr_heap_stats(heap).live_blocks, 0u);
    foreign.bytes = static_cast<unsigned char*>(shr_heap_realloc(heap, foreign.bytes, 4000, 0));
    EXPECT_EQ(shr_subpool_stats(other, pool).live_blocks, 1u);
    shr_heap_destroy(other);
}

TEST_F(Heap, ABlockThatGrowsBitByBitMovesSeldom) {
#if OV_HEAP_CHECKED
    GTEST_SKIP() << "every block moves here";
#endif
    void* text = nullptr;
    int moves = 0;
    // Steps of 1 byte up to 1000 and of about a thousandth beyond make over ten thousand calls.
    // The first one counts as a move, because text is null before it.
    for (std::size_t size = 1; size < 30000000; size += 1 + size / 1000) {
        void* grown = shr_heap_realloc(heap, text, size, 0);
        ASSERT_TRUE(grown);
        moves += grown != text;
        text = grown;
    }
    EXPECT_LT(moves, 70);
}

TEST_F(Heap, RefusesAbsurdSizesAndKeepsTheBlock) {
    block kept = make(heap, 100, 7);
    // The two largest would wrap round if a header were added unchecked: SIZE_MAX - 100 + 128 is
    // 27. A refused realloc must leave the old block valid, as in C.
    for (std::size_t size : {SIZE_MAX, SIZE_MAX - 100, SIZE_MAX / 2, std::size_t{1} << 47}) {
        EXPECT_FALSE(shr_heap_alloc(heap, size, 0));
        EXPECT_FALSE(shr_heap_realloc(heap, kept.bytes, size, 0));
    }
    EXPECT_TRUE(intact(kept));
}

TEST_F(Heap, FailsTheAllocationThatATestNames) {
    shr_heap_free(heap, shr_heap_alloc(heap, 10, 0));
    // Counts across heap blocks, shr_new() and shr_heap_strdup(): two succeed, the third fails,
    // the fourth works again. The return value is what was left of the previous count, so 0 after
    // the failure and 5 when nothing was allocated since.
    shr_fail_allocation(3);
    EXPECT_TRUE(shr_heap_alloc(heap, 10, 0));
    void* block = shr_new(10);
    EXPECT_TRUE(block);
    EXPECT_FALSE(shr_heap_strdup(heap, u"text", 0));
    EXPECT_TRUE(shr_heap_strdup(heap, u"text", 0));
    EXPECT_EQ(shr_fail_allocation(5), 0u);
    shr_delete(block);
    EXPECT_EQ(shr_fail_allocation(0), 5u);
}

TEST(HeapThreads, OthersAllocateAndFreeBesideTheOwner) {
    shr_heap* heap = shr_heap_create(0);
    shr_subpool pool = shr_subpool_create(heap);
    constexpr int threads = 4, rounds = 5000;
    // Each slot passes blocks from the owner to one thread. Whoever exchanges a pointer out of it
    // must free that block, so none is freed twice or lost.
    std::atomic<block*> handed[threads] = {};
    std::atomic<int> damaged{0};
    std::vector<std::thread> others;
    for (auto& slot : handed) {
        others.emplace_back([&, heap, pool] {
            std::mt19937 random(static_cast<unsigned>(&slot - handed));
            for (int round = 0; round < rounds; ++round) {
                block mine = make(heap, random() % 2000, 1, round % 2 ? pool : 0);
                // Acquire pairs with the release in the owner's exchange; without it the pointer
                // could be seen before the bytes behind it.
                block* got = slot.exchange(nullptr, std::memory_order_acquire);
                if (got) {
                    damaged += !intact(*got);
                    shr_heap_free(heap, got->bytes);
                    shr_heap_free(heap, got);
                }
                damaged += !intact(mine);
                shr_heap_free(heap, mine.bytes);
            }
        });
    }
    for (int round = 0; round < rounds * threads; ++round) {
        auto* given = static_cast<block*>(shr_heap_alloc(heap, sizeof(block), 0));
        *given = make(heap, static_cast<std::size_t>(round) % 700, 2, pool);
        block* back = handed[round % threads].exchange(given, std::memory_order_acq_rel);
        if (back) {
            shr_heap_free(heap, back->bytes);
            shr_heap_free(heap, back);
        }
    }
    for (std::thread& other : others) other.join();
    for (auto& slot : handed) {
        if (block* left = slot) {
            shr_heap_free(heap, left->bytes);
            shr_heap_free(heap, left);
        }
    }
    EXPECT_EQ(damaged, 0);
    EXPECT_EQ(shr_heap_stats(heap).live_blocks, 0u);

    std::thread([&] {
        shr_heap_adopt(heap);
        shr_heap_free(heap, make(heap, 100, 1, pool).bytes);
        EXPECT_EQ(shr_heap_stats(heap).live_blocks, 0u);
    }).join();
    shr_heap_destroy(heap);
}

TEST_F(Heap, MeasuredBlocksCarryANumber) {
    for (std::size_t size : {1, 60, 1000, 40'000, 300'000, 3'000'000}) {
        // Later rounds may get the memory of the round before, where the number was 7, so a new
        // block must reset it.
        for (int round = 0; round < 3; ++round) {
            auto* block = static_cast<char*>(shr_heap_alloc_measured(heap, size, 0));
            shr_block_measure measure = shr_heap_measure(block);
            ASSERT_TRUE(measure.number);
            EXPECT_EQ(*measure.number, 0u);
            EXPECT_GE(measure.size, size);
            *measure.number = 7;
            std::memset(block, 1, measure.size);
            EXPECT_EQ(*shr_heap_measure(block).number, 7u);
            void* plain = shr_heap_realloc(heap, block, size, 0);
            EXPECT_FALSE(shr_heap_measure(plain).number);
            EXPECT_EQ(static_cast<char*>(plain)[size - 1], 1);
            shr_heap_free(heap, plain);
        }
    }
    EXPECT_EQ(shr_heap_stats(heap).live_blocks, 0u);
    EXPECT_EQ(shr_heap_stats(heap).live_bytes, 0u);
}

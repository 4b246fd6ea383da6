// The right results of random programs are unknown, but the exact loop (engine/loop.h) and translated code
// must give the same ones, and memory must not grow from run to run. OV_RANDOM_SCRIPTS=COUNT[,FIRST] tries
// COUNT programs from number FIRST on; the source of the last one stays in the file that OV_RANDOM_SOURCE
// names.
#include "../../runtime/engine/translation/translations.h"
#include "objmgr/lifetimes.h"
#include "randomprograms.h"
#include "script.h"

namespace {

struct outcome {
    std::string log;
    bool is_steady;  // the last run has left no more memory in use than the one before

    bool operator==(const outcome&) const = default;
};

// Runs the program several times, since translated steps are linked to each other only in the second run.
outcome run(const script_program& program, const engine::translation_options& options, bool may_end_rings) {
    outcome made{};
    std::size_t before = 0, left = 0;
    script_run running(program);
    if (!running) return made;
    COB_THIS* session = running.session();
    engine::options_of(session) = options;
    // A single run may leave a text more or less in memory. A leak grows with each run.
    constexpr int compared = 3, most = 6;
    for (int i = 0; i < compared || (i < most && left > before); ++i) {
        if (may_end_rings) session->lifetimes->crowd = 0;
        const std::string log = running.call("run");
        if (i < compared) made.log += log;
        EXPECT_EQ(session->expr_stack_top, session->expr_stack_base);
        ob_run_garbage_collection(session, 1);
        before = std::exchange(left, shr_subpool_stats(session->heap, session->value_subpool).live_blocks);
    }
    made.is_steady = left <= before;
    return made;
}

void compare(random_programs::program (*make)(unsigned seed)) {
    unsigned count = 30, first = 0;
    if (const char* wanted = std::getenv("OV_RANDOM_SCRIPTS")) std::sscanf(wanted, "%u,%u", &count, &first);
    for (unsigned seed = first; seed < first + count && !testing::Test::HasFailure(); ++seed) {
        SCOPED_TRACE("program " + std::to_string(seed));
        temporary_folder folder;
        const auto [source, may_end_rings] = make(seed);
        write_file(folder.path() / "random.sru", source);
        if (const char* kept = std::getenv("OV_RANDOM_SOURCE")) write_file(kept, source);
        script_program program(folder.path() / "random.sru");
        ASSERT_TRUE(program);
        const outcome exact = run(program, {.only_exact = true}, may_end_rings);
        EXPECT_TRUE(exact.is_steady);
        // Without machine code, and with machine code for all that has run once or a few times.
        for (std::uint32_t rounds : {engine::translation_options::never, 1 + seed % 3}) {
            SCOPED_TRACE("rounds " + std::to_string(rounds));
            const outcome translated = run(program, {.rounds = rounds}, may_end_rings);
            EXPECT_EQ(translated.log, exact.log);
            EXPECT_TRUE(translated.is_steady);
            for (std::int32_t opcode = 0; translated != exact && opcode < opcode_count; ++opcode)
                if (run(program, {.by_handler = opcode, .rounds = rounds}, may_end_rings) == exact)
                    std::cout << "right with the handler of " << opcode << "\n";
        }
    }
}

TEST(RandomScripts, RunAlikeInBothLoops) { compare(random_programs::make_program); }
TEST(RandomScripts, CountMoneyAlike) { compare(random_programs::make_sums); }
TEST(RandomScripts, ComputeNumbersAlike) { compare(random_programs::make_numbers); }

}  // namespace

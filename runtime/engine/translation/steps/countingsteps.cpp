// Counting loops.
#include "numberoperands.h"

namespace engine {

namespace {

// The end of a counting loop is an addition, and a test behind it that jumps back. One step does both for the
// rounds that go on, and leaves the last one to the test itself.
//
// A short loop would spend most of its time waiting for the distance of the jump, so there is a step for each
// small number of instructions that are repeated; 0 stands for all others.
enum class direction { up, down };

template <direction way, operand_form step_form, operand_form end_form, null_form null>
struct counting {
    using operation = std::conditional_t<way == direction::down, subtraction, addition>;
    using goes_on = std::conditional_t<way == direction::down, greater_or_equal, less_or_equal>;

    template <std::size_t length>
    static position run(COB_THIS* session, const rt_instruction* ip, frame* at) {
        expr_stack_slot& counter = slot(at, ip->a);
        std::int32_t by = right_operand<type_long, step_form>(ip, at);
        std::int32_t next = operation::of(number_in<type_long>(counter), by).value;
        put_bare<type_long>(counter, next);
        const rt_instruction* test = ip + 1;
        if (!goes_on::of(next, right_operand<type_long, end_form>(test, at)) ||
            (null == nullable && is_null(slot(at, test->b)))) [[unlikely]]
            NEXT(test, at);
        NEXT(length ? ip - length : jump_target(test), at);
    }

    static constexpr step* by_length[] = {run<0>, run<1>, run<2>, run<3>, run<4>, run<5>, run<6>, run<7>};

    static step* adds() {
        return find_operation(way == direction::down ? op_sub_long : op_add_long)->run[step_form][plain];
    }
    static bool join(rt_instruction& last) {
        step* const end_test =
            find_comparison(way == direction::down ? op_ge_long : op_le_long)->jump[end_form][null][true];
        const rt_instruction* test = &last + 1;
        if (last.run != adds() || test->run != end_test) return false;
        if (last.c != last.a || test->a != last.a) return false;
        auto length = static_cast<std::size_t>(&last - jump_target(test));
        last.run = by_length[length < std::size(by_length) ? length : 0];
        return true;
    }
};

struct counting_kind {
    std::span<step* const> by_length;
    step* (*adds)();
    bool (*join)(rt_instruction& last);
};
template <direction way, operand_form step_form, operand_form end_form, null_form null>
constexpr counting_kind kind_of = {counting<way, step_form, end_form, null>::by_length,
                                   counting<way, step_form, end_form, null>::adds,
                                   counting<way, step_form, end_form, null>::join};
using enum direction;
constexpr counting_kind kinds[] = {kind_of<up, from_instruction, from_instruction, plain>,
                                   kind_of<up, from_instruction, from_slot, plain>,
                                   kind_of<up, from_instruction, from_slot, nullable>,
                                   kind_of<up, from_slot, from_slot, plain>,
                                   kind_of<up, from_slot, from_slot, nullable>,
                                   kind_of<down, from_instruction, from_instruction, plain>};

}  // namespace

void join_counting(rt_instruction& last) {
    for (const counting_kind& kind : kinds)
        if (kind.join(last)) return;
}

step* addition_in(step* joined) {
    for (const counting_kind& kind : kinds)
        if (std::ranges::find(kind.by_length, joined) != kind.by_length.end()) return kind.adds();
    return nullptr;
}

}  // namespace engine

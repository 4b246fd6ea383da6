/*
 * Follows a routine's p-code along its possible paths without running it, and records how deep the
 * stack is before each instruction it reaches. A first pass from front to back marks where
 * instructions begin. A second takes places from a worklist, checks what the instruction there
 * refers to, and hands the resulting depth to the places that can come next. The second pass
 * relies on the first, which has made sure that opcodes are in the table and have all their words.
 * The first check that fails ends the work and leaves `is_sound` false.
 */
#include "verify.h"

#include "../opcodes.h"
#include "shr/datetime.h"
#include "shr/decimal.h"
#include "sql/sqlrecord.h"

namespace engine {

namespace {

// Code has at most 0x7FFF words, so the byte offset of a jump fits in 16 bits even when it leads
// to the end, 0xFFFE at most. The limit for the stack keeps every depth apart from `unreachable`,
// which is 0xFFFF.
constexpr std::uint32_t longest_code = 0x10000 / 2, deepest_stack = 0x7FFF;

// The size of the constant that an instruction reads; 0 for a text.
std::uint32_t constant_size(std::uint16_t opcode) {
    switch (opcode) {
        case op_push_const_string: return 0;
        case op_push_const_double:
        case op_push_const_longlong: return sizeof(double);
        case op_push_const_dec: return sizeof(shr_dec);
        case op_push_const_date:
        case op_push_const_time: return sizeof(shr_datetime);
        case op_free_inv_meth_args: return sizeof(std::uint16_t);
        case op_create: return 4;
        case op_push_const_ref:
        case op_create_ext_obj: return 6;
        default: return 8;
    }
}

// Whether the record of an SQL statement has all that the statement reads, for as many operands as it takes.
bool is_sql_record(const ob_conpool& pool, const std::uint16_t* ip) {
    std::optional<sql::record> found = sql::find_record(pool, ip[1] | std::uint32_t{ip[2]} << 16);
    if (!found) return false;
    switch (*ip) {
        case op_dbinsert:
        case op_dbupdate:
        case op_dbdelete:
        case op_dbupdatewithcurs:
        case op_dbdeletewithcurs: return found->inputs == ip[3] && sql::has_text(pool, *found, ip[3]);
        // Asks for one more than the inputs: 3 for a statement that takes 2.
        case op_dbupdateblob: return found->inputs == ip[3] && sql::has_text(pool, *found, ip[3] + 1);
        case op_dbfetch: return sql::has_into_flags(pool, *found, ip[3]);
        case op_dbselect:
        case op_dbselectblob: {
            // Two records take part: the one that the instruction names holds the into flags, and
            // its `statement` leads to the one with the inputs and the text.
            std::optional<sql::record> query = sql::find_record(pool, found->statement);
            return query && query->inputs == ip[3] && sql::has_text(pool, *query, ip[3]) && ip[4] &&
                   sql::has_into_flags(pool, *found, ip[4]);
        }
        default: return true;
    }
}

class inspection {
  public:
    inspection(const ob_pcode_blk& code, const code_scope& scope)
        : words_(code.code), count_(code.code_bytes / 2), scope_(scope) {
        // Code refused here keeps empty vectors and an unsound shape. Code of no words passes,
        // even with a null pointer, because both passes then see nothing but its end.
        if (code.code_bytes % 2 || count_ >= longest_code || (count_ && !words_)) return;
        shape_.depth.assign(count_ + 1, code_shape::unreachable);
        shape_.is_target.assign(count_ + 1, false);
        shape_.is_sound = has_whole_instructions() && follow();
    }
    code_shape take() { return std::move(shape_); }

  private:
    bool has_whole_instructions() {
        starts_.assign(count_ + 1, false);
        // The opcode is compared with the table's size before the table is read for it. With 5
        // words in all, an instruction at word 3 may have one more word; with two, 2 >= 5 - 3
        // refuses it.
        for (std::uint32_t at = 0; at < count_; at += 1 + opcode_table[words_[at]].words) {
            if (words_[at] >= opcode_count || opcode_table[words_[at]].words >= count_ - at) return false;
            starts_[at] = true;
        }
        // The end counts as a start, so that code may jump there or run off its last instruction.
        return starts_[count_] = true;
    }

    bool follow() {
        entry_depth_.assign(count_ + 1, code_shape::unreachable);
        bool sound = reach(0, 0, code_shape::unreachable);
        // A place is put on the list only when it is reached for the first time, so loops in the
        // code can't keep this going.
        while (sound && !waiting_.empty()) {
            std::uint32_t at = waiting_.back();
            waiting_.pop_back();
            sound = at == count_ || follow_instruction(at);
        }
        return sound;
    }

    // Notes that the instruction is reached with `depth` operands, in a finally block that began with `entry`
    // ones. Returns false if no instruction begins there, or if another way to it has other numbers.
    bool reach(std::uint32_t at, std::uint32_t depth, std::uint16_t entry) {
        if (at > count_ || !starts_[at]) return false;
        if (shape_.depth[at] != code_shape::unreachable)
            return shape_.depth[at] == depth && entry_depth_[at] == entry;
        // Nothing is lost in the cast, since follow_instruction() lets no depth above 0x7FFF
        // through.
        shape_.depth[at] = static_cast<std::uint16_t>(depth);
        entry_depth_[at] = entry;
        waiting_.push_back(at);
        return true;
    }
    bool jump_to(std::uint16_t place, std::uint32_t depth, std::uint16_t entry) {
        // Jumps are given in bytes: 6 leads to word 3, and an odd number to no word at all.
        if (place % 2 || place / 2u > count_) return false;
        shape_.is_target[place / 2] = true;
        return reach(place / 2, depth, entry);
    }

    bool follow_instruction(std::uint32_t at) {
        const std::uint16_t* ip = words_ + at;
        std::uint32_t depth = shape_.depth[at];
        std::int32_t effect = real_effect(ip);
        // This must come before the sum below, which is unsigned and would wrap if more operands
        // were taken than are there.
        if (operands_taken(ip) > depth || !refers_well(ip, depth)) return false;
        std::uint32_t after = depth + effect;
        if (after > deepest_stack) return false;
        shape_.deepest = std::max({shape_.deepest, depth, after});
        std::uint16_t entry = entry_depth_[at];
        // A finally block remembers the depth it was entered with. The instruction behind the
        // gosub is followed with the same depth, which holds only because the block must return
        // with as many operands as it began with.
        std::uint16_t target_entry = *ip == op_gosub ? static_cast<std::uint16_t>(after) : entry;
        for (std::uint32_t i = 1; i <= opcode_table[*ip].words; ++i)
            if (opcode_details[*ip].operands[i - 1] == 'j' && !jump_to(ip[i], after, target_entry))
                return false;
        if (*ip == op_return_sub) return entry == code_shape::unreachable || entry == depth;
        bool ends = *ip == op_return || *ip == op_jump;
        return ends || reach(at + 1 + opcode_table[*ip].words, after, entry);
    }

    bool refers_well(const std::uint16_t* ip, std::uint32_t depth) const {
        const char* kinds = opcode_details[*ip].operands;
        for (std::uint32_t i = 1; *kinds; ++i, ++kinds) {
            // `kinds` has one letter for each word. A reference to a constant or a record fills
            // two words, so those cases step over the second one themselves.
            switch (*kinds) {
                case 'v':
                    if (ip[i] >= scope_.variables) return false;
                    break;
                case 's':
                    if (ip[i] >= scope_.shared_variables) return false;
                    break;
                case 'g':
                    if (ip[i] >= scope_.group->symbols->count) return false;
                    break;
                // The word is itself a number of operands; it must be at least 1 and no more than
                // the stack holds.
                case 'd':
                    if (!ip[i] || ip[i] > depth) return false;
                    break;
                case 'c':
                    if (!finds_constant(*ip, ip[i] | std::uint32_t{ip[i + 1]} << 16)) return false;
                    ++i, ++kinds;
                    break;
                case 'r':
                    if (!scope_.group->pool || !is_sql_record(*scope_.group->pool, ip)) return false;
                    ++i, ++kinds;
                    break;
                default: break;
            }
        }
        return true;
    }

    bool finds_constant(std::uint16_t opcode, std::uint32_t reference) const {
        if (opcode == op_free_inv_meth_args && reference == no_offset) return true;
        // One bit of the reference chooses the pool. Outside a routine only constants of the group
        // can be found, as the other pool is null.
        const ob_conpool* pool = reference & group_pool_reference ? scope_.group->pool : scope_.routine_pool;
        std::uint32_t size = constant_size(opcode);
        return pool && (size ? pool->holds(reference, size) : pool->holds_text(reference));
    }

    const std::uint16_t* words_;
    std::uint32_t count_;
    const code_scope& scope_;
    code_shape shape_;
    std::vector<bool> starts_;
    std::vector<std::uint16_t> entry_depth_;
    std::vector<std::uint32_t> waiting_;
};

}  // namespace

// The inspection and the translator both count with this, so that their depths agree.
std::int32_t real_effect(const std::uint16_t* ip) {
    switch (*ip) {
        case op_dbselectclob:
        case op_dbupdateclob:
        case op_div_int:
        case op_div_uint:
        case op_div_byte:
        case op_div_long:
        case op_div_ulong:
        case op_div_longlong: return 0;
        default: return stack_effect(ip);
    }
}

// Look at `is_sound` before the rest: after a failed check the depths cover only part of the code,
// or the vectors are empty.
code_shape inspect(const ob_pcode_blk& code, const code_scope& scope) {
    return inspection(code, scope).take();
}

}  // namespace engine

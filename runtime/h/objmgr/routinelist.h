// The routines of a class: local variables, constants and p-code of each. Shared by all sessions and
// read-only while programs run; each call has its own values of the local variables (calls.h).
#pragma once

#include "objmgr/namedtable.h"

// Where the code of a source line begins. A table has the lines in the order of their code.
struct ob_pcode_line {
    std::uint16_t line;
    std::uint16_t offset;  // of its first instruction, in bytes
};

struct ob_pcode_blk {
    std::uint16_t stack_depth;  // that the code needs
    std::uint16_t* code;
    ob_pcode_line* table;
    std::uint32_t code_growth;
    std::uint32_t table_growth;
    std::uint32_t code_bytes;
    std::uint32_t table_count;
    void* buffers[2];
    void* translation;  // the engine's translation of the code, which the engine owns
};

struct ob_routine_header {
    std::uint16_t state;  // 1: has a body
    std::uint16_t key;    // index of the prototype it implements
};
static_assert(sizeof(ob_routine_header) == 4);

struct ob_routine {
    ob_routine_header* header;
    char16_t* source;
    std::uint32_t source_length;  // with the terminator; 0 none
    ob_pcode_blk* pcode;
    ob_looksym locals;
    ob_conpool* pool;
};

// The routines and their headers may move when one is added.
struct ob_routlist {
    ob_routine* routines;
    ob_routine_header* headers;
    std::uint32_t capacity;
    std::uint32_t grow_by;
    std::uint32_t count;
};

// The bit that marks a routine id as inherited; the rest is an index.
inline constexpr std::uint16_t inherited_routine = 0x8000;

ob_routlist* ob_init_routlist(COB_THIS* session, std::uint32_t grow_by, shr_subpool subpool);
// Index of the first of the new entries, 65535 when there is no room.
std::uint32_t ob_reserve_routines(COB_THIS* session, ob_routlist* list, std::uint32_t count,
                                  shr_subpool subpool);
// The routine's id, 65535 when there is no room.
std::uint16_t ob_add_routine(COB_THIS* session, ob_routlist* list, std::uint32_t flag, std::uint16_t key,
                             shr_subpool subpool);
// 0 when there is no such entry or no room.
ob_flag ob_reuse_routine(COB_THIS* session, ob_routlist* list, std::uint16_t id, std::uint16_t key,
                         shr_subpool subpool, std::uint32_t with_code);
void ob_del_routine(COB_THIS* session, ob_routine* routine);
void ob_del_routlist(COB_THIS* session, ob_routlist* list);
ob_index ob_search_routlist(COB_THIS* session, const ob_routlist* list, std::uint16_t key);
std::uint32_t ob_routlist_write(COB_THIS* session, ob_routlist* list);
// Null when the section is damaged or memory runs out.
ob_routlist* ob_routlist_read(COB_THIS* session, std::uint32_t grow_by, shr_subpool subpool);
ob_flag ob_routlist_strip_pcode(COB_THIS* session, ob_routlist* list);
OV_EXPORT ob_flag ob_strip_group_pcode(COB_THIS* session, ob_group* group);

OV_EXPORT ob_pcode_blk* ob_init_pcode_blk(COB_THIS* session, std::uint32_t code_growth,
                                          std::uint32_t table_growth, shr_subpool subpool);
OV_EXPORT void ob_del_pcode_blk(COB_THIS* session, ob_pcode_blk* block);
std::uint32_t ob_pcode_write(COB_THIS* session, ob_pcode_blk* block);
ob_pcode_blk* ob_pcode_read(COB_THIS* session, std::uint32_t code_growth, std::uint32_t table_growth,
                            shr_subpool subpool);
ob_flag ob_pcode_blk_empty(COB_THIS* session, ob_pcode_blk* block);

// The code of the running routine.
OV_EXPORT ob_pcode_blk* ob_get_curr_routine_frame(COB_THIS* session);

namespace objmgr {

// Whether the initial values of all local variables find their constants. Ask once after reading.
bool constants_fit(const ob_routlist& list, const ob_conpool* group_pool);

}  // namespace objmgr

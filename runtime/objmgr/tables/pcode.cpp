#include "objmgr/routinelist.h"

#include "create.h"
#include "objmgr/tracecategories.h"
#include "section.h"

namespace {

struct stored_header {
    std::uint16_t code_bytes;
    std::uint16_t table_count;
    std::uint16_t stack_depth;
};
static_assert(sizeof(stored_header) == 6);

ob_pcode_blk* new_block(COB_THIS* session, std::uint32_t code_growth, std::uint32_t table_growth,
                        shr_subpool subpool) {
    auto* block = objmgr::create<ob_pcode_blk>(session, subpool);
    if (!block) return nullptr;
    block->code_growth = code_growth;
    block->table_growth = table_growth;
    return block;
}

bool read_code(COB_THIS* session, ob_pcode_blk* block, const stored_header& header, shr_subpool subpool) {
    if (header.code_bytes == 0) return true;
    if (header.code_bytes % sizeof(std::uint16_t) != 0) return false;
    objmgr::entry_reader reader(session);
    objmgr::count_section(session, io_pcode, header.code_bytes);
    block->code = reader.copy<std::uint16_t>(header.code_bytes / sizeof(std::uint16_t), subpool);
    if (!block->code) return false;
    block->code_bytes = header.code_bytes;
    if (header.table_count == 0) return true;
    objmgr::count_section(session, io_pcode, header.table_count * sizeof(ob_pcode_line));
    block->table = reader.copy<ob_pcode_line>(header.table_count, subpool);
    block->table_count = header.table_count;
    return block->table != nullptr;
}

}  // namespace

ob_pcode_blk* ob_init_pcode_blk(COB_THIS* session, std::uint32_t code_growth, std::uint32_t table_growth,
                                shr_subpool subpool) {
    shr::trace_scope trace(session->trace, trace::general, "ob_init_pcode_blk");
    return new_block(session, code_growth, table_growth, subpool);
}

void ob_del_pcode_blk(COB_THIS* session, ob_pcode_blk* block) {
    shr::trace_scope trace(session->trace, trace::general, "ob_del_pcode_blk");
    if (!block) return;
    ob_pcode_blk_empty(session, block);
    shr_heap_free(session->heap, block);
}

std::uint32_t ob_pcode_write(COB_THIS* session, ob_pcode_blk* block) {
    shr::trace_scope trace(session->trace, trace::io, "ob_pcode_write");
    std::uint32_t lines = block->code_bytes ? block->table_count : 0;
    if (block->code_bytes > 0xFFFF || lines > 0xFFFF) return objmgr::refuse_write(session);
    stored_header header{static_cast<std::uint16_t>(block->code_bytes), static_cast<std::uint16_t>(lines),
                         block->stack_depth};
    std::uint32_t failure = objmgr::write_record(session, header);
    if (!failure) failure = objmgr::write_records(session, block->code, block->code_bytes / 2);
    return failure ? failure : objmgr::write_records(session, block->table, lines);
}

ob_pcode_blk* ob_pcode_read(COB_THIS* session, std::uint32_t code_growth, std::uint32_t table_growth,
                            shr_subpool subpool) {
    shr::trace_scope trace(session->trace, trace::io, "ob_pcode_read");
    stored_header header;
    objmgr::count_section(session, io_pcode, sizeof header);
    if (!objmgr::entry_reader(session).read(header)) return nullptr;
    ob_pcode_blk* block = new_block(session, code_growth, table_growth, subpool);
    if (!block) return nullptr;
    block->stack_depth = header.stack_depth;
    if (read_code(session, block, header, subpool)) return block;
    ob_del_pcode_blk(session, block);
    return nullptr;
}

ob_flag ob_pcode_blk_empty(COB_THIS* session, ob_pcode_blk* block) {
    shr::trace_scope trace(session->trace, trace::general, "ob_pcode_blk_empty");
    for (void* owned : {static_cast<void*>(block->code), static_cast<void*>(block->table), block->buffers[0],
                        block->buffers[1]})
        if (owned) shr_heap_free(session->heap, owned);
    std::uint32_t code_growth = block->code_growth, table_growth = block->table_growth;
    *block = {};
    block->code_growth = code_growth;
    block->table_growth = table_growth;
    return 1;
}

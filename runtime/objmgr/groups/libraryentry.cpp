// The library and the entry that a session has open, one of each at a time.
//
// An entry that is opened for reading is read whole into the session's entry buffer; section readers take
// their records from there. An entry that is opened for writing takes record after record and is stored when
// it is closed. Failures are traced and returned, never raised.

#include "objmgr/librarylist.h"
#include "objmgr/loader.h"
#include "objmgr/openentry.h"
#include "objmgr/tracecategories.h"
#include "shr/library.h"

namespace {

// Number of bytes that ob_open_entry_header_for_read() puts into the caller's memory, which must
// have room for all 8.
constexpr std::uint32_t entry_header_size = 8;

// Returns 0 when the library is open and 1 when it is not. The handle in the session is
// overwritten, not closed, so a library that is still open must go through ob_close_lib() first.
std::uint32_t open_library(COB_THIS* session, const char16_t* library, shr_lib_mode mode) {
    trace_line(session, trace::io, "Library: %s\n", library);
    std::shared_ptr<shr_kept_library> kept;
    // A library kept by the loader serves only reading in a running program. Writing, other modes
    // and sessions without a loader open the library by its name.
    if (mode == SHR_LIB_READ && session->group_loader && ob_get_mode(session) == mode_run)
        kept = session->group_loader->keep_library(library);
    // When the loader has no kept library to give, kept is null and the library is opened on the
    // session's heap instead.
    session->entry->library =
        kept ? shr_lib_open_kept(std::move(kept)) : shr_lib_open(session->heap, library, mode);
    if (session->entry->library) return 0;
    trace_line(session, trace::always, "Failure opening library %s\n", library);
    return 1;
}

// Only forgets the buffers and does not free them. Whoever still owns a buffer must free it first,
// as ob_close_entry() does.
void clear_entry(COB_THIS* session) {
    session->entry->buffer = nullptr;
    session->entry->second_buffer = nullptr;
    session->entry->cursor = 0;
    session->entry->size = 0;
    session->entry->is_refused = 0;
}

// Returns 0 when the entry is open, 6 when the library has no such entry, and 1 for other
// failures, also when no library is open. Callers pass the number on, so that a missing entry can
// be told from a broken one; 6 is not traced as a failure.
std::uint32_t open_for_read(COB_THIS* session, const char16_t* entry) {
    trace_line(session, trace::io, "Entry: %s\n", entry);
    // Comes before the checks, so that a failed open leaves no buffer, size or refusal of the
    // entry before.
    clear_entry(session);
    if (!session->entry->library) return 1;
    std::int32_t result = shr_lib_entry_open(session->entry->library, entry, SHR_LIB_READ, nullptr);
    if (result == SHR_LIB_OK) return 0;
    if (result == SHR_LIB_NO_ENTRY) return 6;
    trace_line(session, trace::io, "Failure opening library entry for read\n");
    return 1;
}

}  // namespace

std::uint32_t ob_open_lib_for_read(COB_THIS* session, const char16_t* library) {
    shr::trace_scope trace(session->trace, trace::io, "ob_open_lib_for_read");
    return open_library(session, library, SHR_LIB_READ);
}

std::uint32_t ob_open_lib_for_write(COB_THIS* session, const char16_t* library) {
    shr::trace_scope trace(session->trace, trace::io, "ob_open_lib_for_write");
    return open_library(session, library, SHR_LIB_READ_WRITE);
}

void ob_close_lib(COB_THIS* session) {
    shr::trace_scope trace(session->trace, trace::io, "ob_close_lib");
    shr_lib_close(session->entry->library);
    session->entry->library = nullptr;
}

std::uint32_t ob_open_entry_for_read(COB_THIS* session, const char16_t* entry) {
    shr::trace_scope trace(session->trace, trace::io, "ob_open_entry_for_read");
    if (std::uint32_t failure = open_for_read(session, entry)) return failure;
    shr_lib_entry_data data{};
    // The length has to be known before the read, since the buffer is allocated to fit the entry
    // exactly.
    if (shr_lib_entry_info(session->entry->library, entry, &data) == SHR_LIB_OK) {
        shr::heap_owner buffer(session->heap, static_cast<std::byte*>(shr_heap_alloc(
                                                  session->heap, data.length, session->record_subpool)));
        // The session gets the buffer only after a complete read. If an entry of 500 bytes yields
        // 480, the session's buffer stays null, its size stays 0, and the function returns 1.
        if (buffer && shr_lib_entry_read(session->entry->library, buffer.get(), data.length) == data.length) {
            session->entry->buffer = buffer.release();
            session->entry->size = data.length;
            return 0;
        }
    }
    trace_line(session, trace::io, "Failure on pre-read of opened library entry\n");
    return 1;
}

// Reads the first bytes into the caller's memory and leaves the session's entry buffer null, so
// section readers find nothing there. An entry shorter than the header counts as a failure.
std::uint32_t ob_open_entry_header_for_read(COB_THIS* session, const char16_t* entry, void* header) {
    shr::trace_scope trace(session->trace, trace::io, "ob_open_entry_header_for_read");
    if (std::uint32_t failure = open_for_read(session, entry)) return failure;
    if (shr_lib_entry_read(session->entry->library, header, entry_header_size) == entry_header_size) return 0;
    trace_line(session, trace::io, "Failure on pre-read of opened library entry\n");
    return 1;
}

// Returns 0 or 1; a session without an open library fails in the same way as an entry that cannot
// be opened. Clearing first also resets is_refused, so a refusal concerns one entry only.
std::uint32_t ob_open_entry_for_write(COB_THIS* session, const char16_t* entry, const char16_t* comment) {
    shr::trace_scope trace(session->trace, trace::io, "ob_open_entry_for_write");
    clear_entry(session);
    if (session->entry->library &&
        shr_lib_entry_open(session->entry->library, entry, SHR_LIB_READ_WRITE, comment) == SHR_LIB_OK)
        return 0;
    trace_line(session, trace::always, "Failure opening library entry for write\n");
    return 1;
}

// Returns 0 when the entry was stored and 3 when it was refused or could not be closed. Without an
// open library there is nothing to store and the result is 0. The session's buffer is freed in
// either case.
std::uint32_t ob_close_entry(COB_THIS* session) {
    shr::trace_scope trace(session->trace, trace::io, "ob_close_entry");
    // A refused entry is left open: it is dropped with the library, or when the next one is opened.
    bool stored = !session->entry->is_refused &&
                  (!session->entry->library || shr_lib_entry_close(session->entry->library) == SHR_LIB_OK);
    if (!stored) trace_line(session, trace::always, "Failure writing library entry\n");
    // One block is freed: second_buffer counts only when buffer is null.
    std::byte* buffer = session->entry->buffer ? session->entry->buffer : session->entry->second_buffer;
    if (buffer) shr_heap_free(session->heap, buffer);
    clear_entry(session);
    return stored ? 0 : 3;
}

// Returns 1 for success and 0 for failure, the reverse of the open, write and close functions
// here.
ob_flag ob_lib_entry_delete(COB_THIS* session, const char16_t* entry) {
    shr::trace_scope trace(session->trace, trace::io, "ob_lib_entry_delete");
    trace_line(session, trace::io, "Entry: %s\n", entry);
    if (shr_lib_entry_delete(session->entry->library, entry) == SHR_LIB_OK) return 1;
    trace_line(session, trace::io, "Failure deleting library entry %s\n", entry);
    return 0;
}

std::uint32_t ob_write(COB_THIS* session, const void* data, std::uint32_t length) {
    shr::trace_scope trace(session->trace, trace::io, "ob_write");
    trace_line(session, trace::io, "Record length = %ld\n", length);
    // While an image is set, records go to the end of that vector and the library is not touched.
    // Records of 8 and 20 bytes make the image 28 bytes longer.
    if (std::vector<std::byte>* image = session->entry->image) {
        auto* start = static_cast<const std::byte*>(data);
        image->insert(image->end(), start, start + length);
        return 0;
    }
    if (session->entry->library && shr_lib_entry_write(session->entry->library, data, length) == length)
        return 0;
    // The mark outlasts later writes that succeed. It makes ob_close_entry() skip the closing call
    // and return 3, so an entry that lacks a record is not stored as if it were whole.
    session->entry->is_refused = 1;
    trace_line(session, trace::always, "Failure writing library entry\n");
    return 3;
}

// Does the whole sequence of open, read and close for one header. It uses the session's only
// library handle and leaves it null, so it must not be called while the session has another
// library open.
std::uint32_t ob_read_entry_header(COB_THIS* session, const char16_t* library, const char16_t* entry,
                                   void* header) {
    shr::trace_scope trace(session->trace, trace::io, "ob_read_entry_header");
    std::uint32_t status = ob_open_lib_for_read(session, library);
    if (status) return status;
    status = ob_open_entry_header_for_read(session, entry, header);
    // The entry is closed only if it was opened and its header read, but the library is closed in
    // both cases. The status of the open, such as 6 for a missing entry, is what the caller gets.
    if (status == 0) ob_close_entry(session);
    ob_close_lib(session);
    return status;
}

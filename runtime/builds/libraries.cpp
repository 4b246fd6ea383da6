// Builds libraries without sources.
#include "building.h"
#include "devtools/machinecode.h"
#include "devtools/sources.h"
#include "engine/engine.h"
#include "engine/errornumbers.h"
#include "objmgr/elements.h"
#include "objmgr/libraryfiles.h"
#include "objmgr/names.h"
#include "objmgr/tracecategories.h"
#include "shr/text.h"
#include "shr/textview.h"
#include "win/sync.h"

namespace {

// Whether an entry is left out: sources, the compiler's notes about them, and properties for the development
// environment. Pipelines are needed, since they are run from their source.
bool stays_behind(std::u16string_view entry) {
    // Only the extension is folded, so "x.SRP" is treated like "x.srp", while the name of the
    // notes entry must match exactly.
    const std::u16string extension = shr::folded(objmgr::extension_of(entry));
    // Must come before the prefix test, since "srp" and "srq" also start with "sr" and would be
    // left out.
    if (extension == u"srp" || extension == u"srq") return false;
    return extension.starts_with(u"sr") || extension.starts_with(u"pr") || extension == u"zur" ||
           entry == source_notes_entry;
}

}  // namespace

// The format must take exactly one `%ld`, which receives the milliseconds since the system
// started.
void builds::trace_step(COB_THIS* session, const char* format) {
    trace_line(session, trace::builds, format, GetTickCount());
}

// Takes the heap's figures now and traces the difference when it is destroyed, so it should be
// declared before the objects whose memory it is to check.
builds::leftover_trace::leftover_trace(COB_THIS* session)
    : session_(session), before_(shr_heap_stats(session->heap)) {}

builds::leftover_trace::~leftover_trace() {
    const shr_heap_statistics after = shr_heap_stats(session_->heap);
    // The unsigned difference wraps when the heap has shrunk, and the cast turns it into a
    // negative number: 90 blocks after 100 give -10.
    const auto more = [](std::size_t now, std::size_t then) { return static_cast<std::int32_t>(now - then); };
    trace_line(session_, trace::leftovers, "%ld blocks and %ld bytes more than before the build\n",
               more(after.live_blocks, before_.live_blocks), more(after.live_bytes, before_.live_bytes));
}

// Returns false only if the callback asks to stop by returning 0; without a callback, the build
// goes on. The texts are passed on as pointers, not copied.
bool builds::report(OB_BUILD_REQUEST& request, build_progress kind, const char16_t* entry,
                    const char16_t* library) {
    if (!request.report_progress) return true;
    request.progress = kind;
    request.progress_entry = entry;
    request.progress_library = library;
    return request.report_progress(&request) != 0;
}

// Adds one line to the caller's buffer, which must already hold a terminated text, since the
// present content is read first. An empty text gets a title before its first line.
void builds::duplicate_message::add(COB_THIS* session, const char16_t* entry, const char16_t* library) {
    if (!text) return;
    const std::u16string line = std::u16string(entry) + u" (" + library + u")\r\n";
    std::u16string all = text;
    if (all.empty()) {
        const shr::heap_owner title(session->heap, rt_load_message_text(session, error::duplicates_left_out,
                                                                        session->record_subpool));
        all = title ? title.get() : u"";
    }
    // Tries the text with the new line, then without it, so that a full buffer keeps whole lines.
    // With 8192 bytes, 4000 characters and a line of 100 need 8202 bytes, so the line is dropped;
    // a shorter one may still fit later.
    for (const std::u16string& grown : {all + line, all}) {
        if ((grown.size() + 1) * sizeof(char16_t) > bytes) continue;
        text[grown.copy(text, grown.size())] = 0;
        return;
    }
}

// Copies the named entries except those that `stays_behind` rejects. An entry that the target
// already has is noted and doesn't count as an error; a failed copy or a cancelled build ends the
// loop, and entries copied so far remain.
bool builds::copy_entries(COB_THIS* session, OB_BUILD_REQUEST& request, const char16_t* target,
                          const std::vector<std::u16string>& names, duplicate_message duplicates) {
    const libraries::open_library from = libraries::open(request.source_library, SHR_LIB_READ),
                                  to = libraries::open(target, SHR_LIB_READ_WRITE);
    if (!from || !to) return false;
    for (const std::u16string& each : names) {
        if (stays_behind(each)) continue;
        if (!shr_lib_entry_missing(to.get(), each.c_str()))
            duplicates.add(session, each.c_str(), request.source_library);
        else if (!report(request, build_adds_entry, each.c_str(), request.source_library) ||
                 shr_lib_entry_copy(from.get(), to.get(), each.c_str()) != SHR_LIB_OK)
            return false;
    }
    return true;
}

// Here `request->output` names an existing library that is added to, unlike in
// `ob_create_library`. The size of the message buffer is in bytes, and the request must not be
// null.
ob_flag ob_copy_lib_entries(COB_THIS* session, OB_BUILD_REQUEST* request, shr_list* names,
                            char16_t* duplicates, std::uint32_t size) {
    std::vector<std::u16string> wanted;
    for (const char16_t* each : objmgr::elements<char16_t>(names)) wanted.push_back(each);
    return builds::copy_entries(session, *request, request->output, wanted, {duplicates, size});
}

std::uint32_t ob_create_library(COB_THIS* session, OB_BUILD_REQUEST* request) {
    if (!session || !request || !request->output) return 0;
    // Declared first and so destroyed last, after the libraries and names below have been
    // released.
    const builds::leftover_trace leftovers(session);
    builds::report(*request, build_begins, nullptr, nullptr);
    const libraries::open_library source = libraries::open(request->source_library, SHR_LIB_READ);
    if (!source || (request->machine_code && !ob_generate_machine_code(session, request))) return 0;
    // Made only once the source is open and any machine code is generated, so those failures leave
    // the output alone.
    libraries::new_library made(request->output);
    const std::vector<std::u16string> names = libraries::entries_of(source.get(), nullptr);
    // `finish` is reached only if all copies succeeded.
    return made && builds::copy_entries(session, *request, made.name(), names, {}) && made.finish();
}

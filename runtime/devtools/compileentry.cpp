// Compiling library entries from their sources, and giving groups the texts of their sources.
//
// A compiled entry takes the place of the old one only when everything went well. Failures are told to the
// compiler context and written to the trace.
#include "compilerlibrary.h"
#include "membertext.h"
#include "objmgr/compilermessages.h"
#include "objmgr/editing.h"
#include "objmgr/linker.h"
#include "objmgr/loader.h"
#include "objmgr/openentry.h"
#include "objmgr/tracecategories.h"
#include "systemtypes/windows.h"

namespace {

using compile_blocks = std::uint32_t(compiler_context* context, std::uint16_t group_id,
                                     const char16_t* const* texts, const std::uint32_t* kinds,
                                     std::uint32_t count, std::uint32_t pass);
constinit devtools::compiler_function<compile_blocks> cm_src_block_compile(u"cm_src_block_compile");

// The blocks of a source with their texts.
class source_blocks {
  public:
    source_blocks(COB_THIS* session, const std::u16string& source, shr_subpool subpool) : session_(session) {
        texts_ = ob_scan_source_blocks(session, source.c_str(), static_cast<std::uint32_t>(source.size()),
                                       &blocks_, &count_, subpool);
    }
    ~source_blocks() {
        ob_free_memory(session_, texts_);
        ob_free_memory(session_, blocks_);
    }
    source_blocks(const source_blocks&) = delete;
    source_blocks& operator=(const source_blocks&) = delete;

    char16_t** texts() const { return texts_; }
    const ob_source_block* blocks() const { return blocks_; }
    std::uint32_t count() const { return texts_ ? count_ : 0; }

  private:
    COB_THIS* session_;
    char16_t** texts_ = nullptr;
    ob_source_block* blocks_ = nullptr;
    std::uint32_t count_ = 0;
};

std::u16string source_name(COB_THIS* session, const char16_t* entry) {
    shr::heap_owner name(session->heap, ob_get_source_entry_name(session, entry));
    return name ? name.get() : u"";
}

enum read_result : std::uint32_t { read_done, library_not_opened, entry_not_there };
read_result read_source(COB_THIS* session, const char16_t* library, const std::u16string& name,
                        std::u16string& source) {
    if (std::uint32_t failure = ob_open_lib_for_read(session, library)) {
        trace_line(session, trace::io, "Error %d opening lib %s for source entry %s\n", failure, library,
                   name.c_str());
        return library_not_opened;
    }
    std::uint32_t failure = ob_open_entry_for_read(session, name.c_str());
    if (failure) {
        trace_line(session, trace::io, "Error %d accessing info on source entry %s\n", failure, name.c_str());
    } else {
        source.resize(session->entry->size / sizeof(char16_t));
        std::memcpy(source.data(), session->entry->buffer, source.size() * sizeof(char16_t));
        ob_close_entry(session);
    }
    ob_close_lib(session);
    return failure ? entry_not_there : read_done;
}

class entry_compiler {
  public:
    entry_compiler(COB_THIS* session, const char16_t* library, const char16_t* entry,
                   bool keeps_others = false)
        : session_(session),
          library_(library),
          entry_(entry),
          source_name_(source_name(session, entry)),
          keeps_others_(keeps_others),
          was_compiling_(objmgr::set_compiling(session, true)) {
        if (keeps_others_) objmgr::clear_users_of(session_, entry_);
    }
    ~entry_compiler() {
        if (keeps_others_)
            objmgr::clear_users_of(session_, entry_);
        else
            ob_clear_unlocked_groups(session_);
        objmgr::set_compiling(session_, was_compiling_);
    }
    entry_compiler(const entry_compiler&) = delete;
    entry_compiler& operator=(const entry_compiler&) = delete;

    std::int32_t run(std::uint32_t pass, bool writes_source, bool is_new) {
        if (holds_no_sources()) return compiled;
        compile_blocks* compile = cm_src_block_compile.find(session_);
        if (!compile) return compile_failed;
        std::uint64_t modified = is_new ? 0 : time_of_present_group();
        std::u16string source;
        read_result read = read_source(session_, library_, source_name_, source);
        if (read != read_done)
            return fail(compile_error::entry_not_accessible,
                        read == library_not_opened ? library_ : source_name_.c_str());

        group_ = ob_new_group(session_, library_, entry_, lock_none,
                              pass == compile_declarations ? load_development_only : load_full);
        if (!group_) {
            trace_line(session_, trace::io, "Internal Overflow\n");
            return fail(compile_error::no_group, nullptr);
        }
        if (modified) group_->modified = modified;
        std::int32_t result = compile_source(*compile, source, pass);
        if (result == compiled) return write(writes_source, pass != compile_declarations);
        ob_remove_group(session_, group_);
        return result;
    }

  private:
    bool holds_no_sources() const {
        std::u16string_view extension = objmgr::extension_of(library_);
        return extension.size() > 2 && shr_fold_case(extension[2]) == u'd';
    }

    std::int32_t fail(std::uint32_t number, const char16_t* text) {
        devtools::tell_compiler_error(session_, number, text);
        return compile_failed;
    }

    std::uint64_t time_of_present_group() const {
        std::uint32_t status;
        shr::heap_owner present(session_->heap, ob_read_group_header(session_, library_, entry_, &status));
        return present && present->version >= group_format_version ? present->modified : 0;
    }

    std::int32_t compile_source(compile_blocks& compile, const std::u16string& source, std::uint32_t pass) {
        source_blocks found(session_, source, group_->subpool);
        if (!found.count()) {
            trace_line(session_, trace::io, "Error %d scanning source\n", compile_error::no_source);
            return fail(compile_error::no_source, std::u16string(objmgr::name_part(source_name_)).c_str());
        }
        trace_line(session_, trace::compiler, "Found %d source blocks for %s.\n", found.count(),
                   source_name_.c_str());
        std::vector<std::uint32_t> kinds;
        for (std::uint32_t i = 0; i < found.count(); ++i) kinds.push_back(found.blocks()[i].kind);
        compiler_context* context = session_->compiler;
        if (context) context->blocks = found.blocks();
        auto result = static_cast<std::int32_t>(
            compile(context, group_->id, found.texts(), kinds.data(), found.count(), pass));
        if (context) context->blocks = nullptr;
        if (context && context->edits) {
            std::u16string edited = apply_edits(source, found, std::exchange(context->edits, nullptr));
            if (result == compiled && store_source(edited)) return source_changed;
        }
        return result;
    }

    // Applies the edits from the last to the first, so that their places stay right.
    std::u16string apply_edits(std::u16string text, const source_blocks& found, compiler_edit* first) {
        std::vector<compiler_edit*> edits;
        for (; first; first = first->next) edits.push_back(first);
        std::sort(edits.begin(), edits.end(), [](const compiler_edit* a, const compiler_edit* b) {
            return std::pair(a->block, a->place) > std::pair(b->block, b->place);
        });
        for (compiler_edit* each : edits) {
            std::size_t place = each->block < found.count() ? found.blocks()[each->block].start + each->place
                                                            : text.size() + 1;
            std::size_t old = each->kind == compiler_edit::replaces ? shr_text_length(each->old_text) : 0;
            if (place <= text.size() && old <= place) text.replace(place - old, old, each->new_text);
            ob_free_memory(session_, each->old_text);
            ob_free_memory(session_, each->new_text);
            ob_free_memory(session_, each);
        }
        return text;
    }

    bool store_source(const std::u16string& text) {
        if (ob_open_lib_for_write(session_, library_))
            return fail(compile_error::entry_not_accessible, library_);
        bool stored = ob_open_entry_for_write(session_, source_name_.c_str(), nullptr) == 0;
        if (stored) {
            ob_write(session_, text.data(), static_cast<std::uint32_t>(text.size() * sizeof(char16_t)));
            stored = ob_close_entry(session_) == 0;
        }
        ob_close_lib(session_);
        return stored || fail(compile_error::entry_not_accessible, source_name_.c_str());
    }

    std::int32_t write(bool writes_source, bool is_whole) {
        constexpr std::uint16_t development_only = 1 << 2;  // of ob_group::flags
        if (!is_whole) group_->flags |= development_only;
        group_->built = static_cast<std::uint64_t>(std::time(nullptr));
        // The compiler has stored the source texts in the group, so they needn't be loaded.
        session_->group_table[group_->id].compile_result = 1;
        if (ob_write_group_entries(session_, library_, group_->id, writes_source, nullptr) != 0)
            return compile_failed;
        const bool may_want_proxy = is_whole && group_->system_type == system_type::userobject::id;
        return !may_want_proxy || devtools::write_wanted_proxy(session_, library_, group_) ? compiled
                                                                                           : compile_failed;
    }

    COB_THIS* session_;
    const char16_t* library_;
    const char16_t* entry_;
    std::u16string source_name_;
    bool keeps_others_;
    bool was_compiling_;
    ob_group* group_ = nullptr;
};

}  // namespace

std::int32_t ob_compile_lib_entry(COB_THIS* session, const char16_t* library, const char16_t* entry,
                                  std::uint32_t writes_source) {
    return entry_compiler(session, library, entry).run(compile_all, writes_source, false);
}
std::int32_t ob_compile_lib_typedefs(COB_THIS* session, const char16_t* library, const char16_t* entry,
                                     std::uint32_t is_new) {
    return entry_compiler(session, library, entry).run(compile_declarations, false, is_new);
}
std::int32_t ob_compile_lib_scripts(COB_THIS* session, const char16_t* library, const char16_t* entry) {
    return entry_compiler(session, library, entry).run(compile_scripts, true, false);
}

std::int32_t devtools::compile_one(COB_THIS* session, const char16_t* library, const char16_t* entry,
                                   compile_pass pass) {
    return entry_compiler(session, library, entry, true).run(pass, false, pass == compile_declarations);
}

std::int32_t ob_compile_lib_entry_3_pass(COB_THIS* session, const char16_t* library, const char16_t* entry) {
    for (int i = 0; i < 2; ++i) {
        if (ob_compile_lib_typedefs(session, library, entry, 0) == compile_failed)
            devtools::forget_compiler_errors(session);
    }
    return ob_compile_lib_entry(session, library, entry, 1);
}

std::uint32_t ob_compile_entry_ok(COB_THIS* session, const char16_t* library, const char16_t* entry,
                                  ob_group* group, std::uint32_t* status) {
    constexpr std::uint32_t no_library = 1, no_source = 2, no_blocks = 4;
    std::u16string source;
    read_result read = read_source(session, library, source_name(session, entry), source);
    *status = read == library_not_opened ? no_library : read == entry_not_there ? no_source : 0;
    if (*status) return 0;
    source_blocks found(session, source, group->subpool);
    *status = found.count()
                  ? ob_distribute_source_blocks(session, group, found.texts(), found.blocks(), found.count())
                  : no_blocks;
    return *status == 0;
}

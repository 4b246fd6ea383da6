// A program whose sources are compiled into a library. add() compiles each source, start() lets the session
// run them, and `call_function` calls a function of an object.
#pragma once

#include "../../compiler/compiler.h"
#include "../../compiler/syntax/blocks.h"
#include "../runtime/testlibrary.h"
#include "../runtime/testsession.h"
#include "../runtime/testvalues.h"
#include "engine/routineexec.h"
#include "engine/runstate.h"
#include "objmgr/calls.h"
#include "objmgr/classes.h"
#include "soundness.h"
#include "win/utf8.h"

class source_program {
  public:
    source_program() : context(cm_create_context(session_)) {
        const char16_t* names[] = {library_.path()};
        EXPECT_EQ(ob_set_liblist(session_, names, 1, 0), 1);
        session_->run_mode = mode_design;
    }
    ~source_program() { cm_free_context(context); }

    COB_THIS* session() { return session_; }
    test_library& library() { return library_; }

    // Compiles a source and returns the group of the entry, or null when the source has mistakes, which
    // messages() then returns.
    ob_group* add(const std::u16string& entry, const std::string& source, std::uint32_t pass = compile_all) {
        std::u16string text = win::from_utf8(source);
        std::vector<ob_source_block> blocks = quillon::find_blocks(text);
        std::vector<std::u16string> texts;
        std::vector<std::uint32_t> kinds;
        std::size_t start = 0;
        std::uint32_t line = 1;
        for (const ob_source_block& each : blocks) {
            for (; line < each.first_line; ++line) start = text.find(u'\n', start) + 1;
            std::size_t end = start;
            for (; line <= each.last_line; ++line) end = std::min(text.find(u'\n', end), text.size() - 1) + 1;
            texts.push_back(text.substr(start, end - start));
            kinds.push_back(each.kind);
            start = end;
        }
        std::vector<const char16_t*> places;
        for (const std::u16string& each : texts) places.push_back(each.c_str());
        ob_group* group = ob_load_group_by_lib_entry(session_, library_.path(), entry.c_str(), lock_none, 1);
        EXPECT_TRUE(group);
        context->blocks = blocks.data();
        std::uint32_t result = cm_src_block_compile(context, group->id, places.data(), kinds.data(),
                                                    static_cast<std::uint32_t>(kinds.size()), pass);
        if (result != 1) return nullptr;
        EXPECT_EQ(unsound_routines(session_, group), "");
        if (stores) store(group, entry.c_str());
        return group;
    }

    // Makes the session run programs.
    void start() {
        session_->run_mode = mode_run;
        session_->runtime_flag = 1;
        session_->development_env = 0;
    }

    std::string messages() const {
        std::string text;
        for (const compiler_message* each = context->messages; each; each = each->next)
            text += std::to_string(each->line) + ": " + value_texts::narrow(each->text) + "\n";
        return text;
    }

  private:
    void store(ob_group* group, const char16_t* entry) {
        group->built = static_cast<std::uint64_t>(std::time(nullptr));
        ASSERT_EQ(ob_open_lib_for_write(session_, library_.path()), 0u);
        ASSERT_EQ(ob_open_entry_for_write(session_, entry, nullptr), 0u);
        EXPECT_EQ(ob_group_write(session_, group), 0u);
        EXPECT_EQ(ob_close_entry(session_), 0u);
        ob_close_lib(session_);
    }

    static std::string next_name() {
        static int made = 0;
        return "sources" + std::to_string(++made) + ".";
    }

    test_library library_{next_name().c_str()};
    test_session session_;

  public:
    compiler_context* context;
    bool stores = true;
};

inline std::string reported;
inline void note_error(const rt_error_record* error, std::uint32_t*, std::uint32_t* action) {
    *action = 1;  // the runtime does nothing else
    reported = "error " + std::to_string(error->number) + " in line " + std::to_string(error->line);
}

// Returns the result of the function, or the error that ends it.
inline std::string call_function(COB_THIS* session, OB_OBJECT* object, const std::string& function) {
    value_texts texts(session);
    std::u16string name(function.begin(), function.end());
    rt_call_target target{0, object, target_object, 0};
    reported.clear();
    session->run->host_error_hook = note_error;
    std::uint32_t result = rtRoutineExecByName(session, name.c_str(), &target, nullptr, 0, 0, 0);
    std::string text = std::exchange(reported, "");
    if (!text.empty()) {
    } else if (result) {
        text = "failed " + std::to_string(result);
    } else if (expr_stack_slot* returned = rtReturnValGet(session)) {
        text = texts.text(returned->value);
    }
    rtReturnValFree(session);
    session->stop_requested = 0;
    return text;
}

// Compiles texts that may be anything, each as an entry of its own that is forgotten afterwards.
#pragma once

#include "../../compiler/compiler.h"
#include "../../compiler/syntax/blocks.h"
#include "../runtime/testsession.h"
#include "soundness.h"

class any_source {
  public:
    any_source() : context_(cm_create_context(session_)) {
        ob_set_liblist(session_, nullptr, 0, 0);
        session_->run_mode = mode_design;
    }
    ~any_source() { cm_free_context(context_); }

    // Compiles a text. Returns an empty string unless the compiler is at fault, as when it has made code that
    // the engine would refuse.
    std::string compile(const std::u16string& text) {
        cm_namespace_of(context_, text.c_str());
        if (!cm_same_declarations(text.c_str(), text.c_str())) return " its own declarations";
        std::vector<ob_source_block> blocks = quillon::find_blocks(text);
        std::vector<std::u16string> texts;
        std::vector<const char16_t*> places;
        std::vector<std::uint32_t> kinds;
        std::size_t start = 0;
        std::uint32_t line = 1;
        for (const ob_source_block& each : blocks) {
            for (; line < each.first_line; ++line) start = next_line(text, start);
            std::size_t end = start;
            for (; line <= each.last_line; ++line) end = next_line(text, end);
            texts.push_back(text.substr(start, end - start));
            kinds.push_back(each.kind);
            start = end;
        }
        for (const std::u16string& each : texts) places.push_back(each.c_str());
        ob_group* group =
            ob_new_group(session_, u"any.ovl", (main_name(text) + u".udo").c_str(), lock_none, load_full);
        if (!group) return " no group";
        context_->blocks = blocks.data();
        std::string unsound;
        if (cm_src_block_compile(context_, group->id, places.data(), kinds.data(),
                                 static_cast<std::uint32_t>(kinds.size()), compile_all) == 1)
            unsound = unsound_routines(session_, group);
        cm_free_error_list(context_);
        ob_remove_group(session_, group);
        return unsound;
    }

  private:
    // An entry has the name of its last global type.
    static std::u16string main_name(const std::u16string& text) {
        constexpr std::u16string_view head = u"global type ";
        std::size_t start = text.rfind(head) + head.size(), length = 0;
        auto is_letter = [&](std::size_t i) {
            return i < text.size() && (text[i] == u'_' || (text[i] >= u'a' && text[i] <= u'z'));
        };
        while (length < 40 && is_letter(start + length)) ++length;
        return length ? text.substr(start, length) : u"n_any";
    }
    static std::size_t next_line(const std::u16string& text, std::size_t from) {
        return std::min(text.find(u'\n', from), text.size() - 1) + 1;
    }

    test_session session_;
    compiler_context* context_;
};

// A program whose sources are entries of its library.
#pragma once

#include "devtools/sources.h"
#include "objmgr/linker.h"
#include "objmgr/openentry.h"
#include "sourceprogram.h"

class entry_program : public testing::Test {
  protected:
    entry_program() { session->compiler = program.context; }
    ~entry_program() { session->compiler = nullptr; }

    void put(const std::u16string& entry, const std::string& text) {
        std::u16string wide(text.begin(), text.end());
        auto* bytes = reinterpret_cast<const std::byte*>(wide.data());
        program.library().put(entry.c_str(), {bytes, bytes + wide.size() * 2});
    }
    std::string source(const std::u16string& entry) {
        std::string text;
        EXPECT_EQ(ob_open_lib_for_read(session, library()), 0u);
        EXPECT_EQ(ob_open_entry_for_read(session, entry.c_str()), 0u);
        for (std::uint32_t i = 0; i < session->entry->size; i += 2)
            text += static_cast<char>(session->entry->buffer[i]);
        ob_close_entry(session);
        ob_close_lib(session);
        return text;
    }
    const char16_t* library() { return program.library().path(); }

    source_program program;
    COB_THIS* session = program.session();
};

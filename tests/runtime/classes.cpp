#include "classbuilder.h"
#include "linker.h"

namespace {

class Classes : public testing::Test {
  protected:
    COB_THIS* session() const { return program.session(); }
    std::string name(ob_class_hndl handle) const {
        const char16_t* text = ob_class_name(session(), handle);
        return text ? std::string(text, text + std::char_traits<char16_t>::length(text)) : "";
    }

    class_program program;
};

TEST_F(Classes, Build) {
    ob_group* base = program.add(u"w_base.win", "class w_base < window\n");
    EXPECT_EQ(name(program.handle(base)), "w_base");
    EXPECT_EQ(name(ob_get_parent_class(session(), program.handle(base))), "window");
}

}  // namespace

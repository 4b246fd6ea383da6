// Toolbars of programs, used as a person uses them.
#include "gui/menuitems.h"
#include "gui/user.h"
#include "run.h"

namespace {

// The window of windows/toolbars, which writes down in its title what happens.
class tools : public testing::Test {
  protected:
    void use(const std::function<void()>& steps) {
        user.then([&] {
            window = user.find(u"Tools");
            read_ = 5;
            steps();
            if (IsWindow(window)) DestroyWindow(window);
        });
        EXPECT_EQ(tests::run("windows/toolbars"), 0);
    }
    std::u16string done() {
        const std::u16string all = tests::text_of(window);
        return all.substr(std::min(std::exchange(read_, all.size()), all.size()));
    }
    void show(const char* name) {
        if (const char* folder = std::getenv("OV_SHOW"))
            user.save_picture(std::string(folder) + "/" + name + ".png", window);
    }
    // A button by its place: 1 is the first one.
    tests::spot button(int number) { return {window, {10 + 23 * number - 12, 14}}; }

    tests::user user;
    HWND window = nullptr;

  private:
    std::size_t read_ = 0;
};

TEST_F(tools, ButtonsRunTheScriptsOfTheirItems) {
    use([&] {
        show("tools");
        user.click(button(1));
        EXPECT_EQ(done(), u" new");
        user.point_at(button(2));
        show("tools_hot");
        user.hold(button(2));
        show("tools_pressed");
        user.let_go();
        EXPECT_EQ(done(), u" save");
    });
}

}  // namespace

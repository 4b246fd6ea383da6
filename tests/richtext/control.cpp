// The control, as people and scripts use it.
#include <gtest/gtest.h>

#include "gui/clipboard.h"
#include "gui/form.h"
#include "gui/programcolours.h"
#include "richtext.h"

namespace {

using namespace tests;

TEST(RichControl, Trial) {
    form form;
    user user;
    const HWND text = form.add(rich_text::control_kind, WS_BORDER, u"", {10, 10, 400, 240});
    SetFocus(text);
    user.type(u"Dear Ada, this is a rich text with several words that go on and on until the line ends.");
    user.press("Enter");
    user.press("Ctrl+B");
    user.type(u"bold");
    user.press("Ctrl+B");
    user.type(u" and plain");
    user.press("Shift+Home");
    user.save_picture("/tmp/rtc-1.png", form.window);
}

}  // namespace

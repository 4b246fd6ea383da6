// A control that crashes where it is told to.
#include <cstdlib>

#include "embed/controlbase.h"

namespace {

struct fragile : embed::control_base {
    std::int32_t place = 0;
    enum places { nowhere, painting, clicked, storing };
    static constexpr embed::property properties[] = {embed::field<&fragile::place>(1, u"Place")};
    void crash() { std::abort(); }
    std::int32_t add(std::int32_t one, std::int32_t other) { return one + other; }
    // Returns a property of the window around it as text; empty when there is none.
    std::u16string around(std::int32_t which) {
        com::variant told;
        const bool is_told = SUCCEEDED(host()->ambient(which, told)) && SUCCEEDED(told.change_type(VT_BSTR));
        return is_told ? std::u16string(com::view(told.bstrVal)) : u"";
    }
    // Reports an error, and returns whether a script has cancelled the message.
    bool report(std::u16string text) {
        bool cancel = false;
        fire(-608, std::int16_t{7}, text, std::int32_t{5}, std::u16string(u"Test"), std::u16string(), 0,
             &cancel);
        return cancel;
    }
    std::int32_t narrow() {
        std::int32_t width = 0;
        const bool is_done = SUCCEEDED(host()->form_value(u"Width", width)) &&
                             SUCCEEDED(host()->set_form_value(u"width", width / 2));
        return is_done ? width : 0;
    }
    std::int32_t neighbours() { return static_cast<std::int32_t>(host()->objects_around().size()); }
    static constexpr embed::function functions[] = {
        embed::method<&fragile::neighbours>(7, u"Neighbours"), embed::method<&fragile::narrow>(6, u"Narrow"),
        embed::method<&fragile::crash>(2, u"Crash"),           embed::method<&fragile::add>(3, u"Add"),
        embed::method<&fragile::around>(4, u"Around"),         embed::method<&fragile::report>(5, u"Report")};

    void paint(draw::painter&, const draw::rectangle&, const gui::look&) override { crash_in(painting); }
    bool take(const embed::window_message& told, LRESULT&) override {
        if (told.message == WM_LBUTTONDOWN) crash_in(clicked);
        return false;
    }
    std::string state() override {
        crash_in(storing);
        return control_base::state();
    }

  private:
    void crash_in(std::int32_t here) const {
        if (place == here) std::abort();
    }
};

}  // namespace

EMBED_CONTROL(fragile, "Test.Fragile", "{8A1B7C54-3E0D-4F19-B6A2-71C5D90E48F3}")

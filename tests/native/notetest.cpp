// A note that users write inside of its form, with menus and tools of its own.
#include "embed/controlbase.h"

namespace {

struct note : embed::control_base {
    std::u16string text;
    bool busy = false;
    embed::work_place* place = nullptr;

    enum commands : std::uint16_t { clear = 1, larger, finish };
    void finish_work() { command(finish); }
    static constexpr embed::property properties[] = {embed::field<&note::text>(1, u"Text"),
                                                     embed::field<&note::busy>(2, u"Busy")};
    static constexpr embed::function functions[] = {embed::method<&note::finish_work>(3, u"Finish")};
    static constexpr embed::event events[] = {{1, u"Happens", {VT_BSTR}}};
    void tell(std::u16string what) { fire(1, std::move(what)); }

    bool works_in_place() override { return true; }
    void work_begins(embed::work_place& at) override {
        place = &at;
        using embed::menu, embed::item;
        embed::work_menus menus;
        menus.edit = {menu(u"Te&xt", {item(u"&Clear", clear, gui::shortcut_control | 'L')})};
        menus.object = {menu(u"&Note", {item(u"&Larger", larger), item(u"&Finish", finish)})};
        menus.help = {menu(u"&Help", {item(u"&About notes", larger)})};
        at.show_menus(menus);
        if (const HWND tools = at.add_tools(embed::tool_border::frame, embed::tool_side::top, 28)) {
            add_button(tools, u"Larger", larger);
            add_button(tools, u"Finish", finish);
        }
        if (const HWND tools = at.add_tools(embed::tool_border::document, embed::tool_side::bottom, 28))
            add_button(tools, u"Clear", clear);
        tell(u"begins");
    }
    bool may_end_work() override {
        tell(u"asked");
        return !busy;
    }
    void work_ends() override {
        place = nullptr;
        tell(u"ends");
    }
    void window_activated(bool is_active) override { tell(is_active ? u"comes" : u"goes"); }
    void command(std::uint16_t number) override {
        if (number == clear) text.clear();
        if (number == larger)
            for (char16_t& each : text) each = each >= u'a' && each <= u'z' ? each - u'a' + u'A' : each;
        if (number == finish) {
            busy = false;
            if (place) place->can_end();
        }
        repaint();
        tell(u"command");
    }

    void paint(draw::painter& on, const draw::rectangle& area, const gui::look& look) override {
        on.shape(draw::shape_kind::rectangle, area, place ? draw::colour{0, 90, 200} : look.text,
                 look.background);
        on.write(area.shrunk(6), text, *look.font, look.text, {});
    }
    bool take(const embed::window_message& told, LRESULT&) override {
        if (told.message != WM_CHAR || told.wparam < u' ') return false;
        text += static_cast<char16_t>(told.wparam);
        repaint();
        return true;
    }
    bool takes_text() override { return true; }
};

}  // namespace

EMBED_CONTROL(note, "Test.Note", "{5D2E9A71-64BC-4E0F-A83D-1F70C6B9E254}")

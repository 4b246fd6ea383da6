// Toolbars that a native program (a host) fills by itself, and what drops down from their buttons.
#include "hosttoolbars.h"

#include <map>

#include "gui/dialogs.h"
#include "interopstring.h"
#include "pickers.h"

namespace {

using namespace tests;

TEST_F(host_toolbars, CanBeKeptFromPeople) {
    const HWND bar = FN_ToolGroupFind(tools, fill());
    EXPECT_TRUE(OV_IsEnableIDE());
    OV_EnableIDE(0);
    user.click({frame, {x_of(1), 14}});
    EXPECT_EQ(done(), "");
    EXPECT_FALSE(OV_IsEnableIDE());
    EXPECT_FALSE(IsWindowEnabled(bar));
    OV_EnableIDE(1);
    user.click({frame, {x_of(1), 14}});
    EXPECT_EQ(done(), " 100");
}

TEST_F(host_toolbars, HoldButtonsAndControlsAroundAContent) {
    const std::uint16_t bar = fill();
    show("host");
    user.click({frame, {x_of(1), 14}});
    EXPECT_EQ(done(), " 100");
    const HWND list = FN_ToolItemHwndFirst(tools, frame, city);
    user.click(list);
    show("host_list");
    user.press("Down Enter");
    EXPECT_EQ(tests::text_of(list), u"Lyon");
    done();

    const auto room = [&] {
        RECT area{}, around{};
        GetWindowRect(content, &area);
        GetClientRect(frame, &around);
        POINT corner{area.left, area.top};
        ScreenToClient(frame, &corner);
        return std::array{corner.x, corner.y, around.right - corner.x - (area.right - area.left),
                          around.bottom - corner.y - (area.bottom - area.top)};
    };
    EXPECT_EQ(room(), (std::array{0, 26, 0, 0}));
    FN_ToolGroupMove(tools, bar, 0);
    user.wait();
    show("host_left");
    EXPECT_FALSE(IsWindowVisible(list)) << "a button stands for it";
    EXPECT_EQ(room(), (std::array{27, 0, 0, 0}));
    drops = [&](const tool_arrow_notice& asked) {
        told += " drops " + std::to_string(asked.command);
        EXPECT_EQ(asked.side, 0);
    };
    user.click({frame, {13, 72}});
    EXPECT_EQ(done(), " drops 102") << "without an arrow all of the button drops";
    FN_ToolGroupMove(tools, bar, 4);
    user.wait();
    show("host_afloat");
    EXPECT_TRUE(IsWindowVisible(list));
    EXPECT_EQ(room(), (std::array{0, 0, 0, 0}));
    FN_ToolGroupShow(tools, bar, 0);
    EXPECT_FALSE(IsWindowVisible(list));
    EXPECT_EQ(FN_ToolGroupDestroy(tools, bar), 1u);
    EXPECT_FALSE(IsWindow(list));
}

TEST_F(host_toolbars, ControlsKeepTheDataOfTheirHost) {
    static std::intptr_t last = 0;
    WNDCLASSEXW described{};
    described.cbSize = sizeof described;
    described.lpszClassName = u"withdata";
    described.lpfnWndProc = [](HWND window, std::uint32_t message, WPARAM first, LPARAM second) {
        if (message == WM_DESTROY) last = GetWindowLongPtrW(window, GWLP_USERDATA);
        return DefWindowProcW(window, message, first, second);
    };
    RegisterClassExW(&described);
    const toolbar_control control{.kind = tool_new_control,
                                  .command = city,
                                  .control = reinterpret_cast<std::uintptr_t>(u"withdata"),
                                  .style = WS_VISIBLE};
    FN_ToolItemAddControl(tools, add_bar(), &control, u"City");
    SetWindowLongPtrW(FN_ToolItemHwndFirst(tools, frame, city), GWLP_USERDATA, 5);
    end_tools();
    EXPECT_EQ(last, 5);
}

TEST_F(host_toolbars, TakeRoomInAnAreaOfTheirHost) {
    fill();
    const RECT area{0, 0, 300, 200};
    RECT before{}, after{}, room{};
    GetWindowRect(content, &before);
    FN_ToolBarSizeRect(tools, &area);
    FN_ToolGroupMove(tools, add_bar(1), 0);
    FN_ToolBarBorderSpace(tools, &room);
    GetWindowRect(content, &after);
    EXPECT_EQ(room.top, 26);
    EXPECT_EQ(room.left, 0) << "an empty one takes none";
    EXPECT_EQ(before.bottom, after.bottom) << "the host moves its content by itself";
}

TEST_F(host_toolbars, ButtonsStayDownAndLetOthersGo) {
    const std::uint16_t bar = add_bar(0, toolbar_chooses_one);
    FN_ToolItemAddBitmapByPath(tools, bar, save, u"Save", u"Save!");
    FN_ToolItemAddBitmapByPath(tools, bar, print, u"Print", u"Print!");
    user.click({frame, {x_of(1), 14}});
    user.click({frame, {x_of(2), 14}});
    EXPECT_EQ(FN_ToolItemGetState(tools, frame, save), 0u);
    EXPECT_EQ(FN_ToolItemGetState(tools, frame, print), tool_is_down);
    EXPECT_EQ(FN_ToolItemSetState(tools, frame, print, tool_is_disabled), tool_is_down);
    EXPECT_EQ(FN_ToolItemDisabled(tools, frame, print), tool_is_disabled);
    done();
    user.click({frame, {x_of(2), 14}});
    EXPECT_EQ(done(), "");
    EXPECT_EQ(FN_ToolItemGetState(tools, frame, 999), no_tool);
}

TEST_F(host_toolbars, AColourIsChosenInItsWell) {
    fill();
    const draw::point arrow{10 + 2 * 23 + 6 + 23 + 6, 14};
    drops = [&](const tool_arrow_notice& asked) {
        colour_well well{.set = tools,
                         .notified = frame,
                         .command = asked.command,
                         .button = asked.place,
                         .side = picker_below};
        CreateWindowExW(0, u"Well32_100", u"", WS_CHILD | WS_VISIBLE, 0, 0, 0, 0, frame, nullptr, nullptr,
                        &well);
        EXPECT_EQ(well.colour, FN_ToolItemGetColor(tools, frame, colour));
    };
    drop(arrow);
    user.press("Right Right");
    show("well");
    user.press("Enter");
    EXPECT_EQ(done(), " colour 255");
    EXPECT_EQ(FN_ToolItemGetColor(tools, frame, colour), 0xFFu);
    show("well_chosen");
    drop(arrow);
    user.press("Escape");
    drop(arrow);
    user.click({frame, {300, 200}});
    EXPECT_EQ(done(), "");
    // The host that is told of the choice may destroy the whole window.
    drop(arrow);
    also = [&](std::uint32_t message) {
        if (message != WM_NOTIFY) return;
        also = nullptr;
        end();
    };
    user.press("Right Enter");
    EXPECT_FALSE(IsWindow(frame));
}

// The host ends everything in the first message, in the second one, and so on until it gets none more.
TEST_F(host_toolbars, MayEndInEachMessage) {
    bool has_ended = true;
    for (int last = 0; has_ended; ++last) {
        fill();
        has_ended = false;
        int left = last;
        const auto count = [&](std::uint32_t message) {
            if (has_ended || (message != WM_COMMAND && message != WM_NOTIFY && message != WM_MENUSELECT))
                return;
            if (left--) return;
            has_ended = true;
            end();
        };
        also = count;
        drops = [](const tool_arrow_notice&) {};
        const std::function<void()> steps[]{
            [&] {
                user.click({frame, {x_of(1), 14}});
            },
            [&] {
                user.click({frame, {10 + 2 * 23 + 6 + 12, 14}});
            },
            [&] {
                user.click({frame, {10 + 2 * 23 + 6 + 29, 14}});
            },
            [&] { user.click(FN_ToolItemHwndFirst(tools, frame, city)); },
            [&] {
                user.drag({frame, {5, 13}}, {frame, {5, 150}});
            },
            [&] {
                user.drag({frame, {13, 5}}, {frame, {200, 150}});
            },
            [&] { FN_ToolBarShowText(tools, 1); },
            [&] { FN_ToolBarShowTips(tools, 0); },
        };
        for (const auto& step : steps)
            if (IsWindow(frame)) step();
        also = nullptr;
        EXPECT_TRUE(has_ended || last > 10) << "more was told";
        end();
        open();
    }
}

// The classes below are a palette in memory: a store, its root, and a key with the buttons.
template <class Interface>
class counted : public Interface {
  public:
    OVRESULT QueryInterface(const OVIID&, void**) override { return OVRESULT_FAIL; }
    std::uint32_t AddRef() override { return ++count; }
    std::uint32_t Release() override { return --count; }
    std::uint32_t count = 0;
};

struct stored_key : counted<palette_key> {
    std::map<std::u16string, std::u16string> values;

    OVRESULT operation3() override { return 0; }
    OVRESULT operation4() override { return 0; }
    OVRESULT operation5() override { return 0; }
    OVRESULT operation6() override { return 0; }
    OVRESULT operation7() override { return 0; }
    OVRESULT operation8() override { return 0; }
    OVRESULT operation9() override { return 0; }
    OVRESULT operation10() override { return 0; }
    OVRESULT operation11() override { return 0; }
    OVRESULT GetText(OVIString* name, OVIString** value) override {
        const char16_t* text = nullptr;
        name->GetString(&text);
        const auto found = values.find(text);
        return found == values.end() ? OVRESULT_FAIL : CreateOVIString(found->second.c_str(), value);
    }
};
struct stored_root : counted<palette_root> {
    stored_key key;
    std::u16string path;

    OVRESULT operation3() override { return 0; }
    OVRESULT OpenKey(OVIString* name, std::uint32_t, palette_key** opened) override {
        const char16_t* text = nullptr;
        name->GetString(&text);
        path = text;
        key.AddRef();
        *opened = &key;
        return 0;
    }
};
struct stored_palettes : counted<palette_store> {
    stored_root root;

    OVRESULT GetRoot(const OVIID&, palette_root** found) override {
        root.AddRef();
        *found = &root;
        return 0;
    }
};

TEST_F(host_toolbars, APaletteHasTheButtonsOfItsStore) {
    fill();
    const draw::point arrow{10 + 2 * 23 + 6 + 2 * 35 - 6, 14};
    stored_palettes store;
    store.root.key.values = {{u"000", u"1,save,100,Save it"}, {u"001", u"1,print,101,Print it"},
                             {u"002", u"1,b,7,Seven"},        {u"003", u"1,c,8,Eight"},
                             {u"004", u"2,Last, and least"},  {u"005", u"1,d,9,Never"}};
    drops = [&](const tool_arrow_notice& asked) {
        palette_buttons palette{.set = tools,
                                .notified = frame,
                                .command = asked.command,
                                .button = asked.place,
                                .side = picker_below,
                                .store = &store};
        CreateWindowExW(0, u"CPalette32_100", u"", WS_CHILD | WS_VISIBLE, 0, 0, 0, 0, frame, nullptr, nullptr,
                        &palette);
    };
    drop(arrow);
    EXPECT_EQ(store.root.path, u"Palettes\\Palette1");
    EXPECT_EQ(store.root.count + store.root.key.count, 0u);
    user.point_at({frame, {arrow.x - 15, 40}});
    show("palette");
    user.press("Down Down");
    user.press("Enter");
    EXPECT_EQ(done(), " 0") << "the fifth is the last one, below the first";
    drop(arrow);
    user.press("Right Right Enter");
    EXPECT_EQ(done(), " 101");
    user.click({frame, {arrow.x - 20, 14}});
    EXPECT_EQ(done(), " 101") << "the button stands for it now";
}

TEST_F(host_toolbars, AButtonDropsCommands) {
    const std::uint16_t bar = fill();
    FN_ToolBarShowText(tools, 1);
    user.wait();
    show("host_labels");
    FN_ToolBarShowText(tools, 0);
    const std::uint16_t commands[]{save, print, 7, 8, 9};
    drops = [&](const tool_arrow_notice& asked) {
        EXPECT_EQ(asked.toolbar, bar);
        drop_down_buttons buttons{.count = 5,
                                  .columns = 2,
                                  .commands = commands,
                                  .set = tools,
                                  .notified = frame,
                                  .command = asked.command,
                                  .button = asked.place};
        CreateWindowExW(0, u"ButtonDD32_100", u"", WS_CHILD | WS_VISIBLE, 0, 0, 0, 0, frame, nullptr, nullptr,
                        &buttons);
    };
    const draw::point arrow{10 + 2 * 23 + 6 + 2 * 35 - 6, 14};
    FN_ToolItemSetState(tools, frame, save, tool_is_disabled);
    user.hold({frame, arrow});
    user.point_at({frame, {arrow.x + 10, 40}});
    show("buttons");
    user.let_go();
    EXPECT_EQ(done(), " 101") << "let go over the second one";
}

TEST_F(host_toolbars, AButtonMayOnlyDrop) {
    fill();
    drops = [&](const tool_arrow_notice& asked) { told += " drops " + std::to_string(asked.command); };
    FN_ToolItemSetState(tools, frame, kinds, tool_only_drops);
    FN_ToolItemSetState(tools, frame, save, tool_is_mixed);
    EXPECT_EQ(FN_ToolItemGetState(tools, frame, kinds), tool_only_drops);
    EXPECT_EQ(FN_ToolItemGetState(tools, frame, save), tool_is_mixed);
    show("host_states");
    const draw::point arrow{10 + 2 * 23 + 6 + 2 * 35 - 6, 14};
    user.click({frame, {arrow.x - 20, 14}});
    EXPECT_EQ(done(), "");
    user.click({frame, arrow});
    EXPECT_EQ(done(), " drops 103");
}

}  // namespace

// Controls from libraries of other makers, in forms.
#include <cstring>

#include "com/ids.h"
#include "com/registrationtext.h"
#include "com/registry.h"
#include "embed/controlobject.h"
#include "embed/records.h"
#include "embed/storedfile.h"
#include "gui/controls/treeview/treeview.h"
#include "gui/user.h"
#include "ole/classmembers.h"
#include "printserver.h"
#include "registeredcontrols.h"
#include "run.h"
#include "testqueries.h"
#include "win/utf8.h"

namespace {

class OwnControls : public tests::registered_controls {};

void show(tests::user& user, const char* name) {
    if (const char* folder = std::getenv("OV_SHOW"))
        user.save_picture(std::string(folder) + "/gauges-" + name + ".png");
}

}  // namespace

TEST_F(OwnControls, AreUsedByPeopleAndScripts) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Gauges"), level = GetDlgItem(window, 1001);
        const HWND told = GetDlgItem(window, 1007), seen = GetDlgItem(window, 1008),
                   noted = GetDlgItem(window, 1009);
        EXPECT_EQ(tests::text_of(told), u"5 7 0 5 Orvant.Gauge");
        show(user, "open");
        com::reference<IUnknown> inner;
        EXPECT_EQ(FNX_ObjectIUnknown(level, inner.receive()), 1);
        EXPECT_TRUE(inner.as<IDispatch>());
        EXPECT_EQ(FNX_ObjectIUnknown(told, inner.receive()), -1);
        const draw::picture shown = user.picture(level);
        const draw::size area = shown.area();
        EXPECT_EQ(shown.at({area.width / 20, area.height / 2}), (draw::colour{255, 0, 0}));
        EXPECT_EQ(shown.at({area.width / 2, area.height / 2}), (draw::colour{255, 255, 0}));

        user.press("Tab");
        EXPECT_EQ(GetFocus(), level);
        user.press("Right");
        EXPECT_EQ(tests::text_of(seen), u"changed 6");
        EXPECT_EQ(tests::text_of(noted), u"Value");
        user.click({level});
        EXPECT_EQ(tests::text_of(seen), u"changed 20");
        user.click(u"Stay");
        user.click({level});
        user.press("Right");
        EXPECT_EQ(tests::text_of(seen), u"changed 20");
        user.press("Tab");
        EXPECT_EQ(GetFocus(), GetDlgItem(window, 1002));
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/gauges"), 0);
}

TEST_F(OwnControls, ArePressedByEnterAndEscape) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Gauges"), pressed = GetDlgItem(window, 1010);
        SetFocus(GetDlgItem(window, 1005));  // not on a button
        user.press("Enter");
        EXPECT_EQ(tests::text_of(pressed), u"level");
        user.press("Escape");
        EXPECT_EQ(tests::text_of(pressed), u"fragile");
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/gauges"), 0);
}

TEST_F(OwnControls, ArePrinted) {
    tests::print_server server;
    tests::user user;
    user.then([&] {
        user.click(u"Print");
        const std::string page = folder() / "page", pdf = server.next();
        EXPECT_EQ(std::system(("pdftocairo -png -singlefile " + pdf + " " + page).c_str()), 0);
        const std::string png = read_file(page + ".png");
        const auto printed = draw::read_picture(std::as_bytes(std::span(png)));
        ASSERT_TRUE(printed);
        EXPECT_GT(std::ranges::count(printed->pixels(), 0xFFFF0000), 100) << "filled";
        EXPECT_GT(std::ranges::count(printed->pixels(), 0xFFFFFF00), 1000) << "free";
        user.close(user.find(u"Gauges"));
    });
    EXPECT_EQ(tests::run("windows/gauges"), 0);
}

TEST_F(OwnControls, EndNoProgramByACrash) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Gauges"), fragile = GetDlgItem(window, 1002),
                   seen = GetDlgItem(window, 1008);
        user.click(u"Break");
        EXPECT_EQ(tests::text_of(seen), u"alive");
        user.click(fragile);
        EXPECT_EQ(GetFocus(), fragile);
        user.click(u"Paint");
        EXPECT_EQ(tests::text_of(GetDlgItem(window, 1007)), u"7 5 Broken true Fragile 65535 2 -1 599 2");
        show(user, "crashed");
        user.click(GetDlgItem(window, 1001));
        EXPECT_EQ(tests::text_of(seen), u"changed 20");
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/gauges"), 0);
}

TEST_F(OwnControls, MayLoseTheirFormInEachEvent) {
    for (const std::string event :
         {"changed (long value)", "clicking (ref long wanted)", "propertyrequestedit", "propertychanged"}) {
        tests::user user;
        user.then([&] {
            const HWND window = user.find(u"Torn");
            user.click(GetDlgItem(window, 1000));
            user.wait_for([&] { return !IsWindow(window); });
        });
        EXPECT_EQ(tests::run("windows/torngauge", {{"@EVENT@", event}}), 0) << event;
    }
}

TEST_F(OwnControls, HaveTheirPropertiesSetByPeople) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Gauges"), flat = GetDlgItem(window, 1006);
        user.click(u"First");
        const draw::picture before = user.picture(flat);
        user.click(flat);
        user.then([&] {
            user.type(u"many");
            user.press("Enter");
            show(user, "properties");
            user.type(u"50");
            user.press("Enter");
        });
        user.double_click(flat);
        const draw::picture after = user.picture(flat);
        const draw::point middle{after.area().width / 2, after.area().height / 2};
        EXPECT_NE(before.at(middle), after.at(middle));
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/gauges"), 0);
}

TEST_F(OwnControls, ShowTheirPictureWhereTheyAreUnknown) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Gauges"), level = GetDlgItem(window, 1001);
        const auto colour = [&] {
            const draw::picture shown = user.picture(level);
            return shown.at({shown.area().width / 3, shown.area().height / 2});
        };
        constexpr draw::colour filled{255, 0, 0}, free{255, 255, 0};
        user.click(level);
        EXPECT_EQ(colour(), filled);
        user.click(u"First");
        user.click({level, draw::point{1, 10}});
        EXPECT_EQ(colour(), free);
        change(u"gauge.dll", "DllUnregisterServer");
        user.click(u"First");
        EXPECT_EQ(colour(), filled);
        show(user, "unknown");
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/gauges"), 0);
}

// A control must not be made from a damaged state: the next save would write an empty state over it.
TEST_F(OwnControls, AreNotMadeOfADamagedState) {
    const auto id = embed::control_named(u"Orvant.Gauge");
    ASSERT_TRUE(id);
    const auto place = embed::folder_of_control(*id);
    const auto stored = [&place](std::string state) {
        embed::put_stream(*place, u"\3OVOCXSTREAM", std::move(state));
        return embed::object_in(place, [] {}) != nullptr;
    };
    std::string state;
    embed::put_number(state, 1);
    embed::put_wide_text(state, u"30");
    EXPECT_TRUE(stored(state));
    EXPECT_FALSE(stored(state.substr(0, state.size() - 1)));
    std::string text;
    embed::put_number(text, 1);
    embed::put_wide_text(text, u"many");
    EXPECT_TRUE(stored(state + text));  // only the wrong value is left out
    std::string later;
    embed::put_number(later, 99);
    embed::put_wide_text(later, u"of another version");
    EXPECT_TRUE(stored(later + state));
}

TEST_F(OwnControls, KeepNumbersWhole) {
    change(u"tellertest.dll", "DllRegisterServer");
    constexpr double infinite = std::numeric_limits<double>::infinity();
    for (const double size : {infinite, -infinite, std::nan(""), 0.1, 1 / 3.0, 1e300, -0.0}) {
        const auto place = embed::folder_of_control(*embed::control_named(u"Test.Teller"));
        const auto first = embed::control_in(place);
        ASSERT_TRUE(first);
        com::variant value(size);
        DISPID named = DISPID_PROPERTYPUT;
        DISPPARAMS given{&value, &named, 1, 1}, none{};
        const auto members = com::reference<IUnknown>(first->identity()).as<IDispatch>();
        EXPECT_EQ(members->Invoke(1, GUID_NULL, 0, DISPATCH_PROPERTYPUT, &given, nullptr, nullptr, nullptr),
                  S_OK);
        EXPECT_TRUE(first->settle());
        const auto second = embed::control_in(place);
        ASSERT_TRUE(second) << size;
        com::variant kept;
        const auto again = com::reference<IUnknown>(second->identity()).as<IDispatch>();
        EXPECT_EQ(again->Invoke(1, GUID_NULL, 0, DISPATCH_PROPERTYGET, &none, &kept, nullptr, nullptr), S_OK);
        EXPECT_EQ(std::memcmp(&kept.dblVal, &size, sizeof size), 0) << size;
    }
}

// The program's event scripts are those that the object browser writes for the control.
TEST_F(OwnControls, TellScriptsAllThatTheyHave) {
    change(u"tellertest.dll", "DllRegisterServer");
    const auto id = embed::control_named(u"Test.Teller");
    ASSERT_TRUE(id);
    std::string events;
    for (const auto& each : ole::members_of(*id, com::class_kind::control).events) {
        if (each.name == u"Error") continue;  // this one goes to `externalexception`
        const std::string name = win::to_utf8(each.name);
        events += win::to_utf8(each.script) + "\nran = ran + \"" + name + " \"\n";
        if (name == "Numbers") events += "long other[] = {7, 8, 9}\nvalue = other\n";
        if (name == "Money") events += "value = value + 0.5\n";
        if (name == "Large") events += "value = value + 1\n";
        if (name == "Fail") events += "long none\nran = String(1 / none)\n";
        events += "end event\n";
    }
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Tellers");
        EXPECT_EQ(tests::text_of(GetDlgItem(window, 1001)),
                  u" 30000 2 3 3;Letter Bytes Money Large Numbers Nobody Status Open ");
        EXPECT_EQ(tests::text_of(GetDlgItem(window, 1002)),
                  u"true Broken,No such part, 0 told set thrown 1006 An unexpected error occurred while "
                  u"executing a method script.");
        EXPECT_EQ(tests::text_of(GetDlgItem(window, 1003)), u"true -9 true level -1 100011");
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/tellers", {{"@EVENTS@", events}}), 0) << events;
}

// When the registry names a successor of a class, new and stored objects are made of that one.
TEST_F(OwnControls, GiveWayToTheirSuccessors) {
    const auto old = embed::control_named(u"Test.Fragile"), next = embed::control_named(u"Orvant.Gauge"),
               built_in = embed::control_named(u"Orvant.XPSDocument");
    ASSERT_TRUE(old && next && built_in);
    const auto place = embed::folder_of_control(*old);
    for (const CLSID& each : {*built_in, *next}) {
        com::registration_text text;
        text.lines = {{com::class_key(*old) + u"\\AutoConvertTo", u"", com::text_of(each)}};
        ASSERT_TRUE(text.add());
        EXPECT_EQ(embed::control_named(u"Test.Fragile"), each);
    }
    change(u"fragiletest.dll", "DllUnregisterServer");
    const auto made = embed::control_in(place);
    ASSERT_TRUE(made);
    EXPECT_EQ(made->class_id(), *next);
}

TEST_F(OwnControls, TellWhatScriptsWrite) {
    const auto id = embed::control_named(u"Orvant.Gauge");
    ASSERT_TRUE(id);
    const ole::class_members members = ole::members_of(*id, com::class_kind::control);
    std::string lines, source =
                           "global type shown from window\nend type\nevent open\nany told\nolecustomcontrol "
                           "OLECustomControl\n";
    for (const auto& each : members.properties) {
        lines += win::to_utf8(each.line) + "; ";
        source += "told = " + win::to_utf8(each.script) + "\n";
    }
    for (const auto& each : members.functions) {
        lines += win::to_utf8(each.line) + "; ";
        source += win::to_utf8(each.script) + "\n";
    }
    source += "end event\ntype level from olecustomcontrol within shown\nend type\n";
    for (const auto& each : members.events) {
        lines += win::to_utf8(each.line) + "; ";
        source += win::to_utf8(each.script) + "\nend event\n";
    }
    EXPECT_EQ(lines, "long Maximum; long Value; Reset(); Changed(long); Clicking(REF long); ");
    const temporary_folder folder;
    write_file(folder.path() / "shown.srw", source);
    EXPECT_TRUE(script_program(folder.path() / "shown.srw")) << source;
}

TEST_F(OwnControls, AreBrowsed) {
    tests::user user;
    user.then([&] {
        const HWND tree = GetFocus(), script = GetWindow(tree, GW_HWNDNEXT);
        namespace shown = gui::tree_view;
        EXPECT_EQ(shown::next(tree, gui::TVGN_NEXT, shown::next(tree, gui::TVGN_ROOT)), 0) << "alone";
        EXPECT_EQ(tests::text_of(script), u"Orvant.Gauge");
        user.type(u"Clicking");
        EXPECT_EQ(tests::text_of(script), u"event Clicking (ref long value)");
        show(user, "browsed");
        user.press("Enter");
    });
    ole::browse_classes(nullptr, u"Orvant.Gauge");
    user.then([&] {
        const HWND script = GetWindow(GetFocus(), GW_HWNDNEXT);
        EXPECT_EQ(tests::text_of(script), u"OLEControl");
        user.press("Down");
        EXPECT_EQ(tests::text_of(script), u"OLECustomControl");
        user.press("Right Down Right Down");
        EXPECT_EQ(tests::text_of(script), u"OLECustomControl.object");
        show(user, "all-browsed");
        user.press("Enter");
    });
    ole::browse_classes(nullptr, u"");
}

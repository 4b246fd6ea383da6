#include <gtest/gtest.h>

#include <fstream>

#include "desktop.h"

namespace {

constexpr const char* text = "text/plain;charset=utf-8";

std::string fetched(desktop& desk, const std::string& kind) {
    const auto data = desk.screen().fetch(kind);
    return data ? std::string(reinterpret_cast<const char*>(data->data()), data->size()) : "nothing";
}

bool offers(desktop& desk, const std::string& kind) {
    return eventually([&] { return std::ranges::count(desk.screen().offered(), kind) == 1; });
}

std::string numbers(std::size_t least) {
    std::string result;
    for (int i = 0; result.size() < least; ++i) result += std::to_string(i) + " – ";
    return result;
}

struct scratch_file {
    std::string name = "/tmp/x11clipboard." + std::to_string(getpid());
    ~scratch_file() { std::remove(name.c_str()); }
};

}  // namespace

TEST(X11Clipboard, TextsFromOthers) {
    desktop desk({.manager = false});
    EXPECT_TRUE(desk.screen().offered().empty());
    EXPECT_EQ(fetched(desk, text), "nothing");
    run("sh -c \"printf 'Grüße, Привет' | xclip -selection clipboard >/dev/null 2>&1\"");
    EXPECT_TRUE(offers(desk, text));
    EXPECT_EQ(fetched(desk, text), "Grüße, Привет");
    EXPECT_EQ(fetched(desk, "image/png"), "nothing");

    const scratch_file file;
    const std::string large = numbers(5'000'000);
    std::ofstream(file.name) << large;
    run("xclip -selection clipboard -t image/png " + file.name + " >/dev/null 2>&1");
    EXPECT_TRUE(offers(desk, "image/png"));
    EXPECT_TRUE(fetched(desk, "image/png") == large);
}

TEST(X11Clipboard, TextsToOthers) {
    desktop desk({.manager = false});
    const std::string large = numbers(5'000'000);
    desk.offer({{text, "Größe"}, {"text/html", "<b>Größe</b>"}, {"image/png", large}});
    const auto take = [](const std::string& kind) {
        return run("xclip -selection clipboard -o -t '" + kind + "'");
    };
    EXPECT_TRUE(eventually([&] { return !desk.screen().offered().empty(); }));
    EXPECT_TRUE(eventually([&] { return take("TARGETS").find("text/html") != std::string::npos; }));
    EXPECT_EQ(take("UTF8_STRING"), "Größe");
    EXPECT_EQ(take("STRING"),
              "Gr\xF6\xDF"
              "e");
    EXPECT_EQ(take("text/html"), "<b>Größe</b>");
    EXPECT_TRUE(take("image/png") == large);

    // What we offer ourselves is there at once, and gone when another program offers something.
    EXPECT_EQ(fetched(desk, text), "Größe");
    run("sh -c 'printf other | xclip -selection clipboard >/dev/null 2>&1'");
    EXPECT_TRUE(eventually([&] { return fetched(desk, text) == "other"; }));
}

// Pictures by name, and the controls that show them.
#include "pictures.h"
#include "gui/user.h"
#include "run.h"
#include "shr/library.h"
#include "windows/resources/resources.h"
#include "windows/resources/stocknames.h"
#include "windows/windows.h"

namespace {

// Changes the current folder, where scripts open files, until the end of the scope.
class inside_folder {
  public:
    explicit inside_folder(const std::filesystem::path& folder) { std::filesystem::current_path(folder); }
    ~inside_folder() { std::filesystem::current_path(before_); }

  private:
    std::filesystem::path before_ = std::filesystem::current_path();
};

std::string add_entry(const std::filesystem::path& library, const char16_t* name,
                      std::span<const std::byte> bytes) {
    shr_lib* const opened = shr_lib_open(nullptr, library.u16string().c_str(), SHR_LIB_READ_WRITE);
    if (!opened) return "not opened";
    const bool done =
        shr_lib_entry_open(opened, name, SHR_LIB_WRITE, nullptr) == SHR_LIB_OK &&
        shr_lib_entry_write(opened, bytes.data(), static_cast<std::uint32_t>(bytes.size())) == bytes.size() &&
        shr_lib_entry_close(opened) == SHR_LIB_OK;
    shr_lib_close(opened);
    return done ? "" : "not written";
}

void expect_names(COB_THIS* session) {
    std::uint32_t count = 0;
    const FN_STOCKNAME* const pictures = FN_ResGetBitmapTable(&count);
    EXPECT_EQ(count, 1006U);
    for (std::uint32_t i = 0; i < count; ++i)
        EXPECT_TRUE(windows::find_picture(session, pictures[i].name))
            << testing::PrintToString(pictures[i].name);
    const FN_STOCKNAME* const icons = FN_ResGetIconTable(&count);
    EXPECT_EQ(count, 76U);
    for (std::uint32_t i = 0; i < count; ++i)
        EXPECT_TRUE(windows::find_picture(session, icons[i].name)) << testing::PrintToString(icons[i].name);
    EXPECT_EQ(FN_ResGetBitmapID(u"notfound!"), 2568);
    EXPECT_EQ(FN_ResGetBitmapName(1005), std::u16string_view(u"Custom101_2!"));
    EXPECT_FALSE(FN_ResGetBitmapName(1006));
    EXPECT_EQ(FN_ResGetIconID(u"Hand!"), 32513);
    EXPECT_EQ(FN_ResGetCursorID(u"hyperlink!"), 301);
}

}  // namespace

TEST(Fonts, HaveASizeThatCanBeDrawn) {
    for (const std::int32_t size : {-30'000, 30'000, INT32_MIN, INT32_MAX})
        EXPECT_LT(windows::find_font({}, size)->height(), 2000) << size;
}

TEST(Pictures, AreFoundByNameAndSharedWhileHeld) {
    const script_program program("windows/pictures");
    ASSERT_TRUE(program);
    const std::vector<std::byte> file = tests::read_bytes(test_data("/windows/pictures/lights.gif"));
    // An entry of the library is found before the file of the same name.
    ASSERT_EQ(add_entry(program.library(), u"logo.png", file), "");
    tests::user user;
    user.then([&] {
        const HWND window = GetActiveWindow();
        COB_THIS* const session = FN_SessionFromHwnd(window);
        expect_names(session);
        for (const char16_t* name :
             {u"", u"none!", u"nowhere.png", u"Nothing!", u"Custom!", u"Größe!", u"!", u"pictures.sra"})
            EXPECT_FALSE(windows::find_picture(session, name)) << testing::PrintToString(name);
        const auto logo = windows::find_picture(session, u"logo.png");
        ASSERT_TRUE(logo);
        EXPECT_EQ(logo->area(), (draw::size{24, 24}));
        EXPECT_EQ(windows::find_picture(session, u"logo.png"), logo);
        std::weak_ptr<const draw::picture> let_go = windows::find_picture(session, u"Copy!");
        EXPECT_TRUE(let_go.expired());
        DestroyWindow(window);
    });
    FN_RunProgram(program.library().c_str(), 0, nullptr);
}

TEST(Pictures, ShowInControls) {
    const inside_folder here(test_data("/windows/pictures"));
    tests::user user;
    user.then([&] {
        const HWND window = GetActiveWindow();
        EXPECT_EQ(tests::text_of(window), u"Pictures");
        user.wait();
        tests::expect_picture(user.picture(window), "program-pictures");
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/pictures"), 0);
}

// A script makes the axes and looks of a graph, and changes them later.
TEST(Graphs, ShowWhatTheirPartsSay) {
    tests::user user;
    user.then([&] {
        const HWND window = user.find(u"Graphs");
        user.click(u"Change");
        draw::picture shown({460, 240}, draw::white);
        draw::painter on(shown);
        gui::paint_into(on, GetDlgItem(window, 1000));
        tests::expect_picture(shown, "graph_control");
        user.close(window);
    });
    EXPECT_EQ(tests::run("windows/graphs"), 0);
}

/*
 * Opens stored documents in the editor of a test home and checks what comes back from it. Texts
 * arrive through receive, while the test sleeps in wait_for until enough of them are there; guard
 * protects the list between the two. The tests then look at the folder that holds the opened
 * files, at its permissions and at what is left in it.
 */
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <condition_variable>
#include <filesystem>
#include <fstream>
#include <mutex>

#include "../editor.h"
#include "../removefolder.h"
#include "embed/helddocument.h"
#include "embed/openeddocument.h"

namespace {

namespace fs = std::filesystem;
using namespace embed;

class Opening : public testing::Test {
  protected:
    // Members are initialised before this body runs, so documents() can already use folder.
    // Starting without old folders lets a test take the first entry it finds as its own.
    Opening() { remove_folder(documents()); }
    void receive(std::string bytes) {
        const std::scoped_lock lock(guard);
        received.push_back(std::move(bytes));
        arrived.notify_all();
    }
    // Counts all texts since the start of the test, not only new ones. False when a minute passes
    // without enough of them.
    bool wait_for(std::size_t count) {
        std::unique_lock lock(guard);
        return arrived.wait_for(lock, std::chrono::minutes(1), [&] { return received.size() >= count; });
    }
    fs::path documents() const { return folder / "cache/orvant/documents"; }

    const fs::path& folder = tests::home_with_editor();
    std::mutex guard;
    std::condition_variable arrived;
    std::vector<std::string> received;
};

TEST_F(Opening, TakesBackWhatIsSaved) {
    const fs::path waits = folder / "editor.waits";
    write_file(waits, "");
    opening result{};
    auto opened = opened_document::open(
        {u"../note.txt", "text"}, [&](std::string bytes) { receive(bytes); }, result);
    ASSERT_TRUE(opened);
    EXPECT_EQ(result, opening::done);
    EXPECT_TRUE(wait_for(1));
    // The first text must come while this file exists; the second is awaited only after its
    // removal.
    fs::remove(waits);
    ASSERT_TRUE(wait_for(2));
    EXPECT_EQ(received, (std::vector<std::string>{"text and more", "text and more!"}));

    const fs::path own = fs::directory_iterator(documents())->path();
    EXPECT_EQ(fs::status(own).permissions(), fs::perms::owner_all);
    // Opening the stream empties the file, and the second half follows 300 ms after the first.
    // take_back must therefore wait for the writer, or it would deliver "la" instead of "last".
    std::ofstream editor(own / "note.txt");
    editor << "la" << std::flush;
    std::thread work([&] {
        usleep(300'000);
        editor << "st" << std::flush;
    });
    opened->take_back();
    work.join();
    EXPECT_EQ(received.back(), "last");
    opened.reset();
    // Two saves and the text taken back make three; closing must not deliver it again.
    EXPECT_EQ(received.size(), 3U);
    EXPECT_EQ(fs::status(own).permissions(), fs::perms::owner_read | fs::perms::owner_exec);
    EXPECT_EQ(fs::status(own / "note.txt").permissions(), fs::perms::owner_read);
}

TEST_F(Opening, GoesOnWhenTheUserHasCleanedUp) {
    // Texts are only counted here; the bytes are read from the document at the end.
    const auto document = object_in(folder_of({u"note.txt", "text"}), [this] { receive({}); });
    ASSERT_EQ(document->run(verb_open), S_OK);
    ASSERT_TRUE(wait_for(2));
    // The next opening has to do without the folder and start from the text held in the document,
    // "text and more!", to which the editor adds again.
    remove_folder(documents());
    ASSERT_EQ(document->run(verb_open), S_OK);
    ASSERT_TRUE(wait_for(3));
    EXPECT_TRUE(document->take_back());
    EXPECT_TRUE(document->file()->bytes.starts_with("text and more! and more"));
}

TEST_F(Opening, RunsNothingAndLeavesNoOldFiles) {
    // Folders of documents that were opened over a week ago. A closed one is write-protected, and removed.
    for (const char* const name : {"closed", "unsaved"}) {
        fs::create_directories(documents() / name);
        write_file(documents() / name / "a.txt", "text");
        // 200 hours are over eight days. The time is set after the file is written, because a new
        // entry in the folder would renew it; changing permissions later does not.
        fs::last_write_time(documents() / name, fs::file_time_type::clock::now() - std::chrono::hours(200));
    }
    fs::permissions(documents() / "closed", fs::perms::owner_read | fs::perms::owner_exec);
    opening result{};
    const stored_file files[] = {{u"x.desktop", "[Desktop Entry]\nType=Application\nExec=true\n"},
                                 {u"picture.unknown", std::string("\0\1\2\3", 4)}};
    for (const stored_file& file : files) {
        EXPECT_FALSE(opened_document::open(
            file, [&](std::string bytes) { receive(bytes); }, result));
        EXPECT_EQ(result, opening::no_program);
    }
    EXPECT_FALSE(fs::exists(documents() / "closed"));
    EXPECT_TRUE(fs::exists(documents() / "unsaved/a.txt"));
    EXPECT_TRUE(received.empty());
}

}  // namespace

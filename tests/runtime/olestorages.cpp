// Compound files, as native libraries use them.
#include "olestorages.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <string_view>

#include "folders.h"

namespace {

template <typename Request>
Request named(std::u16string_view name) {
    Request request{};
    std::ranges::copy(name, request.name);
    return request;
}

struct Storages : testing::Test {
    Storages() {
        std::filesystem::current_path(folder.path());
        OVROI_StorageCreate(&storage);
        OVROI_StreamCreate(&stream);
    }
    ~Storages() override { std::filesystem::current_path(before); }

    const std::filesystem::path before = std::filesystem::current_path();
    const temporary_folder folder;
    ole::storage* storage = nullptr;
    ole::stream* stream = nullptr;
};

}  // namespace

TEST_F(Storages, KeepWhatIsWritten) {
    EXPECT_EQ(OVROI_StorageOpen(storage, &(const ole_storage_request&)named<ole_storage_request>(u"a.doc")),
              0u);
    auto text = named<ole_stream_request>(u"Text");
    text.storage = storage;
    text.access = 77;
    EXPECT_EQ(OVROI_StreamOpen(stream, &text), 0u);
    EXPECT_EQ(OVROI_StreamOpen(stream, &text), 0xF02BFFFDu);
    char bytes[] = "0123456789";
    ole_transfer transfer{10, bytes, 0};
    EXPECT_EQ(OVROI_StreamWrite(stream, &transfer), 0u);
    const ole_position end{-3, 2};
    EXPECT_EQ(OVROI_StreamSeek(stream, &end), 0u);
    EXPECT_EQ(OVROI_StreamRead(stream, &transfer), 0u);
    EXPECT_EQ(std::string_view(bytes, transfer.done), "789");
    std::uint32_t answer = 0;
    EXPECT_EQ(OVROI_StreamInfo(stream, &answer), 0u);
    EXPECT_EQ(answer, 10u);
    EXPECT_EQ(OVROI_StorageHasChanged(storage, &answer), 0u);
    EXPECT_EQ(answer, 1u);

    // The open stream still needs the storage, which ends when the stream is closed.
    EXPECT_EQ(OVROI_StorageDestroy(storage), 0x0001FFF7u);
    EXPECT_EQ(OVROI_StreamClose(stream), 0u);
    EXPECT_EQ(OVROI_StreamRead(stream, &transfer), 0xF030FFFFu);
    EXPECT_EQ(OVROI_StreamDestroy(stream), 0u);
    EXPECT_TRUE(std::filesystem::exists("a.doc"));
}

TEST_F(Storages, TellWhyTheyRefuse) {
    auto file = named<ole_storage_request>(u"missing.doc");
    file.access = 1;
    EXPECT_EQ(OVROI_StorageOpen(storage, &file), 0xF01AFFFFu);
    EXPECT_EQ(OVROI_StorageOpen(nullptr, &file), 0xF056FFF7u);
    EXPECT_EQ(OVROI_StorageSave(nullptr), 0u);
    EXPECT_EQ(OVROI_StorageSave(storage), 0xF025FFFFu);
    EXPECT_EQ(OVROI_StreamOpen(nullptr, nullptr), 0xF03DFFF7u);
    EXPECT_EQ(OVROI_StreamLength(nullptr, nullptr), 0u);
    file.kind = 2;
    EXPECT_EQ(OVROI_StorageOpen(storage, &file), 0u);
    std::uint32_t exists = 1;
    EXPECT_EQ(OVROI_StorageMemberExists(storage, u"Text", &exists), 0u);
    EXPECT_EQ(exists, 0u);
    EXPECT_EQ(OVROI_StorageMemberDelete(storage, u"Text"), 0xF024FFFEu);
    EXPECT_EQ(OVROI_StorageClose(storage), 0u);
    EXPECT_EQ(OVROI_StorageDestroy(storage), 0u);
    EXPECT_EQ(OVROI_StreamDestroy(stream), 0u);
}

#include <gtest/gtest.h>

#include "../../runtime/reflect/containers.h"
#include "interopids.h"
#include "interopstring.h"
#include "objmgr/slots.h"

namespace {

using string_holder = slots::counted<OVIString>;

string_holder string(const char16_t* text) {
    OVIString* made = nullptr;
    EXPECT_EQ(CreateOVIString(text, &made), 0);
    return string_holder::adopt(made);
}

std::u16string text_of(OVIString* string) {
    const char16_t* text = nullptr;
    string->GetString(&text);
    return text ? text : u"(null)";
}

}  // namespace

TEST(InteropIds, TextForm) {
    OVIString* made;
    ASSERT_EQ(OVUtil_StringForOVIID(&OVIID_OVIString, &made), 0);
    string_holder text = string_holder::adopt(made);
    EXPECT_EQ(text_of(text.get()).size(), 38u);
    OVIID id{};
    EXPECT_EQ(OVUtil_OVIIDForString(text.get(), &id), 0);
    EXPECT_TRUE(OVUtil_IsEqualOVIID(&id, &OVIID_OVIString));

    struct {
        const char16_t* text;
        bool valid;
        std::uint32_t first;
    } const cases[] = {
        {u"  {0000abCD-0000-0000-C000-000000000046} and more", true, 0xABCD},
        {u"{12G45678-0000-0000-C000-000000000046}", true, 0x12},
        {u"\t{12345678-0000-0000-C000-000000000046}", false, 0},
        {u"{12345678-0000-0000-C000-00000000046}", false, 0},
        {u"{12345678-0000-0000-C000+000000000046}", false, 0},
        {u"", false, 0},
        {nullptr, false, 0},
    };
    for (const auto& expected : cases) {
        id = {};
        EXPECT_EQ(OVUtil_OVIIDForString(string(expected.text).get(), &id) == 0, expected.valid);
        EXPECT_EQ(id.data1, expected.first);
    }
}

// The bytes of an id have the order that other systems use, too.
TEST(InteropIds, LieInMemoryAsElsewhere) {
    OVIID id;
    ASSERT_EQ(OVUtil_OVIIDForString(string(u"{01234567-89AB-CDEF-0123-456789ABCDEF}").get(), &id), 0);
    EXPECT_EQ(std::memcmp(&id, "\x67\x45\x23\x01\xAB\x89\xEF\xCD\x01\x23\x45\x67\x89\xAB\xCD\xEF", 16), 0);
}

TEST(InteropIds, LibraryListsMoveToAnotherFolder) {
    struct {
        const char16_t *list, *folder, *moved;
    } const cases[] = {
        {u"c:\\a\\one.lib;d:\\two.dll", u"e:\\new", u"e:\\new\\one.lib;e:\\new\\two.dll"},
        {u"/a/one.lib;two", u"/new", u"/new/one.lib;/new/two"},
        {u"", u"e:\\new", u"e:\\new\\"},
    };
    for (const auto& expected : cases) {
        OVIString* moved;
        ASSERT_EQ(
            OVUtil_ReplaceLibraryPathsIn(string(expected.list).get(), string(expected.folder).get(), &moved),
            0);
        EXPECT_EQ(text_of(string_holder::adopt(moved).get()), expected.moved);
    }
}

TEST(InteropString, EditsAndCompares) {
    string_holder text = string(nullptr);
    std::uint32_t null = 0;
    text->Append(string(u"").get());
    EXPECT_EQ(text->IsNull(&null), 0);
    EXPECT_EQ(null, 1u);
    EXPECT_EQ(text->Insert(0, string(u"a").get()), OVRESULT_FAIL);
    text->Append(string(u"bd").get());
    EXPECT_EQ(text->Insert(0, string(u"a").get()), 0);
    EXPECT_EQ(text->Insert(2, string(u"c").get()), 0);
    EXPECT_EQ(text->Insert(4, string(u"e").get()), OVRESULT_FAIL);
    text->Append(text.get());
    EXPECT_EQ(text_of(text.get()), u"abcdabcd");

    OVIString* part = nullptr;
    EXPECT_EQ(text->Substring(1, 3, &part), 0);
    EXPECT_EQ(text_of(part), u"bc");
    EXPECT_EQ(part->Release(), 0u);
    for (auto [start, end] : {std::pair{1, 8}, {2, 2}, {9, 10}})
        EXPECT_EQ(text->Substring(start, end, &part), OVRESULT_FAIL);

    std::int32_t order = 9;
    for (auto [other, expected] : {std::pair{u"b", -1}, {u"abcdabcd", 0}, {u"A", 1}, {u"ab", 1}}) {
        EXPECT_EQ(text->Compare(string(other).get(), &order), 0);
        EXPECT_EQ(order, expected);
    }
    void* other = text.get();
    EXPECT_EQ(text->QueryInterface(OVIID_OVIBlob, &other), OVRESULT_FAIL);
    EXPECT_EQ(other, text.get());
}

TEST(InteropList, CursorSurvivesRemovalAndStaysPastTheEnds) {
    int items[3];
    OVLinkedList list;
    EXPECT_EQ(list.GetLast(), nullptr);
    for (int& item : items) list.Append(&item);
    EXPECT_EQ(list.GetNext(), nullptr);
    EXPECT_EQ(list.GetNext(), nullptr);
    EXPECT_EQ(list.GetFirst(), &items[0]);
    EXPECT_EQ(list.GetNext(), &items[1]);
    EXPECT_EQ(list.Remove(&items[1]), &items[1]);
    EXPECT_EQ(list.Remove(&items[1]), nullptr);
    EXPECT_EQ(list.GetPrevious(), &items[0]);
    EXPECT_EQ(list.GetPrevious(), nullptr);
    EXPECT_EQ(list.GetPrevious(), nullptr);
    EXPECT_EQ(list.GetLast(), &items[2]);
    list.Remove(&items[2]);
    list.Remove(&items[0]);
    EXPECT_EQ(list.GetCount(), 0u);
    EXPECT_EQ(list.GetNext(), nullptr);
}

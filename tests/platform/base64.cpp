/*
 * Checks that Base64 text is written and read back in both alphabets, the usual one with padding
 * and the one for URLs without it. from_base64 takes either without being told which.
 */
#include "shr/base64.h"

#include <gtest/gtest.h>

namespace {

using namespace std::string_view_literals;

TEST(Base64, IsReadAndWritten) {
    const struct {
        std::string_view bytes, text, for_urls;
    } cases[] = {
        {"", "", ""},
        {"f", "Zg==", "Zg"},
        {"fo", "Zm8=", "Zm8"},
        {"foo", "Zm9v", "Zm9v"},
        {"foobar", "Zm9vYmFy", "Zm9vYmFy"},
        {"\xfb\xff\xbf\0"sv, "+/+/AA==", "-_-_AA"},
    };
    for (const auto& each : cases) {
        EXPECT_EQ(shr::to_base64(each.bytes), each.text);
        EXPECT_EQ(shr::to_base64(each.bytes, shr::base64::for_urls), each.for_urls);
        EXPECT_EQ(shr::from_base64(each.text), each.bytes);
        EXPECT_EQ(shr::from_base64(each.for_urls), each.bytes);
    }
    // Line breaks between and after groups are skipped, though the space in "Zm 9v" below is
    // refused.
    EXPECT_EQ(shr::from_base64("Zm9v\r\nYmFy\r\n"), "foobar");
    for (const std::string_view wrong :
         {"Z", "Zg=", "Zg===", "Zm9v=", "Zm9v====", "Zg==Zg==", "Zm 9v", "Zm9\xe4"})
        EXPECT_EQ(shr::from_base64(wrong), std::nullopt) << wrong;
}

}  // namespace

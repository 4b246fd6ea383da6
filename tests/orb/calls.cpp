// Calls that work alike with the adapter in memory, and with the network's within one process.
#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "memoryorb.h"
#include "orb/card.h"

namespace {

class OrbCalls : public testing::TestWithParam<bool> {
  protected:
    OrbCalls() : adapter_(GetParam() ? test_network() : memory_) {
        card_ = adapter_.add(std::make_shared<test_card>(adapter_));
    }
    ~OrbCalls() override {
        adapter_.remove(card_);
        adapter_.release(card_);
    }

    memory_orb memory_;
    orb::adapter& adapter_;
    orb::handle card_ = 0;
};

INSTANTIATE_TEST_SUITE_P(Adapters, OrbCalls, testing::Bool(),
                         [](const auto& each) { return each.param ? "Network" : "Memory"; });

TEST_P(OrbCalls, EveryTypeReturnsUnchanged) {
    int read = 0;
    const auto write_numbers = [](orb::stream& to) {
        to.write_short(INT16_MIN), to.write_ushort(UINT16_MAX), to.write_long(INT32_MIN);
        to.write_ulong(UINT32_MAX), to.write_longlong(INT64_MIN);
        to.write_float(std::numeric_limits<float>::denorm_min()), to.write_double(-INFINITY);
    };
    const auto read_numbers = [&](const orb::outcome&, orb::stream& from) {
        EXPECT_EQ(INT16_MIN, from.read_short());
        EXPECT_EQ(UINT16_MAX, from.read_ushort());
        EXPECT_EQ(INT32_MIN, from.read_long());
        EXPECT_EQ(UINT32_MAX, from.read_ulong());
        EXPECT_EQ(INT64_MIN, from.read_longlong());
        EXPECT_EQ(std::numeric_limits<float>::denorm_min(), from.read_float());
        EXPECT_EQ(-INFINITY, from.read_double());
        ++read;
    };
    EXPECT_TRUE(adapter_.invoke(card_, {"numbers", write_numbers, read_numbers}));
    const std::string bytes(3'000'000, '\xFF');
    const auto write_others = [&](orb::stream& to) {
        to.write_boolean(true), to.write_octet(255), to.write_char('z');
        to.write_string("Käse 5 €"), to.write_octets(bytes);
    };
    const auto read_others = [&](const orb::outcome&, orb::stream& from) {
        EXPECT_TRUE(from.read_boolean());
        EXPECT_EQ(255, from.read_octet());
        EXPECT_EQ('z', from.read_char());
        EXPECT_EQ("Käse 5 €", from.read_string());
        EXPECT_TRUE(bytes == from.read_octets());
        ++read;
    };
    EXPECT_TRUE(adapter_.invoke(card_, {"others", write_others, read_others}));
    EXPECT_EQ(2, read);
}

TEST_P(OrbCalls, ObjectsTravel) {
    for (const orb::handle sent : {card_, orb::handle(0)}) {
        orb::handle same = 1;
        const auto read = [&](const orb::outcome&, orb::stream& from) { same = from.read_object(); };
        ASSERT_TRUE(adapter_.invoke(card_, {"same", [&](orb::stream& to) { to.write_object(sent); }, read}));
        EXPECT_EQ(sent != 0, same != 0);
        const orb::outcome noted =
            adapter_.invoke(same, {"note", [](orb::stream& to) { to.write_string("x"); }});
        EXPECT_EQ(same ? orb::failure::none : orb::failure::inv_objref, noted.status);
        adapter_.release(same);
    }
}

TEST_P(OrbCalls, FailuresAreTold) {
    const auto text = [](orb::stream& to) { to.write_string("zu spät"); };
    const struct {
        orb::request call;
        orb::failure expected;
        bool may_have_run;
    } cases[] = {
        {{"fail"}, orb::failure::no_permission, true},
        {{"throw"}, orb::failure::unknown, true},
        {{"missing"}, orb::failure::bad_operation, false},
        {{"unwritable"}, orb::failure::data_conversion, true},
        {{"note"}, orb::failure::marshal, false},        // lacks its argument
        {{"fail", text}, orb::failure::marshal, false},  // has no such argument
        {{"note", text, [](auto&, orb::stream& from) { from.read_long(); }}, orb::failure::marshal, true},
        {{"note", [](orb::stream& to) { to.write_char('\xE4'); }}, orb::failure::data_conversion, false},
        {{"note", [](orb::stream& to) { to.fail(orb::failure::imp_limit); }}, orb::failure::imp_limit, false},
        {{"note", [](orb::stream& to) { to.write_ulong(UINT32_MAX); }}, orb::failure::marshal, false},
    };
    for (const auto& each : cases) {
        const orb::outcome result = adapter_.invoke(card_, each.call);
        EXPECT_EQ(each.expected, result.status) << each.call.operation << " " << &each - cases;
        EXPECT_EQ(each.may_have_run, result.may_have_run) << each.call.operation << " " << &each - cases;
    }
    EXPECT_EQ(orb::failure::inv_objref, adapter_.invoke(0, {"note", text}).status);
    EXPECT_TRUE(adapter_.invoke(card_, {"note", text}));
}

TEST_P(OrbCalls, MembersOfExceptionsAreReadInTheCall) {
    const auto read = [](const orb::outcome& result, orb::stream& from) {
        EXPECT_EQ("IDL:shop/refused:1.0", result.exception_id);
        EXPECT_EQ("zu spät", from.read_string());
        EXPECT_EQ(17, from.read_long());
    };
    const orb::outcome result =
        adapter_.invoke(card_, {"refuse", [](orb::stream& to) { to.write_string("zu spät"); }, read});
    EXPECT_EQ(orb::failure::user_exception, result.status);
    EXPECT_EQ("IDL:shop/refused:1.0", result.exception_id);
}

TEST_P(OrbCalls, ObjectsHaveNamesAndAnEnd) {
    const int ended = test_card::ended;
    auto made = std::make_shared<test_card>(adapter_);
    const orb::handle named = adapter_.add(made, "orders/menu_card");
    ASSERT_NE(0u, named);
    EXPECT_EQ(0u, adapter_.add(std::make_shared<test_card>(adapter_), "orders/menu_card"));
    orb::handle found = 0, again = 0;
    ASSERT_TRUE(adapter_.find("Cards", found, {{"Cards", "iiop://0:0/orders/menu_card"}}));
    ASSERT_TRUE(adapter_.find(adapter_.address_of(found), again));
    bool is_card = false, is_other = true;
    EXPECT_TRUE(adapter_.is_a(again, "IDL:shop/card:1.0", is_card));
    EXPECT_TRUE(adapter_.is_a(again, "IDL:shop/other:1.0", is_other));
    EXPECT_TRUE(is_card && !is_other);
    EXPECT_TRUE(adapter_.invoke(again, {.operation = "noted",
                                        .reply = [](auto&, orb::stream& from) { from.read_string(); },
                                        .contexts = {{0x4F560001, "who waits"}}}));
    ASSERT_FALSE(made->last_caller().contexts.empty());
    EXPECT_EQ("who waits", made->last_caller().contexts.back().data);
    adapter_.remove(named);
    made.reset();
    EXPECT_EQ(ended + 2, test_card::ended);
    EXPECT_EQ(orb::failure::object_not_exist, adapter_.invoke(again, {"noted"}).status);
    for (const orb::handle each : {named, found, again}) adapter_.release(each);
    EXPECT_EQ(0u, adapter_.duplicate(found));
}

TEST_P(OrbCalls, PackedValuesTellTheirOrder) {
    const std::string packed = adapter_.pack(
        [](orb::stream& to) { to.write_octet(1), to.write_longlong(INT64_MAX), to.write_string("ä"); });
    EXPECT_EQ(orb::failure::none, adapter_.unpack(packed, [](orb::stream& from) {
        EXPECT_EQ(1, from.read_octet());
        EXPECT_EQ(INT64_MAX, from.read_longlong());
        EXPECT_EQ("ä", from.read_string());
    }));
    for (const std::string_view cut :
         {std::string_view(packed).substr(0, packed.size() - 2), std::string_view()})
        EXPECT_EQ(orb::failure::marshal, adapter_.unpack(cut, [](orb::stream& from) {
            from.read_octet(), from.read_longlong(), from.read_string();
        }));
}

}  // namespace

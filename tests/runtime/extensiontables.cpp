#include "ovx.h"

namespace {

// Returns the index of a function in the vtable of its class.
template <typename Function>
std::size_t place_of(Function function) {
    std::size_t words[2];
    static_assert(sizeof function == sizeof words);
    std::memcpy(words, &function, sizeof words);
    return words[0] / sizeof(void*);
}

// Extensions in C call the functions of a session by these numbers.
TEST(ExtensionTables, OperationsOfSessionsStandWhereTheirNumberSays) {
    std::size_t count = 0;
#define OV_SLOT(number, result, name, parameters, arguments)       \
    EXPECT_EQ(place_of(&IOV_Session::name), std::size_t{number});  \
    EXPECT_EQ(place_of(&IOV_SessionA::name), std::size_t{number}); \
    ++count;
#include "ovxslots.def"
#undef OV_SLOT
    EXPECT_EQ(count, 297u);
}

TEST(ExtensionTables, InterfacesKeepTheirOrder) {
    EXPECT_EQ(place_of(&IOV_Value::SetInt), 25u);
    EXPECT_EQ(place_of(&IOV_Value::SetByte), 45u);
    EXPECT_EQ(place_of(&IOVX_VisualExtensionObject::GetEventID), 5u);
    EXPECT_EQ(place_of(&IOV_ResultSetAccessor::GetItemData), 5u);
    EXPECT_EQ(place_of(&IOV_VM::RunApplication), 4u);
}

}  // namespace

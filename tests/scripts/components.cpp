// Native components use objects of a program, through the interop interfaces alone.
#include <thread>

#include "../folders.h"
#include "com/com.h"
#include "componenthosts.h"
#include "interopblob.h"
#include "interopdates.h"
#include "interopdecimal.h"
#include "interopdefinitions.h"
#include "interopsession.h"
#include "interopstring.h"
#include "interopvalues.h"
#include "objmgr/interopobject.h"
#include "script.h"

namespace {

template <typename T>
using held = slots::counted<T>;

held<OVIString> string(const char16_t* text) {
    OVIString* made = nullptr;
    EXPECT_EQ(CreateOVIString(text, &made), 0);
    return held<OVIString>::adopt(made);
}

std::string text_of(const held<OVIString>& string) {
    const char16_t* text = nullptr;
    if (string) string->GetString(&text);
    std::u16string wide(text ? text : u"null");
    return {wide.begin(), wide.end()};
}

// Returns the object that the call stores in its last argument, or nothing after a failure.
template <typename Call, typename Result>
held<Result> taken(Call call, Result* result = nullptr) {
    OVRESULT status = call(&result);
    auto owner = held<Result>::adopt(result);
    return status < 0 ? held<Result>() : std::move(owner);
}
template <typename Held, typename Object, typename Result>
held<Result> get(const held<Held>& object, OVRESULT (Object::*operation)(Result**)) {
    return taken([&](Result** result) { return (object.get()->*operation)(result); },
                 static_cast<Result*>(nullptr));
}
template <typename Held, typename Object, typename Given, typename Result>
held<Result> get(const held<Held>& object, OVRESULT (Object::*operation)(Given, Result**),
                 std::type_identity_t<Given> given) {
    return taken([&](Result** result) { return (object.get()->*operation)(given, result); },
                 static_cast<Result*>(nullptr));
}

struct component {
    explicit component(const std::filesystem::path& library) {
        OVISession* made = nullptr;
        EXPECT_EQ(CreateOVISession(nullptr, string(library.u16string().c_str()).get(), 1, nullptr, &made), 0);
        session = held<OVISession>::adopt(made);
    }

    held<OVIInstance> create(const char16_t* name) {
        return get(session, &OVISession::CreateInstance, string(name).get());
    }
    held<OVIValue> value(std::uint32_t type) {
        OVIValue* made = nullptr;
        EXPECT_EQ(CreateOVIValue(type, session.get(), &made), 0);
        return held<OVIValue>::adopt(made);
    }
    held<OVIValue> text(const char16_t* text) {
        held<OVIValue> made = value(OV_STRING);
        EXPECT_EQ(made->SetString(string(text).get()), 0);
        return made;
    }
    held<OVIValue> decimal(double number) {
        held<OVIValue> made = value(OV_DECIMAL);
        OVIDecimal* cell = nullptr;
        EXPECT_EQ(CreateOVIDecimal(&cell), 0);
        auto owner = held<OVIDecimal>::adopt(cell);
        EXPECT_EQ(cell->FromDouble(number), 0);
        EXPECT_EQ(made->SetDecimal(cell), 0);
        return made;
    }

    struct outcome {
        OVRESULT status;
        held<OVIValue> result;
        std::string exception;
    };
    outcome call(const held<OVIInstance>& object, const char16_t* name,
                 std::vector<std::pair<OVIValue*, ov_argument_mode>> given) {
        std::vector<held<OVIArgument>> arguments;
        std::vector<OVIArgument*> pointers;
        for (auto [value, mode] : given) {
            OVIArgument* made = nullptr;
            EXPECT_EQ(CreateOVIArgument(value, mode, &made), 0);
            arguments.push_back(held<OVIArgument>::adopt(made));
            pointers.push_back(made);
        }
        OVIValue* result = nullptr;
        OVIException* exception = nullptr;
        std::uint32_t failing;
        outcome done{
            object->Invoke(string(name).get(), pointers.data(), static_cast<std::uint32_t>(pointers.size()),
                           &result, &exception, &failing),
            held<OVIValue>::adopt(result),
            {}};
        auto thrown = held<OVIException>::adopt(exception);
        if (thrown) done.exception = text_of(get(thrown, &OVIException::GetMessage));
        return done;
    }

    held<OVISession> session;
};

std::string text_of(const held<OVIValue>& value) {
    return value ? text_of(get(value, &OVIValue::GetString)) : "none";
}
double number_of(const held<OVIValue>& value) {
    double number = -1;
    if (held<OVIDecimal> decimal = get(value, &OVIValue::GetDecimal)) decimal->ToDouble(&number);
    return number;
}

TEST(Components, UseObjectsOfAProgram) {
    script_program program(source_folder("/examples/bank"));
    ASSERT_TRUE(program);
    component bank(program.library());
    held<OVIInstance> account = bank.create(u"account");
    ASSERT_TRUE(account);
    EXPECT_EQ(account->SetProperty(string(u"owner").get(), bank.text(u"Ada").get()), 0);
    EXPECT_EQ(text_of(get(account, &OVIInstance::GetProperty, string(u"owner").get())), "Ada");

    held<OVIValue> amount = bank.decimal(99.5);
    EXPECT_EQ(bank.call(account, u"deposit", {{amount.get(), OV_BY_VALUE}}).status, 0);
    EXPECT_EQ(bank.call(account, u"deposit", {{amount.get(), OV_READ_ONLY}}).status, 0);
    EXPECT_EQ(number_of(amount), 99.5);
    EXPECT_EQ(number_of(get(account, &OVIInstance::GetProperty, string(u"balance").get())), 199);
    EXPECT_EQ(text_of(bank.call(account, u"title", {}).result), "Account of Ada");

    EXPECT_FALSE(bank.create(u"nothing"));
    EXPECT_EQ(bank.call(account, u"nothing", {}).exception, "No matching method");
    EXPECT_FALSE(get(account, &OVIInstance::GetProperty, string(u"nothing").get()));
    held<OVIClassDef> found = get(bank.session, &OVISession::FindClassDefinition, string(u"savings").get());
    ASSERT_TRUE(found);
    EXPECT_EQ(text_of(get(get(found, &OVIClassDef::GetAncestor), &OVIClassDef::GetName)), "account");
}

TEST(Components, AreToldOfErrorsAndGoOn) {
    script_program program("reflection/components");
    ASSERT_TRUE(program);
    component used(program.library());
    held<OVIInstance> object = used.create(u"components");
    ASSERT_TRUE(object);
    held<OVIValue> number = used.value(OV_LONG);
    number->SetLong(5);
    // The routine changes a value that is passed by reference.
    EXPECT_EQ(used.call(object, u"double_it", {{number.get(), OV_BY_REFERENCE}}).status, 0);
    std::int32_t told = 0;
    number->GetLong(&told);
    EXPECT_EQ(told, 10);
    // A subroutine returns no value at all. Functions that return null give a value that is null.
    EXPECT_FALSE(used.call(object, u"double_it", {{number.get(), OV_BY_REFERENCE}}).result);
    for (const char16_t* each : {u"no_text", u"nothing"}) {
        const held<OVIValue> null = used.call(object, each, {}).result;
        ASSERT_TRUE(null);
        std::uint32_t is_null = 0;
        null->IsNull(&is_null);
        EXPECT_TRUE(is_null);
    }
    OVIDate* no_date = nullptr;
    ASSERT_EQ(CreateOVIDate(2024, 0, 0, &no_date), 0);
    EXPECT_EQ(used.value(OV_DATE)->SetDate(no_date), OVRESULT_FAIL);
    no_date->Release();
    for (int i = 0; i < 2; ++i) {
        component::outcome failed = used.call(object, u"divide", {{number.get(), OV_BY_VALUE}});
        EXPECT_EQ(failed.status, OVRESULT_FAIL);
        EXPECT_NE(failed.exception.find(" : 1 :"), std::string::npos) << failed.exception;
        EXPECT_EQ(used.call(object, u"double_it", {{number.get(), OV_BY_REFERENCE}}).status, 0);
    }
}

// A number is cut to a whole one if that fits the property. Everything else is refused and changes nothing.
TEST(Components, SetPropertiesToWhatTheyCanHold) {
    script_program program("reflection/components");
    ASSERT_TRUE(program);
    component used(program.library());
    held<OVIInstance> object = used.create(u"components");
    ASSERT_TRUE(object);
    const auto number = [&](double value) {
        held<OVIValue> made = used.value(OV_DOUBLE);
        made->SetDouble(value);
        return made;
    };
    const std::pair<held<OVIValue>, std::int32_t> cases[] = {
        {number(7.9), 7},         {used.text(u"abc"), 7}, {used.text(u"12"), 7}, {number(1e20), 7},
        {used.decimal(-12), -12}, {number(3e9), -12},     {number(5), 5}};
    std::int32_t before = 3;
    for (const auto& [value, expected] : cases) {
        EXPECT_EQ(object->SetProperty(string(u"count").get(), value.get()) < 0, before == expected);
        std::int32_t count = 0;
        get(object, &OVIInstance::GetProperty, string(u"count").get())->GetLong(&count);
        EXPECT_EQ(count, expected);
        before = expected;
    }
    EXPECT_LT(object->SetProperty(string(u"title").get(), number(1).get()), 0);
}

TEST(Components, GiveEachObjectAStructureOfItsOwn) {
    script_program program("reflection/components");
    ASSERT_TRUE(program);
    component used(program.library());
    held<OVIInstance> objects[] = {used.create(u"components"), used.create(u"components"),
                                   used.create(u"components")};
    const auto measure = [&](std::size_t which, std::int32_t amount) {
        held<OVIValue> number = used.value(OV_LONG);
        number->SetLong(amount);
        EXPECT_EQ(number->SetValue(number.get()), 0);  // which keeps the amount
        EXPECT_EQ(used.call(objects[which], u"measure", {{number.get(), OV_BY_VALUE}}).status, 0);
    };
    measure(0, 5);
    held<OVIValue> reading = get(objects[0], &OVIInstance::GetProperty, string(u"latest").get());
    ASSERT_TRUE(reading);
    for (const std::size_t each : {1, 2})
        EXPECT_EQ(objects[each]->SetProperty(string(u"latest").get(), reading.get()), 0);
    measure(1, 7);
    for (const auto& [which, expected] : {std::pair(0, 5), {1, 7}, {2, 5}}) {
        std::int32_t amount = 0;
        used.call(objects[which], u"measured", {}).result->GetLong(&amount);
        EXPECT_EQ(amount, expected) << which;
    }
}

template <typename Result, typename... Operations>
void ask_all(const held<OVIValue>& value, Operations... operations) {
    auto ask = [&value](auto operation) {
        Result told{};
        (value.get()->*operation)(&told);
        EXPECT_LT((value.get()->*operation)(nullptr), 0);
    };
    (ask(operations), ...);
}

// Each value is read as each type, and set from each other value.
TEST(Components, MayAskValuesAnything) {
    script_program program("reflection/components");
    ASSERT_TRUE(program);
    component used(program.library());
    std::vector<held<OVIValue>> values;
    for (std::uint32_t type = 0; type < 24; ++type) {
        OVIValue* made = nullptr;
        if (CreateOVIValue(type, used.session.get(), &made) == 0)
            values.push_back(held<OVIValue>::adopt(made));
    }
    EXPECT_EQ(values.size(), 22u);
    for (bool is_null : {true, false})
        for (const held<OVIValue>& value : values) {
            value->SetNull(is_null);
            std::uint32_t type = 0, null = 9;
            value->GetType(&type);
            SCOPED_TRACE(type);
            EXPECT_EQ(value->IsNull(&null), 0);
            ask_all<std::int32_t>(value, &OVIValue::GetInt, &OVIValue::GetLong, &OVIValue::GetBoolean);
            ask_all<std::uint32_t>(value, &OVIValue::GetUint, &OVIValue::GetUlong);
            ask_all<std::int64_t>(value, &OVIValue::GetLongLong);
            ask_all<double>(value, &OVIValue::GetDouble);
            for (auto text = get(value, &OVIValue::GetString); text; text = {}) {
                EXPECT_EQ(type, std::uint32_t{OV_STRING});
                EXPECT_EQ(text_of(text), is_null ? "null" : "");
            }
            get(value, &OVIValue::GetDate);
            get(value, &OVIValue::GetBlob);
            get(value, &OVIValue::GetDecimal);
            get(value, &OVIValue::GetObject);
            get(value, &OVIValue::GetArray);
            for (const held<OVIValue>& other : values) get(value, &OVIValue::Clone)->SetValue(other.get());
            EXPECT_LT(value->SetValue(nullptr), 0);
            EXPECT_LT(value->SetString(nullptr), 0);
            EXPECT_LT(value->SetObject(nullptr), 0);
        }
}

TEST(Components, UseArraysWithinTheirBounds) {
    script_program program("reflection/components");
    ASSERT_TRUE(program);
    component used(program.library());
    auto make = [&](std::initializer_list<std::pair<std::int32_t, std::int32_t>> bounds, std::uint32_t type) {
        OVIArrayBoundsList* list = nullptr;
        EXPECT_EQ(CreateOVIArrayBoundsList(&list), 0);
        auto owner = held<OVIArrayBoundsList>::adopt(list);
        for (auto [lower, upper] : bounds) {
            OVIArrayBounds* each = nullptr;
            EXPECT_EQ(CreateOVIArrayBounds(lower, upper, used.session.get(), &each), 0);
            list->Add(held<OVIArrayBounds>::adopt(each).get());
        }
        OVIArray* made = nullptr;
        const bool is_made = CreateOVIArray(list, type, used.session.get(), &made) == 0;
        EXPECT_EQ(is_made, made != nullptr);
        return held<OVIArray>::adopt(made);
    };
    EXPECT_FALSE(make({}, OV_LONG));
    EXPECT_FALSE(make({{5, 4}}, OV_LONG));
    EXPECT_FALSE(make({{INT32_MIN, INT32_MAX}}, OV_LONG));
    EXPECT_FALSE(make({{1, 1 << 20}, {1, 1 << 20}}, OV_LONG));
    EXPECT_FALSE(make({{1, 2}}, OV_ARRAY));

    held<OVIArray> array = make({{1, 3}, {0, 1}}, OV_LONG);
    ASSERT_TRUE(array);
    held<OVIValue> number = used.value(OV_LONG);
    for (std::int32_t i = 0; i < 6; ++i) {
        const std::int32_t place[] = {i % 3 + 1, i / 3};
        number->SetLong(i);
        EXPECT_EQ(array->SetItem(place, 2, number.get()), 0);
    }
    const std::int32_t last[] = {3, 1}, outside[] = {0, 0};
    OVIValue* item = nullptr;
    ASSERT_EQ(array->GetItem(last, 2, &item), 0);
    std::int32_t told = 0;
    held<OVIValue>::adopt(item)->GetLong(&told);
    EXPECT_EQ(told, 5);
    EXPECT_LT(array->SetItem(last, 2, used.text(u"six").get()), 0);
    EXPECT_LT(array->GetItem(outside, 2, &item), 0);
    EXPECT_LT(array->GetItem(last, 1, &item), 0);
}

// A component may release its objects, values and definitions after the run has ended.
TEST(Components, OutliveTheRuntime) {
    script_program program("reflection/components");
    ASSERT_TRUE(program);
    component used(program.library());
    held<OVIInstance> object = used.create(u"components");
    held<OVIValue> text = used.text(u"kept");
    held<OVIClassDef> found =
        get(used.session, &OVISession::FindClassDefinition, string(u"components").get());
    held<OVIScriptDef> routine = get(found, &OVIClassDef::GetRoutine, 0u);
    ASSERT_TRUE(routine);
    auto inner = interop::query<OVISessionRuntime>(used.session.get(), OVIID_OVISessionRuntime);
    inner->StopRuntime();
    EXPECT_FALSE(get(text, &OVIValue::GetString));
    EXPECT_FALSE(get(object, &OVIInstance::GetProperty, string(u"count").get()));
    EXPECT_FALSE(get(routine, &OVIScriptDef::GetName));
    held<OVIInstance> later = used.create(u"components");
    ASSERT_TRUE(later);
    EXPECT_LT(later->SetProperty(string(u"title").get(), text.get()), 0);
    EXPECT_FALSE(get(object, &OVIInstance::Clone));
}

TEST(Components, TakeNoObjectsOfAnotherSession) {
    script_program program("reflection/components");
    ASSERT_TRUE(program);
    component used(program.library()), other(program.library());
    held<OVIInstance> object = used.create(u"components"), stranger = other.create(u"components");
    ASSERT_TRUE(object && stranger);
    held<OVIValue> value = other.value(OV_OBJECT), number = other.value(OV_LONG);
    EXPECT_EQ(value->SetObject(stranger.get()), 0);
    EXPECT_EQ(other.call(stranger, u"takes", {{value.get(), OV_BY_VALUE}}).status, 0);
    EXPECT_EQ(used.call(object, u"takes", {{value.get(), OV_BY_VALUE}}).exception,
              "Argument conversion failed");
    number->SetLong(5);
    EXPECT_LT(used.call(object, u"double_it", {{number.get(), OV_BY_REFERENCE}}).status, 0);
    EXPECT_EQ(other.call(stranger, u"double_it", {{number.get(), OV_BY_REFERENCE}}).status, 0);
}

// A global variable keeps a definition from a library. Before its scripts are looked into, the library is
// replaced by one with another function in front.
TEST(Definitions, OfAnotherLibraryRunNoScriptOfIt) {
    const std::string bank = source_folder("/examples/bank"), first = "public subroutine withdraw";
    const script_program before(bank), program("reflection/components"),
        after(bank, {{first, "public subroutine more ()\n    owner = \"\"\nend subroutine\n\n" + first}});
    ASSERT_TRUE(before && after && program);
    script_run run(program);
    ASSERT_TRUE(run);
    const std::filesystem::path library = run.folder() / "bank.ovl";
    std::filesystem::copy(before.library(), library);
    EXPECT_EQ(run.call("find"), "string savings");
    std::filesystem::copy(after.library(), library, std::filesystem::copy_options::overwrite_existing);
    EXPECT_EQ(run.call("look_into"), "string savings < account: owner balance fee rate withdraw");
}

TEST(Components, KeepTheStructuresThatTheyPass) {
    script_program program("reflection/components");
    ASSERT_TRUE(program);
    component used(program.library());
    const held<OVIInstance> object = used.create(u"components"), reading = used.create(u"reading");
    ASSERT_TRUE(object && reading);
    const held<OVIValue> value = used.value(OV_OBJECT);
    ASSERT_EQ(value->SetObject(reading.get()), 0);
    for (const ov_argument_mode mode : {OV_BY_VALUE, OV_READ_ONLY}) {
        EXPECT_EQ(used.call(object, u"clear", {{value.get(), mode}}).status, 0);
        std::int32_t amount = 0;
        get(get(value, &OVIValue::GetObject), &OVIInstance::GetProperty, string(u"amount").get())
            ->GetLong(&amount);
        EXPECT_EQ(amount, 5) << mode;
    }
    value->SetNull(true);
    for (const ov_argument_mode mode : {OV_BY_VALUE, OV_READ_ONLY}) {
        const component::outcome told = used.call(object, u"is_missing", {{value.get(), mode}});
        std::int32_t is_missing = 0;
        if (told.result) told.result->GetBoolean(&is_missing);
        EXPECT_TRUE(is_missing) << mode << told.exception;
    }
}

TEST(ComponentThreads, CallObjectsOfOneRuntime) {
    script_program program("reflection/components");
    ASSERT_TRUE(program);
    component used(program.library());
    auto work = [&used] {
        held<OVIInstance> object = used.create(u"components");
        for (int i = 0; i < 50; ++i) {
            EXPECT_TRUE(used.call(object, u"partner", {}).result);
            held<OVIValue> number = used.value(OV_LONG);
            number->SetLong(i);
            EXPECT_EQ(used.call(object, u"double_it", {{number.get(), OV_BY_REFERENCE}}).status, 0);
            std::int32_t told = 0;
            number->GetLong(&told);
            EXPECT_EQ(told, 2 * i);
        }
    };
    ASSERT_TRUE(used.create(u"components"));
    std::thread other(work);
    work();
    other.join();
}

// Programs with objects of both kinds pass values between them.
TEST(Components, ConvertValuesToVariantsAndBack) {
    script_program program("reflection/components");
    ASSERT_TRUE(program);
    component used(program.library());
    ASSERT_TRUE(used.create(u"components"));
    COB_THIS* runtime = nullptr;
    ASSERT_EQ(used.session->GetRuntimeContext(&runtime), 0);
    const held<OVIValue> value = used.value(OV_ANY);
    void* found = nullptr;
    ASSERT_GE(value->QueryInterface(OVIID_OVIValueRuntime, &found), 0);
    value_record* record = nullptr;
    ASSERT_EQ(held<OVIValueRuntime>::adopt(static_cast<OVIValueRuntime*>(found))->GetValueRecord(&record), 0);
    const std::pair<com::variant, std::u16string_view> cases[] = {{5, u"5"}, {u"tea", u"tea"}, {2.5, u"2.5"}};
    for (const auto& [given, text] : cases) {
        EXPECT_EQ(OVOLE_VariantToObData(runtime, &given, record, 0), 0);
        com::variant back;
        EXPECT_EQ(OVOLE_ObDataToVariant(runtime, record, &back, 0), 0);
        EXPECT_EQ(back.vt, given.vt);
        EXPECT_EQ(back.change_type(VT_BSTR), S_OK);
        EXPECT_EQ(com::view(back.bstrVal), text);
    }
}

TEST(ComponentThreads, AskForDefinitionsInSessionsOfTheirOwn) {
    script_program program(source_folder("/examples/bank"));
    ASSERT_TRUE(program);
    auto work = [&program] {
        component bank(program.library());
        for (const char16_t* name : {u"savings", u"account", u"window"}) {
            held<OVIClassDef> found = get(bank.session, &OVISession::FindClassDefinition, string(name).get());
            ASSERT_TRUE(found);
            std::uint32_t count = 0;
            found->GetNumScripts(&count);
            for (std::uint32_t i = 0; i < count; ++i)
                EXPECT_TRUE(get(get(found, &OVIClassDef::GetRoutine, i), &OVIScriptDef::GetName));
        }
    };
    std::thread other(work);
    work();
    other.join();
}

}  // namespace
